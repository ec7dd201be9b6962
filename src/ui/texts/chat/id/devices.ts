// The user's own devices, profile and privacy, and the first steps on this PC.
export const revoke = {
  title: 'Hapus {label}?',
  body: 'Perangkat itu tidak bisa lagi membaca atau mengirim pesan. Ini tidak bisa dibatalkan.',
};

/**
 * There are two sets of words. One new device uses title and desc with its {label}; several use
 * titleMany with {count} and descMany. In the second set notMeFor repeats the {label}, because a
 * bare "Bukan saya, hapus" would not say which device is removed. elsewhere is for a PC that
 * cannot remove devices and sends the user to the first device instead. The quotation marks around
 * {label} in desc show where a name chosen by the device ends and the app's own words begin.
 */
export const deviceAlert = {
  title: 'Perangkat baru ditambahkan ke akun Anda',
  desc: '"{label}" kini bisa membaca pesan baru Anda dan mengirim pesan atas nama Anda. Bila bukan Anda yang menambahkannya, hapus sekarang.',
  added: 'Ditambahkan',
  itsMe: 'Ya, ini saya',
  notMe: 'Bukan saya, hapus',
  elsewhere:
    'PC ini tidak bisa menghapus perangkat. Bila bukan Anda, hapus sekarang dari perangkat pertama Anda (yang pertama kali mendaftar HV Chat).',
  understood: 'Mengerti',
  titleMany: '{count} perangkat baru ditambahkan ke akun Anda',
  descMany:
    'Perangkat ini kini bisa membaca pesan baru Anda dan mengirim pesan atas nama Anda. Hapus sekarang yang bukan milik Anda.',
  allMe: 'Ya, semuanya saya',
  notMeFor: 'Bukan saya, hapus {label}',
  more: 'Satu perangkat baru lagi ditambahkan ke daftar ini.',
};

/**
 * The code length of 20 digits is written into linkHint, linkCodeHint and linkCount, so these
 * change together. linkCount shows progress, such as "12 dari 20 angka", while the {count} in
 * linkTooLong is only the excess: 23 typed digits give 3. Both of its forms read the same because
 * Indonesian nouns do not change with number, but the pair keeps the shape of a counted text.
 * title and tabs.devices are quoted word for word in link.lead as the path to follow, so renaming
 * them here would send users to a menu that does not exist.
 */
export const settings = {
  title: 'Profil dan perangkat',
  tabs: {
    profile: 'Profil',
    devices: 'Perangkat',
    privacy: 'Privasi',
  },
  usernameWeb:
    '@username Anda hanya bisa diganti di halaman Keamanan di web, supaya sesi yang dicuri tidak bisa mengambil nama Anda.',
  openSecurity: 'Buka halaman Keamanan',
  claimHint: 'Ambil @username supaya teman bisa menemukan Anda. Setelah itu, hanya bisa diganti di web.',
  claim: 'Ambil',
  editName: 'Ganti nama tampilan',
  discoverable: 'Bisa ditemukan lewat @username',
  discoverableHint: 'Bila mati, orang baru tidak bisa memulai obrolan dengan mencari @username Anda.',
  readReceipts: 'Tanda dibaca',
  readReceiptsHint:
    'Bila mati, orang lain tidak melihat kapan Anda membaca pesannya, dan Anda tidak melihat kapan pesan Anda dibaca. Tanda yang datang sementara itu tidak pernah tampil; tanda sampai tetap tampil. Status baca tidak disamakan ke perangkat Anda yang lain. Berlaku untuk semua obrolan akun ini di perangkat ini.',
  devicesHead: 'Perangkat tertaut',
  thisDevice: 'Perangkat ini',
  addedAt: 'Ditautkan {date}',
  revoke: 'Hapus',
  linkHead: 'Tautkan perangkat baru',
  linkHint:
    'Buka HV Chat di perangkat baru dan pilih untuk menautkannya ke perangkat lain. Ketik 20 angka yang tampil di sana.',
  linkWarn:
    'Hanya untuk perangkat Anda sendiri yang sedang Anda pegang. HV Chat tidak pernah meminta kode ini lewat obrolan, telepon, atau email.',
  linkPasted:
    'Yang Anda tempel memuat teks lain selain kode. Kode yang dikirim orang lain lewat pesan adalah pola penipuan: lanjutkan hanya bila kode ini tampil di perangkat Anda sendiri.',
  linkNoAik:
    'PC ini ditautkan dari perangkat lain, jadi tidak bisa menautkan atau menghapus perangkat. Lakukan dari perangkat pertama Anda, yang pertama kali mendaftar HV Chat.',
  linkCode: 'Kode dari perangkat baru',
  linkCodeHint: '20 angka, boleh ditempel. Spasi ditambahkan otomatis.',
  linkCount: '{count} dari 20 angka',
  linkComplete: 'Kode lengkap. Lanjutkan untuk melihat perangkatnya.',
  linkTooLong: {
    one: 'Kelebihan {count} angka. Bandingkan lagi dengan layar perangkat baru.',
    other: 'Kelebihan {count} angka. Bandingkan lagi dengan layar perangkat baru.',
  },
  linkDigitsOnly: 'Kode hanya berisi angka. Huruf diabaikan.',
  linkNext: 'Lanjutkan',
  linkDone: '{label} disetujui. Perangkat itu tampil di daftar setelah selesai ditautkan.',
  blockedHead: 'Orang yang diblokir',
  blockedNone: 'Belum ada.',
  blockedNote:
    'Daftar ini hanya untuk perangkat ini. Blokir dari perangkat Anda yang lain tetap berlaku di server tetapi tidak tampil di sini, dan pesannya hanya disembunyikan di sini bila Anda memblokirnya di sini juga.',
  resetHaveCode: 'Sudah punya kode sekali pakai?',
  resetHead: 'Kehilangan semua perangkat',
  resetHint:
    'Penyetelan ulang identitas dimulai di halaman Keamanan di web dan memakan waktu 24 jam. Lawan bicara Anda akan diberi tahu.',
};

