// The app lock and the locks of single services.
export const lock = {
  problemToast: 'Kunci aplikasi nonaktif karena berkasnya rusak — atur ulang.',
  problemAction: 'Atur ulang',
  checking: 'Memeriksa status kunci…',
  checkingBody: 'Isi aplikasi disembunyikan sampai status kunci diketahui.',
  notConfigured: 'Kunci aplikasi belum diatur',
  notConfiguredBody: 'Pasang PIN atau kata sandi dulu di Pengaturan → Privasi & keamanan.',
  setUp: 'Atur',
  lockNow: 'Kunci sekarang',
  lockFailed: 'Aplikasi gagal dikunci',
  service: { error: 'Layanan tidak bisa dibuka sekarang.' },
  now: {
    services: 'Kunci layanan terpilih',
    servicesLocked: { one: '{count} layanan dikunci', other: '{count} layanan dikunci' },
    servicesNone: 'Tidak ada layanan terbuka untuk dikunci',
  },
};
