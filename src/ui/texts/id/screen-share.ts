// Services that show a screen, a window or another service to others: the picker, the signs and the settings.
export const screenShare = {
  picker: {
    docTitle: 'Bagikan layar · {service}',
    docTitleWaiting: 'Bagikan layar · Halvana',
    waiting: 'Menyiapkan pemilih…',
    title: '{service} ingin membagikan layar Anda',
    titleFrame: '{host} di dalam {service} ingin membagikan layar Anda',
    subtitle: 'Pilih yang akan dilihat peserta. Anda memilih setiap kali; tidak ada izin yang disimpan.',
    tabsLabel: 'Yang ingin dibagikan',
    tabs: { screen: 'Seluruh layar', window: 'Jendela', service: 'Layanan Halvana' },
    listLabel: {
      screen: 'Layar yang bisa dibagikan',
      window: 'Jendela yang bisa dibagikan',
      service: 'Layanan Halvana yang bisa dibagikan',
    },
    loading: 'Memuat daftar…',
    empty:
      'Tidak ada layanan lain yang bisa dibagikan. Layanan yang terkunci, sedang tidur, atau belum dimuat tidak ditawarkan.',
    failed: 'Daftar tidak bisa dimuat.',
    retry: 'Coba lagi',
    noPreview: 'Pratinjau belum tersedia',
    chooser: {
      title: 'Layar dan jendela dipilih lewat dialog sistem',
      body: 'Setelah memilih di sana, klik Bagikan di sini.',
      button: 'Pilih layar atau jendela…',
      again: 'Pilih yang lain…',
      picked: 'Dipilih lewat dialog sistem',
      cancelled: 'Dialog sistem ditutup tanpa pilihan.',
      refused:
        'Dialog sistem hanya terbuka lewat klik atau ketikan yang disengaja langsung di PC ini (bukan klik beruntun). Klik tombolnya sekali lagi.',
    },
    appVisible:
      'Jendela Halvana ikut terlihat saat Anda membagikan seluruh layar. Kecilkan jendelanya dulu bila ada chat yang tidak boleh terlihat. Notifikasi Halvana tampil tanpa nama dan isi selama seluruh layar dibagikan.',
    remoteElsewhere:
      'Sesi kendali Tampilan Langsung sedang aktif di PC ini. Persetujuan hanya bisa dari klik atau ketikan langsung di PC ini.',
    expiresIn: 'Ditutup otomatis dalam {seconds} dtk',
    share: 'Bagikan',
    sharing: 'Membagikan…',
    cancel: 'Batal',
    hint: 'Pilih salah satu, lalu tekan Bagikan. Esc untuk batal.',
    selectedNone: 'Belum ada yang dipilih',
    selected: 'Dipilih: {label}',
    selectionLost: 'Pilihan Anda tidak tersedia lagi. Pilih lagi.',
    results: {
      not_found: 'Permintaan ini sudah tidak berlaku.',
      invalid_source: 'Sumber itu tidak tersedia lagi. Pilih lagi.',
      no_local_input:
        'Persetujuan harus dari klik atau ketikan yang disengaja langsung di PC ini (bukan klik beruntun). Klik Bagikan sekali lagi.',
      failed: 'Berbagi tidak bisa dimulai. Coba lagi.',
    },
  },
  banner: {
    region: 'Berbagi layar',
    generic: 'Layar Anda sedang dibagikan',
    screen: '{service} sedang membagikan layar Anda',
    window: '{service} sedang membagikan sebuah jendela',
    service: '{service} sedang membagikan layanan {source}',
    stop: 'Hentikan',
    stopLabel: 'Hentikan berbagi layar {service}',
    stopping: 'Menghentikan…',
    more: { one: '+{count} berbagi lainnya', other: '+{count} berbagi lainnya' },
    announceStarted: '{service} mulai membagikan layar Anda',
    announceEnded: 'Berbagi layar selesai',
    stopFailed: 'Berbagi layar gagal dihentikan',
  },
  titlebar: {
    label: 'Sedang berbagi layar',
    menuLabel: {
      one: 'Sedang berbagi layar ({count}). Buka menu Hentikan',
      other: 'Sedang berbagi layar ({count}). Buka menu Hentikan',
    },
    stopOne: 'Hentikan · {service}',
    stopAll: 'Hentikan semua berbagi layar',
  },
  toasts: {
    blockedTitle: 'Berbagi layar diblokir untuk {service}',
    blockedBody:
      'Layanan ini mencoba menangkap layar tanpa pemilih Halvana, jadi halamannya dihentikan. Permintaan berbagi layar dari layanan ini ditolak sampai aplikasi dibuka ulang.',
    serverOffTitle: 'Berbagi layar dimatikan sementara',
    serverOffBody:
      'Halvana mematikan berbagi layar dari server untuk sementara. Berbagi yang sedang berjalan dihentikan.',
  },
  palette: {
    stopAll: 'Hentikan berbagi layar',
    stopOne: 'Hentikan berbagi layar · {service}',
    settings: 'Pengaturan panggilan & berbagi layar',
  },
  settings: {
    enabled: 'Izinkan berbagi layar dari layanan',
    enabledBody: 'Layanan rapat bisa meminta berbagi layar; Anda selalu memilih sendiri setiap kali.',
    enabledInfo:
      'Mis. Discord, Google Meet, Zoom, dan Teams. Setiap permintaan membuka pemilih Halvana; tidak ada izin yang disimpan.',
    hideApp: 'Sembunyikan Halvana dari tangkapan',
    hideAppMissing: 'Tidak tersedia di PC ini: jendela Halvana ikut terlihat saat berbagi seluruh layar.',
    serviceSources: 'Tawarkan layanan Halvana',
    serviceSourcesBody: 'Mis. bagikan Google Docs atau YouTube dari Halvana ke rapat.',
    indicatorPill: 'Tampilkan pil melayang selama berbagi',
    indicatorPillBody:
      'Pil kecil di atas program lain selama sebuah layanan dibagikan, dengan tombol Hentikan. Layar dan jendela memakai bilah dari browser.',
    indicatorPillInfo: 'Banner, bar judul, dan tray tetap menandai berbagi walau pil dimatikan.',
    stopOnLock: 'Hentikan berbagi saat terkunci',
    stopOnLockBody: 'Saat aplikasi dikunci atau Layar Privasi menyala; panggilan suaranya tetap berjalan.',
    stopOnLockInfo: 'Juga saat layanan yang membagikan, atau layanan yang dibagikan, dikunci.',
    loadFailed: 'Status berbagi layar gagal dimuat.',
    serverOff: 'Berbagi layar dimatikan sementara oleh Halvana. Pengaturan Anda tetap tersimpan.',
    blocked: 'Diblokir sampai aplikasi dibuka ulang: {services}.',
    blockedInfo: 'Layanan itu mencoba menangkap layar tanpa pemilih Halvana, jadi permintaannya ditolak.',
    active: { one: '{count} berbagi sedang berjalan', other: '{count} berbagi sedang berjalan' },
    stopAll: 'Hentikan semua',
  },
};
