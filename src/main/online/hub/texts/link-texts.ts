// Why there is no link to the hub, as the status tells it.
import type { TextTable } from '../../../base/texts/text-lookup';

/** `{server}` is the hub's address. */
export const linkTexts = {
  'err.network': {
    id: 'Server Halvana di {server} tidak menjawab. Aplikasi akan mencoba lagi.',
    en: "The Halvana server at {server} doesn't answer. The app will retry.",
  },
  'err.goingAway': {
    id: 'Server Halvana sedang dimulai ulang. Menyambung ulang sebentar lagi…',
    en: 'The Halvana server is restarting. Reconnecting shortly…',
  },
  'err.policy': {
    id: 'Server Halvana menolak koneksi karena pelanggaran protokol. Perbarui aplikasi bila ini terus terjadi.',
    en: 'The Halvana server rejected the connection due to a protocol violation. Update the app if this keeps happening.',
  },
  'err.watchdog': {
    id: 'Server Halvana tidak merespons. Menyambung ulang…',
    en: 'The Halvana server stopped responding. Reconnecting…',
  },
  'err.helloTimeout': {
    id: 'Server Halvana tidak menyelesaikan sambungan. Menyambung ulang…',
    en: "The Halvana server didn't complete the connection. Reconnecting…",
  },
  'err.rateLimited': {
    id: 'Terlalu sering menyambung ke server Halvana. Mencoba lagi dalam {seconds} detik.',
    en: 'Connecting to the Halvana server too often. Retrying in {seconds} seconds.',
  },
  'err.server': {
    id: 'Server Halvana sedang bermasalah (HTTP {status}). Aplikasi akan mencoba lagi.',
    en: 'The Halvana server is having problems (HTTP {status}). The app will retry.',
  },
  'err.unauthorized': {
    id: 'Server Halvana menolak kredensial perangkat ini. Aplikasi akan mencoba lagi.',
    en: "The Halvana server rejected this device's credentials. The app will retry.",
  },
  'err.replaced': {
    id: 'Perangkat ini sedang dipakai di jendela atau komputer lain. Pilih “Ambil alih di sini” untuk memakainya di sini.',
    en: 'This device is in use in another window or on another computer. Choose “Take over here” to use it here.',
  },
  'err.revoked': {
    id: 'Komputer ini dikeluarkan dari akun Halvana Anda. Pasangkan ulang untuk melanjutkan.',
    en: 'This computer was removed from your Halvana account. Pair it again to continue.',
  },
  'err.secureStorage': {
    id: 'Penyimpanan aman sistem belum tersedia, kredensial perangkat belum bisa dibaca. Aplikasi akan mencoba lagi.',
    en: "The system's secure storage isn't available yet, so the device credentials can't be read. The app will retry.",
  },
  'err.credentialsUnreadable': {
    id: 'Kredensial perangkat tidak bisa dibaca di komputer ini. Pasangkan ulang perangkat ini.',
    en: "The device credentials can't be read on this computer. Pair this device again.",
  },
  'err.credentialsNotSaved': {
    id: 'Kredensial perangkat gagal disimpan. Setelah aplikasi dibuka ulang, perangkat perlu dipasangkan ulang.',
    en: "The device credentials couldn't be saved. After restarting the app, you'll need to pair again.",
  },
  'err.insecureUrl': {
    id: 'Alamat server Halvana tidak aman (bukan HTTPS). Koneksi dibatalkan.',
    en: 'The Halvana server address is not secure (not HTTPS). Connection cancelled.',
  },
  'err.proxy': {
    id: 'Proxy jaringan menolak koneksi ke server Halvana. Minta admin jaringan mengizinkan {server}; aplikasi akan mencoba lagi.',
    en: 'The network proxy refused the connection to the Halvana server. Ask your network admin to allow {server}; the app will retry.',
  },
  'err.proxyAuth': {
    id: 'Proxy jaringan meminta login. Tambahkan login itu di pengaturan proxy komputer ini, atau minta admin jaringan mengizinkan {server} tanpa login.',
    en: "The network proxy requires a login. Add it to this computer's proxy settings, or ask your network admin to allow {server} without one.",
  },
  'err.tls': {
    id: 'Sertifikat keamanan server Halvana tidak bisa diverifikasi. Bila jaringan kantor memeriksa lalu lintas HTTPS, pastikan sertifikat CA kantor terpasang di sistem.',
    en: "The Halvana server's security certificate couldn't be verified. If your workplace network inspects HTTPS traffic, make sure the company CA certificate is installed on this computer.",
  },
  'err.accountInactive': {
    id: 'Akun Halvana sedang ditangguhkan, jadi kendali jarak jauh dihentikan. Data di komputer ini tetap utuh.',
    en: 'Your Halvana account is suspended, so remote control is stopped. The data on this computer is untouched.',
  },
  'err.ownerMismatch': {
    id: 'Data di PC ini milik akun lain. Kendali jarak jauh ditahan sampai Anda memilih di layar yang tampil.',
    en: 'The data on this PC belongs to another account. Remote control is on hold until you choose on the screen shown.',
  },
  'err.suspended': {
    id: 'Komputer akan tidur, jadi sambungan ke server Halvana ditutup. Tersambung lagi saat bangun.',
    en: 'The computer is going to sleep, so the connection to the Halvana server was closed. It reconnects on wake.',
  },
  'err.unpairFailed': {
    id: 'Kredensial perangkat tidak bisa dihapus, jadi perangkat ini masih dipasangkan. Coba lagi, atau cabut perangkat ini dari dasbor web.',
    en: "The device credentials couldn't be deleted, so this device is still paired. Try again, or revoke it from the web dashboard.",
  },
} satisfies TextTable;
