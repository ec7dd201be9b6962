// Adding, changing and removing services.
export const addService = {
  title: 'Tambah layanan',
  subtitle: 'Pilih layanan, beri nama, lalu langsung pakai.',
  search: 'Cari layanan…',
  noResults: 'Tidak ada layanan bernama “{query}”. Pakai layanan kustom untuk situs apa pun.',
  emptyCategory: 'Belum ada layanan di kategori ini. Pakai layanan kustom untuk situs apa pun.',
  useCustom: 'Pakai layanan kustom',
  configureTitle: 'Siapkan {name}',
  configureCustomTitle: 'Siapkan layanan kustom',
  nameLabel: 'Nama di sidebar',
  namePlaceholder: 'mis. WhatsApp Kantor',
  nameHelp: 'Berguna bila Anda memakai beberapa akun dari layanan yang sama.',
  urlLabel: 'Alamat (URL)',
  urlLabelRequired: 'Alamat server (wajib)',
  urlLabelCustom: 'Alamat situs (wajib)',
  urlPlaceholder: 'https://chat.perusahaan.example',
  urlHelpCustom: 'Situs web apa pun yang ingin Anda buka di Halvana.',
  urlHelpSelfHosted: 'Ubah bila Anda menjalankan server sendiri.',
  urlHelpTeam: 'Alamat {name} tim Anda, mis. https://chat.perusahaan.example',
  reasonName: 'Isi nama untuk melanjutkan.',
  reasonUrl: 'Isi alamat server untuk melanjutkan.',
  reasonUrlCustom: 'Isi alamat situs untuk melanjutkan.',
  reasonUrlInvalid: 'Perbaiki alamatnya untuk melanjutkan.',
  aiCapable: 'Bisa dikendalikan AI',
  aiBasic: 'AI: hanya jumlah belum dibaca',
  aiNotCapable: 'Belum mendukung perintah AI',
  submit: 'Tambah',
  submitting: 'Menambahkan…',
  added: '{name} ditambahkan',
  failed: 'Gagal menambahkan layanan',
  isolationNote:
    'Setiap layanan berjalan terisolasi dengan sesi login sendiri, jadi beberapa akun yang sama bisa dipakai berdampingan.',
  customName: 'Layanan kustom',
  toWorkspace: 'Akan ditambahkan ke workspace {name}',
  categories: {
    all: 'Semua',
    messaging: 'Perpesanan',
    social: 'Sosial',
    email: 'Email',
    work: 'Kerja',
    business: 'Bisnis & dukungan',
    commerce: 'Toko online',
    ai: 'AI',
    other: 'Lainnya',
  },
  network: {
    label: 'Jaringan',
    followDefault: 'Ikuti bawaan ({name})',
    direct: 'Langsung — IP asli terlihat',
    defaultMissing: 'profil bawaan tidak ditemukan',
    directHelp: 'Tanpa proxy/VPN: situs melihat IP asli komputer ini sejak halaman pertama.',
    profileHelp: 'Halaman pertama pun dimuat lewat {name}, jadi situs tidak pernah melihat IP asli Anda.',
    defaultMissingHelp: 'Profil bawaan tidak ditemukan. Layanan tidak dibuka sampai Anda memilih jaringan.',
  },
};

/** Why an address that somebody typed is refused. */
export const urlError = {
  empty: 'Alamat wajib diisi.',
  invalid: 'Alamat ini tidak valid.',
  protocol: 'Hanya alamat http:// atau https:// yang diizinkan.',
};

export const serviceSettings = {
  removed: '{name} dihapus',
  removedPartly: '{name} dihapus, tetapi sebagian datanya masih ada di komputer ini',
  removeTitle: 'Hapus {name}?',
  removeBody:
    'Layanan dan data login-nya (cookie, sesi) dihapus dari komputer ini. Untuk memakainya lagi, Anda perlu masuk ulang.',
  removeConfirm: 'Hapus',
};
