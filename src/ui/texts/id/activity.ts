// The commands of the hub: what services can do, and the activity log.
export const capability = {
  messageSend: 'kirim pesan',
  conversationRead: 'baca percakapan',
  unreadList: 'daftar belum dibaca',
  serviceList: 'daftar layanan',
};

export const activity = {
  cleared: 'Log aktivitas dibersihkan',
  type: {
    messageSend: 'Kirim pesan',
    conversationRead: 'Baca percakapan',
    unreadList: 'Daftar belum dibaca',
    serviceList: 'Daftar layanan',
    serviceReload: 'Muat ulang layanan',
    appLock: 'Kunci aplikasi',
    aiSetPaused: 'Jeda/lanjutkan AI',
    appStatus: 'Status aplikasi',
    updateApp: 'Perbarui aplikasi',
  },
  status: {
    received: 'Diterima',
    running: 'Berjalan',
    succeeded: 'Berhasil',
    failed: 'Gagal',
    rejected: 'Ditolak',
  },
  errors: {
    paused: 'Kendali AI sedang dijeda',
    permission_denied: 'Izin AI untuk layanan ini tidak diberikan',
    service_not_found: 'Layanan tidak ditemukan',
    unsupported: 'Layanan tidak mendukung perintah ini',
    not_logged_in: 'Layanan belum login',
    invalid_payload: 'Isi perintah tidak valid',
    chat_not_found: 'Chat atau nomor tidak ditemukan',
    rate_limited: 'Melebihi batas pengiriman',
    timeout: 'Layanan tidak merespons tepat waktu',
    expired: 'Perintah kedaluwarsa',
    interrupted: 'Terhenti karena aplikasi ditutup',
    failed: 'Gagal dijalankan',
    ambiguous_chat: 'Ada beberapa chat bernama sama; AI perlu nomor telepon atau @username',
  },
};
