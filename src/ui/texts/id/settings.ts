// The settings sheet: its navigation and its pages.
export const settings = {
  groups: {
    account: 'Akun',
    app: 'Aplikasi',
    services: 'Layanan',
    security: 'Privasi & jaringan',
    data: 'Data & AI',
    about: 'Halvana',
  },
  tabs: {
    account: 'Akun',
    team: 'Tim',
    liveView: 'Tampilan Langsung',
    general: 'Umum',
    appearance: 'Tampilan',
    notifications: 'Notifikasi',
    calls: 'Panggilan & perangkat',
    services: 'Layanan',
    workspaces: 'Workspace',
    privacy: 'Privasi & keamanan',
    privacyScreen: 'Layar Privasi',
    network: 'Jaringan',
    sync: 'Sinkron & cadangan',
    transfer: 'Transfer sesi',
    ai: 'AI',
    sendGuard: 'Kirim otomatis',
    updates: 'Pembaruan',
    about: 'Tentang',
  },
  ai: {
    takeOver: 'Ambil alih di sini',
    unpaired: 'Pairing diputuskan',
  },
};

export const appearance = {
  themeSystem: 'Ikuti sistem',
  themeDark: 'Gelap',
  themeLight: 'Terang',
  accents: {
    violet: 'Ungu',
    blue: 'Biru',
    cyan: 'Toska',
    emerald: 'Hijau',
    amber: 'Jingga',
    rose: 'Merah muda',
  },
};
