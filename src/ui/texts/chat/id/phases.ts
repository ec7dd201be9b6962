// What stands in the place of the chats while they cannot be shown.
export const beta = {
  join: {
    title: 'Program beta HV Chat',
    body: 'HV Chat masih diuji. Ikuti program beta untuk mengobrol secara pribadi dengan anggota lain.',
    action: 'Ikut program beta',
    busy: 'Mendaftar…',
  },
  waitlist: {
    title: 'Anda ada di daftar tunggu, urutan {position}',
    titleNoPosition: 'Anda ada di daftar tunggu',
    body: 'HV Chat terbuka sendiri di sini saat giliran Anda tiba.',
  },
  revoked: {
    title: 'Akses beta HV Chat Anda dicabut',
    body: 'Riwayat Anda tetap ada di PC ini dan terbuka lagi bila akses Anda kembali.',
  },
};

export const disabled = {
  resetLocal: 'Hapus data obrolan di PC ini',
  resetConfirm: {
    title: 'Hapus data obrolan di PC ini?',
    body: 'Riwayat obrolan dan kunci di PC ini dihapus selamanya. Perangkat Anda yang lain tetap menyimpan miliknya.',
    action: 'Hapus data',
  },
  resetKey:
    'Jika ini perangkat yang pertama mendaftar HV Chat, Anda baru bisa chat lagi di sini setelah penyetelan ulang identitas dari web, yang memakan waktu 24 jam.',
  noKeyring: {
    title: 'Penyimpanan kunci tidak tersedia',
    body: 'Sistem ini tidak punya penyimpanan kunci yang aman, dan kunci obrolan tidak pernah disimpan terbuka. Aktifkan keyring sistem, lalu mulai ulang aplikasi.',
  },
  keyUnavailable: {
    title: 'Kunci obrolan belum bisa dibuka',
    body: 'Penyimpanan kunci sistem tidak membuka kunci obrolan. Data Anda tidak diubah. Buka penyimpanan kuncinya, lalu coba lagi. Di komputer lain, atau dengan penyimpanan kunci baru, Anda hanya bisa menghapus data obrolan dan mulai dari awal.',
  },
  keyMissing: {
    title: 'Kunci obrolan di PC ini hilang',
    body: 'Riwayat obrolan masih ada, tetapi berkas kuncinya (db-key.bin) hilang. Kembalikan berkas itu dari cadangan lalu coba lagi, atau hapus data obrolan dan mulai dari awal.',
  },
  keyCorrupt: {
    title: 'Kunci obrolan di PC ini rusak',
    body: 'Berkas kunci obrolan (db-key.bin) tidak bisa dibaca. Kembalikan berkas itu dari cadangan lalu coba lagi, atau hapus data obrolan dan mulai dari awal.',
  },
  dbRejected: {
    title: 'Riwayat obrolan tidak bisa dibuka',
    body: 'Kunci obrolan tidak membuka riwayat di PC ini. Data Anda tidak diubah. Coba lagi, atau hapus data obrolan dan mulai dari awal.',
  },
  wrongAccount: {
    title: 'Riwayat obrolan ini milik akun lain',
    body: 'Masuk dengan akun pemiliknya, atau hapus data obrolan di PC ini untuk memakai akun ini.',
  },
  identityStale: {
    title: 'HV Chat perlu dimulai ulang di PC ini',
    body: 'Identitas obrolan Anda dimulai ulang di perangkat lain. Hapus data lama di sini, lalu tautkan PC ini lagi.',
  },
  identityRemoved: {
    title: 'Identitas HV Chat Anda dihapus',
    body: 'Server tidak lagi mengenal identitas yang disimpan PC ini. Hapus data obrolan di sini untuk mendaftar lagi.',
  },
  integrity: {
    title: 'Komponen obrolan tidak lolos pemeriksaan',
    body: 'Program yang menyimpan obrolan Anda berubah atau rusak, jadi tidak dijalankan. Pasang ulang aplikasinya.',
  },
  engineFailed: {
    title: 'HV Chat berhenti beberapa kali',
    body: 'HV Chat tidak lagi dijalankan otomatis. Data Anda tidak diubah. Coba lagi, atau mulai ulang aplikasi.',
  },
};

export const ended = {
  revoked: {
    title: 'Perangkat ini dihapus',
    body: 'Perangkat Anda yang lain menghapus PC ini dari akun Anda. Hapus data obrolan di sini untuk menautkannya lagi.',
  },
  suspended: {
    title: 'Akun ditangguhkan',
    body: 'Akun ini sedang tidak bisa memakai HV Chat. Hubungi dukungan bila menurut Anda ini keliru.',
  },
  replaced: {
    title: 'Sesi dipakai di tempat lain',
    body: 'Data obrolan PC ini dibuka oleh salinan aplikasi yang lain. Tutup salinan itu, lalu coba lagi.',
  },
  identityReset: {
    title: 'Peringatan keamanan: identitas akun tidak cocok',
    body: 'Server melaporkan identitas obrolan baru untuk akun Anda yang tidak disetujui perangkat ini.',
    keep: 'Jangan hapus data di PC ini. Hubungi dukungan Halvana, lalu periksa halaman Keamanan di web untuk penyetelan ulang yang tidak Anda minta.',
    security: 'Buka halaman Keamanan',
    relink: 'Hapus data di PC ini dan tautkan lagi',
    wipe: 'Hapus data di PC ini…',
    wipeConfirm: {
      title: 'Buang kunci identitas akun Anda?',
      body: 'PC ini menyimpan kunci identitas akun Anda. Tanpa kunci itu, perangkat tidak bisa lagi ditautkan atau dihapus, dan satu-satunya jalan kembali adalah penyetelan ulang identitas dari web, yang memakan waktu 24 jam.',
      action: 'Buang kunci dan hapus data',
    },
  },
};
