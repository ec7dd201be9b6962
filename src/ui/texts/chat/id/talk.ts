// What the list, the thread and the composer say.
export const common = {
  you: 'Anda',
  youSubject: 'Anda',
  youObject: 'Anda',
  retry: 'Coba lagi',
  cancel: 'Batal',
  close: 'Tutup',
  back: 'Kembali',
  save: 'Simpan',
  delete: 'Hapus',
  understood: 'Mengerti',
};

export const starting = 'Menyiapkan HV Chat…';

export const top = {
  encrypted: 'Terenkripsi ujung ke ujung',
  connected: 'Tersambung',
  connecting: 'Menyambung…',
  offline: 'Tidak tersambung',
  offlineQueued: {
    one: 'Tidak tersambung, {count} pesan menunggu',
    other: 'Tidak tersambung, {count} pesan menunggu',
  },
  settings: 'Profil dan perangkat',
};

export const time = {
  today: 'Hari ini',
  yesterday: 'Kemarin',
};

export const status = {
  queued: 'Menunggu sinyal',
  sending: 'Sedang dikirim',
  sent: 'Terkirim',
  delivered: 'Sampai',
  read: 'Dibaca',
  failed: 'Gagal terkirim',
  confirming: 'Memastikan terkirim…',
  held: 'Menunggu server pulih',
  readBy: 'Dibaca oleh {names}',
};

export const list = {
  title: 'Percakapan',
  count: {
    one: '{count} percakapan',
    other: '{count} percakapan',
  },
  countUnread: {
    one: '{count} percakapan · {unread} baru',
    other: '{count} percakapan · {unread} baru',
  },
  new: 'Obrolan baru',
  search: 'Cari nama atau pesan',
  clearSearch: 'Hapus pencarian',
  filter: 'Saring percakapan',
  filters: {
    all: 'Semua',
    unread: 'Belum dibaca',
    mentions: 'Sebutan',
    archived: 'Arsip',
  },
  messagesHead: 'Pesan',
  noMessages: 'Belum ada pesan',
  groupUpdate: 'Pembaruan grup',
  chatUpdate: 'Pembaruan chat',
  you: 'Anda: {text}',
  draft: 'Draf: {text}',
  muted: 'Dibisukan',
  pinned: 'Disematkan',
  needsAttention: 'Perlu perhatian',
  unnamedGroup: 'Grup tanpa nama',
  unknownPerson: 'Pengguna HV Chat',
  typing: 'sedang mengetik',
  typingName: '{name} sedang mengetik',
  offline: 'HV Chat tidak tersambung. Pesan terkirim begitu tersambung lagi.',
  offlineQueued: {
    one: 'HV Chat tidak tersambung. {count} pesan akan terkirim saat tersambung lagi.',
    other: 'HV Chat tidak tersambung. {count} pesan akan terkirim saat tersambung lagi.',
  },
  connecting: 'Menyambung kembali…',
  failed: 'Percakapan gagal dibuka. Coba lagi sebentar lagi.',
  noResults: 'Tidak ada yang cocok.',
  unreadCount: {
    one: '{count} belum dibaca',
    other: '{count} belum dibaca',
  },
  empty: {
    title: 'Belum ada percakapan',
    body: 'Cari teman lewat @username mereka, lalu tulis pesan pertama.',
    action: 'Mulai mengobrol',
  },
  keys: {
    move: 'pindah',
    open: 'buka',
    search: 'cari',
    new: 'obrolan baru',
  },
};

export const thread = {
  none: {
    title: 'Pilih percakapan',
    emptyTitle: 'Mulai percakapan pertama Anda',
    body: 'Pesan Anda tetap terkunci di perangkat ini dan di perangkat lawan bicara.',
  },
  encrypted: 'Terenkripsi',
  members: {
    one: '{count} anggota',
    other: '{count} anggota',
  },
  typingName: '{name} sedang mengetik',
  typingMany: 'Beberapa orang sedang mengetik',
  back: 'Kembali ke daftar',
  details: 'Detail percakapan',
  openDetails: 'Buka detail {name}',
  unreadLine: 'Belum dibaca',
  gap: 'Ada pesan yang tidak sampai ke perangkat ini',
  gapCount: {
    one: '{count} pesan tidak sampai',
    other: '{count} pesan tidak sampai',
  },
  gapHint: 'Ini bisa terjadi karena gangguan jaringan atau server. Pesan Anda yang lain aman.',
  toBottom: 'Ke pesan terbaru',
  failed: 'Pesan gagal dibuka.',
  gone: 'Percakapan ini sudah tidak ada.',
  empty: 'Mulai percakapan dengan {name}. Hanya Anda berdua yang bisa membacanya.',
  emptyGroup: 'Mulai percakapan di {name}. Hanya anggotanya yang bisa membacanya.',
  messagesLabel: 'Pesan dengan {name}',
};

