// Updates of the application itself.
export const updates = {
  mandatory: {
    title: 'Pembaruan wajib',
    body: 'Versi {current} sudah tidak didukung demi keamanan akun Anda. Perbarui ke versi {required} atau lebih baru untuk melanjutkan.',
    bodyNoVersion: 'Versi aplikasi ini sudah tidak didukung demi keamanan akun Anda. Perbarui untuk melanjutkan.',
    manual: 'Pembaruan otomatis tidak tersedia di versi ini. Unduh versi terbaru dari situs Halvana.',
    openDownloads: 'Buka halaman unduhan',
    quit: 'Keluar dari aplikasi',
    dataSafe: 'Layanan, login, dan pengaturan Anda tetap utuh setelah pembaruan.',
  },
};