/**
 * The titles in point1 to point3 end in a space on purpose: the body follows on the same line, and
 * trimming it would join the sentences as "Anda.Kunci". stepOf takes both numbers, so step 1 of 2
 * reads "Langkah 1 dari 2". The hint under username repeats the range of 3 to 30 characters and
 * the rule that later changes happen on the web; it must agree with the errors shown when a name
 * is refused.
 */
export const onboard = {
  title: 'Selamat datang di HV Chat',
  lead: 'Obrolan pribadi langsung di dalam Halvana. Pesan Anda tetap terkunci di perangkat Anda.',
  point1: {
    title: 'Hanya Anda berdua yang bisa membaca. ',
    body: 'Pesan dikunci sebelum meninggalkan perangkat Anda; server kami pun tidak bisa membukanya.',
  },
  point2: {
    title: 'Kuncinya milik Anda. ',
    body: 'Kunci tetap di perangkat ini, dilindungi sistem operasi Anda.',
  },
  point3: {
    title: 'Satu akun, banyak perangkat. ',
    body: 'Tautkan perangkat lain kapan saja dari pengaturan.',
  },
  start: 'Mulai',
  haveDevice: 'Sudah memakai HV Chat di perangkat lain?',
  lostDevices: 'Kehilangan semua perangkat Anda?',
  accountHasDevice: 'Akun ini sudah memakai HV Chat di perangkat lain. Tautkan PC ini dari perangkat itu.',
  stepOf: 'Langkah {at} dari {total}',
  enrolling: 'Mendaftarkan perangkat ini…',
  labelWindows: 'PC Windows',
  labelMac: 'Mac',
  labelLinux: 'PC Linux',
  deviceName: 'Nama perangkat ini',
  deviceNameHint: 'Nama ini tampil di daftar perangkat Anda. Program orang yang chat dengan Anda juga bisa membacanya.',
  deviceNameTooLong: 'Nama perangkat terlalu panjang.',
  deviceNameEmpty: 'Isi nama perangkat.',
  name: {
    title: 'Nama yang dilihat teman',
    lead: 'Pakai nama yang dikenali teman Anda. Bisa diganti nanti.',
    label: 'Nama tampilan',
    hint: 'Nama panggilan juga boleh.',
    submit: 'Pakai nama ini',
  },
  username: {
    title: 'Pilih @username Anda',
    lead: 'Teman menemukan Anda lewat nama ini. Selalu huruf kecil.',
    label: '@username',
    hint: '3 sampai 30 karakter: huruf, angka, garis bawah. Setelah diambil, hanya bisa diganti di web.',
    submit: 'Ambil dan selesai',
  },
};

/**
 * These texts treat the device's name as a claim and not as proof, which is why deviceHint and
 * held rest on the user physically holding the device. official is an extra warning for names that
 * sound like staff. wait and approveIn show the same countdown, so with 3 left they read "Tombol
 * setujui aktif dalam 3 detik." and "Setujui (3)"; approve is the label without a number. {time}
 * in expires is a moment, "sampai", and not a remaining duration.
 */
