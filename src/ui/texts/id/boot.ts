// Start of the window, and what it shows when something in it breaks.
export const boot = {
  loading: 'Menyiapkan ruang kerja Anda…',
  fatalTitle: 'Antarmuka tidak bisa terhubung ke aplikasi',
  fatalBody:
    'Jembatan aman antara antarmuka dan aplikasi tidak tersedia. Coba mulai ulang Halvana. Bila masih terjadi, pasang ulang aplikasinya.',
  partialFailure: 'Sebagian data gagal dimuat. Beberapa informasi mungkin belum tampil.',
  crashTitle: 'Ada yang tidak beres di tampilan ini',
  crashBody: 'Kesalahan ini sudah dicatat. Muat ulang tampilan untuk melanjutkan.',
  reloadUi: 'Muat ulang tampilan',
  chunkFailed: 'Bagian antarmuka ini gagal dimuat.',
  crashBodyUnsent: 'Muat ulang tampilan untuk melanjutkan.',
  crashReloading: 'Memuat ulang tampilan…',
};
