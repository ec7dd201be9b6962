// The state of the link to the hub: a word for small places, a sentence for large ones.
export const hub = {
  short: {
    unpaired: 'Belum terhubung',
    disconnected: 'Terputus',
    connecting: 'Menyambungkan…',
    connected: 'Server terhubung',
    replaced: 'Dipakai di tempat lain',
    revoked: 'Dicabut',
    paused: 'Dijeda',
  },
  long: {
    unpaired: 'Hubungkan server AI Anda untuk membaca dan membalas chat dari satu tempat.',
    disconnected: 'Koneksi ke server Halvana terputus. Aplikasi akan menyambung ulang otomatis.',
    connecting: 'Menyambungkan ke server Halvana…',
    connected:
      'Aplikasi ini terhubung ke server Halvana. Asisten yang Anda sambungkan di sana dapat mengirim perintah.',
    replaced:
      'Halvana di jendela atau komputer lain sedang memakai koneksi AI ini. Pilih “Ambil alih di sini” untuk memakainya di sini.',
    revoked: 'Komputer ini dikeluarkan dari akun Halvana Anda. Pasangkan ulang untuk melanjutkan.',
    paused:
      'Kendali AI dijeda. Semua perintah dari AI ditolak, dan AI tidak menerima daftar layanan, jumlah belum dibaca, maupun pesan masuk sampai Anda melanjutkannya.',
  },
  retryIn: 'Mencoba lagi {time}',
  retryNow: 'Mencoba menyambung…',
};