export const linkApprove = {
  title: 'Setujui perangkat baru?',
  device: 'Perangkat yang minta ditautkan',
  deviceHint:
    'Nama di atas dipilih perangkat itu sendiri, jadi tidak membuktikan apa pun. Setujui hanya bila Anda sedang memegang perangkat itu.',
  official:
    'Nama perangkat ini memakai kata seperti "HV Chat", "resmi", atau "dukungan". HV Chat dan timnya tidak pernah menautkan perangkat ke akun Anda. Ini hampir pasti penipuan: batalkan.',
  expires: 'Kode berlaku sampai {time}.',
  warn: 'Setujui hanya perangkat yang Anda pegang sendiri. Jangan pernah memasukkan kode kiriman orang lain.',
  reads:
    'Perangkat yang disetujui bisa membaca semua obrolan baru Anda dan mengirim pesan atas nama Anda, juga di setiap grup. HV Chat tidak pernah meminta kode ini lewat obrolan, telepon, atau email.',
  held: 'Saya sedang memegang perangkat baru ini',
  wait: 'Tombol setujui aktif dalam {seconds} detik.',
  approve: 'Setujui perangkat',
  approveIn: 'Setujui ({seconds})',
};

/**
 * {time} in expires is what is left, as in "Berlaku 04:59 lagi.", unlike the end time in
 * linkApprove. The failures are split by what the user must do next: failedStore warns that the PC
 * may already be listed on the old device and must be removed there first, which the general
 * failed does not say. registering explains why cancelling and a new code are refused at that
 * stage, so it should not appear beside newCode or cancel. stalled leaves open that the PC was
 * registered after all.
 */
export const link = {
  title: 'Tautkan PC ini',
  rename: 'Ganti nama',
  renameSave: 'Pakai nama ini',
  lead: 'Di perangkat lama Anda, buka HV Chat › Profil dan perangkat › Perangkat, lalu ketik kode ini. HP bisa memindai kode QR.',
  qrLabel: 'Kode QR untuk menautkan PC ini',
  codeLabel: 'Kode tautan',
  expires: 'Berlaku {time} lagi.',
  waiting: 'Menunggu persetujuan di perangkat lama Anda…',
  registering:
    'PC ini sedang menyelesaikan penautan, jadi tidak bisa dibatalkan atau diberi kode baru. Tunggu sebentar.',
  completed: 'Tertaut. Menyiapkan obrolan…',
  expired: 'Kode sudah kedaluwarsa. Buat kode baru untuk mencoba lagi.',
  failedTransfer:
    'Data dari perangkat lama Anda tidak cocok dengan kode ini, jadi tidak dipakai. Buat kode baru lalu coba lagi.',
  failedRegister: 'PC ini belum bisa didaftarkan. Tunggu sebentar, lalu buat kode baru.',
  failedIdentity: 'Identitas obrolan akun ini berubah saat menunggu, jadi kode ini tidak berlaku lagi. Buat kode baru.',
  failedStore:
    'PC ini gagal menyimpan pendaftarannya. Buat kode baru lalu coba lagi; bila PC ini sudah tampil di daftar perangkat di perangkat lama Anda, hapus dulu dari sana.',
  failed: 'Penautan gagal. Buat kode baru lalu coba lagi.',
  stalled:
    'Penautan belum selesai dan tidak ada kemajuan. Mulai lagi untuk membuat kode baru; bila PC ini ternyata sudah terdaftar, HV Chat terbuka sendiri.',
  restart: 'Mulai lagi',
  where: 'Riwayat lama tidak pindah ke perangkat baru.',
  sameServer: 'Hanya perangkat di server yang sama yang bisa menyetujuinya. Server Anda berjalan di komputer ini.',
  newCode: 'Buat kode baru',
  cancel: 'Batalkan penautan',
};

/**
 * The texts follow the order of a reset: pending covers the 24 hours of waiting, codeLabel and
 * submit come once the web page has given a code, and done closes it. warn belongs before submit,
 * since it announces that all old devices are removed and contacts are told. The 24 hours also
 * stand in settings.resetHint and must match. cancelElsewhere takes the place of cancelRequest
 * where this account is not the main one on the PC.
 */
export const reset = {
  title: 'Mulai ulang identitas obrolan Anda',
  lead: 'Mulai di halaman Keamanan di web. Setelah menunggu 24 jam, halaman itu memberi Anda kode sekali pakai untuk dimasukkan di sini.',
  pending:
    'Permintaan Anda sedang dalam masa tunggu 24 jam. Setelah itu, ambil kode sekali pakai dari halaman Keamanan.',
  codeLabel: 'Kode sekali pakai',
  warn: 'Semua perangkat lama dihapus dan lawan bicara Anda diberi tahu bahwa kunci Anda berubah.',
  submit: 'Mulai ulang identitas',
  done: 'Identitas obrolan Anda sudah dimulai ulang di PC ini.',
  cancelRequest: 'Batalkan permintaan',
  cancelled: 'Permintaan dibatalkan.',
  cancelElsewhere: 'Batalkan permintaan ini di web atau di PC tempat akun ini menjadi akun utama.',
};
