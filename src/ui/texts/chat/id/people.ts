// Who is in a conversation, and what can be done about them: details, new chats, safety numbers, reports, blocks.
export const details = {
  label: 'Detail percakapan',
  close: 'Tutup detail',
  person: 'Kontak HV Chat',
  security: 'Keamanan',
  e2ee: 'Pesan terenkripsi ujung ke ujung. Server tidak bisa membacanya.',
  safety: 'Nomor keamanan',
  safetyOf: 'Nomor keamanan {name}',
  membersHead: {
    one: 'Anggota ({count})',
    other: 'Anggota ({count})',
  },
  addMembers: 'Tambah anggota',
  add: 'Tambah',
  creator: 'Pembuat',
  unavailable: 'Akun tidak tersedia',
  remove: 'Keluarkan',
  removeOf: 'Keluarkan {name}',
  rename: 'Ganti nama grup',
  settings: 'Di perangkat ini',
  muteLabel: 'Bisukan notifikasi',
  pinLabel: 'Sematkan di atas',
  archiveLabel: 'Arsipkan',
  mute: 'Bisukan',
  unmute: 'Bunyikan',
  pin: 'Sematkan',
  unpin: 'Lepas sematan',
  archive: 'Arsipkan',
  unarchive: 'Keluarkan dari arsip',
  actions: 'Tindakan',
  block: 'Blokir',
  unblock: 'Buka blokir',
  report: 'Laporkan',
  reportGroup: 'Laporkan grup',
  leave: 'Keluar dari grup',
  since: 'Dimulai {date}',
};

export const newChat = {
  title: 'Obrolan baru',
  desc: 'Ketik @username teman Anda secara lengkap. Nama yang tidak lengkap tidak dicari, jadi daftar pengguna tidak bisa ditelusuri.',
  groupTitle: 'Grup baru',
  groupDesc: 'Tambahkan anggota satu per satu lewat @username lengkapnya.',
  switchGroup: 'Buat grup',
  switchDirect: 'Obrolan berdua',
  usernameLabel: '@username',
  usernamePlaceholder: 'username',
  find: 'Cari',
  start: 'Mulai obrolan',
  createGroup: 'Buat grup',
  groupName: 'Nama grup',
  notFound: '@{name} tidak ditemukan. Periksa ejaannya, atau mungkin ia tidak ingin ditemukan.',
  sameServer: 'Hanya orang di server yang sama dengan Anda yang bisa ditemukan. Server Anda berjalan di komputer ini.',
  self: 'Itu @username Anda sendiri.',
  already: 'Orang ini sudah ada di daftar.',
  removeChip: 'Hapus {name}',
};

export const username = {
  too_short: 'Paling sedikit 3 karakter.',
  too_long: 'Paling banyak 30 karakter.',
  bad_chars: 'Hanya huruf, angka, dan garis bawah.',
  bad_start: 'Tidak boleh diawali angka.',
};

export const safety = {
  title: 'Nomor keamanan dengan {name}',
  desc: 'Bandingkan angka ini dengan {name} secara langsung atau lewat telepon. Bila sama, tidak ada orang lain di tengah percakapan Anda.',
  qrLabel: 'Kode QR nomor keamanan',
  verified: 'Saya sudah membandingkannya',
  verifiedHint: 'Anda akan diberi tahu bila nomor ini berubah.',
  changed:
    'Identitas {name} berubah saat layar ini terbuka. Nomor di bawah sudah diperbarui; periksa lagi sebelum menandai atau menerima.',
};

export const acceptIdentity = {
  title: 'Terima kunci keamanan baru {name}?',
  body: 'Pesan berikutnya memakai kunci baru. Bila ragu, bandingkan dulu nomor keamanan baru di bawah dengan {name} lewat telepon.',
  newNumber: 'Nomor keamanan baru',
  action: 'Terima kunci ini',
  creator:
    'Anda pembuat percakapan ini, jadi menerima kunci juga mengganti perangkat lama {name} dengan yang baru di sini untuk semua anggota.',
  member:
    'Perangkat baru {name} ikut percakapan ini setelah pembuatnya menerima kunci yang sama. Bila pembuatnya sudah keluar, atau pembuatnya {name} sendiri, buat ulang percakapannya.',
};

export const report = {
  title: 'Laporkan {name}',
  desc: 'Tim kami tidak bisa membaca pesan. Laporan hanya berisi yang Anda kirim di sini.',
  reason: 'Alasan',
  reasons: {
    spam: 'Spam atau penipuan',
    abuse: 'Pelecehan atau ancaman',
    illegal: 'Konten ilegal',
    other: 'Lainnya',
  },
  evidence: 'Sertakan pesan ini',
  evidenceHint: 'Isi pesan ini dikirim ke tim kami hanya bila Anda menyalakan ini.',
  send: 'Kirim laporan',
  sent: 'Laporan terkirim. Terima kasih.',
};

export const recreate = {
  title: 'Buat ulang grup',
  desc: 'Grup baru dibuat dengan nama yang sama dan anggota pilihan Anda. Pesan lama tetap ada di perangkat ini.',
  excludeLabel: 'Jangan ikutkan ke grup baru:',
};

export const leave = {
  title: 'Keluar dari grup ini?',
  body: 'Anda tidak lagi menerima pesan dari grup ini. Riwayat di perangkat ini tetap ada.',
};

export const block = {
  title: 'Blokir {name}?',
  body: 'Anda tidak melihat pesan atau notifikasi darinya; ia tidak diberi tahu bahwa Anda memblokirnya; ia tidak bisa menambahkan Anda ke percakapan baru. Di grup, pesannya dilipat dan bisa Anda buka sendiri.',
  unTitle: 'Buka blokir {name}?',
  unBody:
    'Pesan dan notifikasinya tampil lagi, dan ia bisa menambahkan Anda ke percakapan baru. Pesan yang terlipat selama diblokir tidak kembali sebagai pesan baru.',
};

export const removeMember = {
  title: 'Keluarkan {name}?',
  body: 'Ia tidak akan bisa membaca pesan baru di grup ini.',
};

export const deleteMessage = {
  allTitle: 'Hapus untuk semua?',
  allBody: 'Pesan hilang dari perangkat semua anggota. Catatan "Pesan ini dihapus" tetap ada.',
  localTitle: 'Hapus di perangkat ini?',
  localBody: 'Pesan hanya hilang di perangkat ini. Orang lain masih melihatnya.',
  unsentBody: 'Pesan ini tidak terkirim. Menghapusnya akan menghilangkannya dari perangkat ini.',
  unsureBody:
    'Pesan ini mungkin sudah terkirim. Menghapusnya hanya menghilangkannya dari perangkat ini; orang lain mungkin tetap menerimanya.',
};
