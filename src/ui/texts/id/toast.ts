// Outcomes that the shell reports, and the controls around a toast.
export const toast = {
  error: 'Terjadi kesalahan',
  settingsFailed: 'Pengaturan gagal disimpan',
  serviceFailed: 'Perubahan layanan gagal disimpan',
  actionFailed: 'Tindakan gagal: {detail}',
  reorderFailed: 'Urutan layanan gagal disimpan',
  activateFailed: 'Layanan gagal dibuka',
  hubRevoked: 'Komputer ini dikeluarkan dari akun Halvana Anda.',
  hubReplaced: 'Koneksi AI diambil alih oleh Halvana di jendela atau komputer lain.',
  copyFailed: 'Gagal menyalin ke papan klip',
  dndOn: 'Jangan Ganggu aktif',
  dndOff: 'Jangan Ganggu dimatikan',
  aiPaused: 'Kendali AI dijeda',
  aiResumed: 'Kendali AI dilanjutkan',
  view: 'Lihat',
};

export const toastLane = {
  dismiss: 'Tutup notifikasi',
  copy: 'Salin',
  copied: 'Disalin',
  more: { one: '{count} notifikasi lain', other: '{count} notifikasi lain' },
};