export const msg = {
  blocked: 'Pesan dari akun yang Anda blokir',
  blockedShow: 'Tampilkan',
  blockedHide: 'Sembunyikan',
  block: 'Blokir {name}',
  unblock: 'Buka blokir {name}',
  pending: 'identitas belum diterima',
  pendingNote:
    'Pesan ini dari perangkat {name} yang kunci barunya belum Anda terima, jadi mungkin bukan benar-benar dari {name}.',
  pendingCheck: 'Periksa nomor keamanan',
  pendingAccept: 'Terima kunci baru',
  pendingShort: 'Perangkat baru',
  deleted: 'Pesan ini dihapus',
  undecryptable: 'Pesan ini tidak bisa dibuka di perangkat ini',
  edited: 'diedit',
  reply: 'Balas',
  react: 'Beri reaksi',
  moreEmoji: 'Emoji lainnya',
  more: 'Lainnya',
  actions: 'Tindakan pesan',
  copy: 'Salin teks',
  copied: 'Teks disalin',
  edit: 'Edit',
  deleteAll: 'Hapus untuk semua',
  deleteLocal: 'Hapus di perangkat ini',
  report: 'Laporkan',
  failed: 'Tidak terkirim',
  failedUnsure: 'Belum pasti terkirim. Mencoba lagi tidak mengirimnya dua kali.',
  failedTooLarge: 'Pesan ini terlalu panjang untuk dikirim',
  showAll: 'Tampilkan semua',
  showLess: 'Ringkas',
  quoteUnknown: 'Pesan',
  quoteNotLoaded: 'Pesan aslinya belum dimuat',
  reactionCount: {
    one: '{emoji}, {count} orang',
    other: '{emoji}, {count} orang',
  },
};

export const system = {
  memberAdded: '{actor} menambahkan {name}',
  memberRemoved: '{actor} mengeluarkan {name}',
  memberLeft: '{name} keluar dari grup',
  titleChanged: '{actor} mengganti nama grup menjadi {title}',
  groupCreated: '{actor} membuat grup ini',
  groupRecreated: 'Grup ini dibuat ulang',
  chatRecreated: 'Chat ini menggantikan yang lama',
  memberRemovedReset: 'Perangkat lama {name} dikeluarkan setelah identitasnya disetel ulang',
  memberAddedReset: 'Perangkat baru {name} ditambahkan setelah identitasnya disetel ulang',
};

export const banner = {
  someone: 'Seorang anggota',
  someoneInText: 'seorang anggota',
  identity: {
    title: 'Kunci keamanan {name} berubah',
    body: 'Mungkin perangkatnya baru, atau ada yang menyamar. Periksa nomor keamanannya sebelum melanjutkan.',
    check: 'Lihat nomor keamanan',
    accept: 'Terima dan lanjutkan',
  },
  broken: {
    title: 'Grup ini rusak',
    body: 'Pesan tidak bisa lagi dikirim di sini. Buat ulang grupnya untuk melanjutkan dengan anggota yang sama.',
    action: 'Buat ulang grup',
  },
  lostKeys: {
    title: 'Kunci chat ini tidak berlaku lagi di perangkat ini',
    body: 'Yang sudah ditulis tetap bisa dibaca di sini. Mulai chat baru dengan {name} untuk melanjutkan.',
    action: 'Mulai chat baru',
  },
  serverProblem: {
    title: 'Server sedang bermasalah dengan percakapan ini',
    body: 'Pesan Anda menunggu di perangkat ini dan terkirim sendiri setelah server pulih.',
  },
  orderViolation:
    'Pesan dari {name} datang tidak berurutan. Mungkin server bermasalah. Bandingkan nomor keamanan bila ragu.',
  unverifiedLeave:
    '{name} keluar dari grup, tetapi perangkat ini tidak bisa memastikannya sendiri. Tanyakan kepada anggota lain bila ragu.',
  rosterMismatch:
    'Daftar anggota grup ini tidak cocok dengan laporan server. Periksa anggotanya sebelum mengirim hal penting.',
  rejected: {
    title: 'Kunci {name} yang tidak sah ditolak',
    body: 'Server mengirim kunci {name} yang tidak terbukti sah, jadi HV Chat tetap memakai kunci lama. Bandingkan nomor keamanan bila ragu.',
  },
  rejectedSelf:
    'Server mengirim daftar perangkat yang tidak sah untuk akun Anda, jadi daftar itu ditolak dan HV Chat tetap memakai daftar lama. Bila terus terjadi, beri tahu dukungan.',
  storage: {
    title: 'Peringatan keamanan',
    body: 'Ada berkas tak terduga di samping data obrolan Anda, dan berkas itu disisihkan sebelum obrolan dibuka. Bila bukan Anda yang menaruhnya, periksa siapa saja yang bisa memakai PC ini.',
  },
  securityOther:
    'Ada peringatan keamanan tentang {name} di percakapan ini. Periksa nomor keamanannya sebelum mengirim hal penting, dan beri tahu dukungan bila terus terjadi.',
};

export const composer = {
  label: 'Tulis pesan',
  placeholder: 'Tulis pesan…',
  placeholderTo: 'Tulis untuk {name}…',
  send: 'Kirim',
  save: 'Simpan editan',
  emoji: 'Sisipkan emoji',
  editing: 'Mengedit pesan',
  replyingTo: 'Membalas {name}',
  cancelContext: 'Batal',
  mentionList: 'Sebut anggota',
  tooLong: 'Pesan ini terlalu panjang. Bagi menjadi beberapa pesan.',
  hintSend: 'kirim',
  hintLine: 'baris baru',
  hintEdit: 'edit terakhir',
  blockedIdentity: 'Pengiriman ditahan sampai Anda menerima kunci keamanan yang baru.',
  blockedRoster: 'Pengiriman ditahan karena daftar anggota belum bisa dipastikan.',
  blockedBroken: 'Grup ini rusak. Buat ulang untuk menulis lagi.',
  blockedServer: 'Pengiriman ditahan sampai server pulih.',
  blockedLeft: 'Anda sudah keluar dari grup ini.',
  blockedEnded: 'Percakapan ini sudah berakhir. Mulai chat baru untuk menulis lagi.',
  blockedAfterReset: 'Anda bisa menulis lagi setelah orang ini menerima kunci keamanan Anda yang baru.',
  blockedRemoved: 'Anda dikeluarkan dari grup ini.',
  blockedUnavailable: 'Orang ini tidak lagi memakai HV Chat.',
};
