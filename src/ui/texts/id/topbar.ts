// The bar above a service, the ribbon below it, the find bar in it, and the bar above the home screen.
export const topbar = {
  back: 'Mundur',
  forward: 'Maju',
  reload: 'Muat ulang',
  home: 'Halaman awal layanan',
  mute: 'Bisukan notifikasi',
  unmute: 'Nyalakan notifikasi',
  aiRead: 'Baca',
  aiSend: 'Kirim',
  aiChip: 'AI: {permission}',
  aiChipOn: 'AI diizinkan: {permission}. Klik untuk mengubah.',
  aiChipUnsupported: 'AI diizinkan: {permission}, tetapi layanan ini belum mendukungnya. Klik untuk mengubah.',
  settings: 'Pengaturan layanan',
  toolbar: 'Kontrol layanan',
  /** The ribbon fills in only the name, and shows the host set apart in its place. */
  offHost: 'Halaman ini dari {host}, bukan {name}.',
  offHostWarn: 'Jangan masukkan kata sandi kecuali Anda yakin.',
  offHostBack: 'Kembali ke {name}',
  offHostOpen: 'Buka di browser',
  heldBack: 'Halaman ini ingin menuju {host}.',
  popup: 'Jendela dari',
  heldBackHere: 'Buka di sini',
  find: 'Cari di halaman',
  proxyChip: 'Proxy',
  vpnChip: 'VPN',
  networkTip: 'Terhubung lewat {name}. Klik untuk mengubah.',
  networkErrorTip: 'Profil {name} tidak tersambung. Klik untuk memeriksa.',
  adblockChip: 'Iklan diblokir',
  adblockTip: 'Pemblokir iklan & pelacak aktif',
  adblockTipCount: {
    one: 'Pemblokir aktif · {count} permintaan diblokir',
    other: 'Pemblokir aktif · {count} permintaan diblokir',
  },
};

export const homebar = {
  title: 'Beranda',
  workspace: 'Workspace {name}',
};

export const find = {
  placeholder: 'Cari di {name}…',
  label: 'Cari di {name}',
  next: 'Hasil berikutnya',
  previous: 'Hasil sebelumnya',
  matchCase: 'Bedakan huruf besar dan kecil',
  close: 'Tutup pencarian',
  count: '{current} dari {total}',
  none: 'Tidak ditemukan',
};
