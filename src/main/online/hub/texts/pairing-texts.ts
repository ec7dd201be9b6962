// Why a pairing failed.
import type { TextTable } from '../../../base/texts/text-lookup';

/**
 * `satisfies` keeps the exact keys, so `HubTextKey` is a union of them and a misspelt key does not
 * compile. The table is spread after `linkTexts` into one lookup, where an equal key would
 * silently replace the other text; the `pair.` prefix keeps the two apart. A `LinkError` takes its
 * key from `linkTexts` alone, so these texts cannot stand in one. A placeholder such as
 * `{seconds}` must be spelt alike in both languages. Both keyring texts say that the code has not
 * been used, which holds only when storage is checked before the code is sent.
 */
export const pairingTexts = {
  'pair.invalidCode': {
    id: 'Kode pairing salah, sudah dipakai, atau kedaluwarsa. Minta kode baru lalu coba lagi.',
    en: 'The pairing code is wrong, already used, or expired. Get a new code and try again.',
  },
  'pair.rateLimited': {
    id: 'Terlalu banyak percobaan pairing. Coba lagi dalam {seconds} detik.',
    en: 'Too many pairing attempts. Try again in {seconds} seconds.',
  },
  'pair.network': {
    id: 'Koneksi terputus saat memasangkan. Coba lagi dengan kode yang sama; bila ditolak, minta kode baru.',
    en: "The connection dropped while pairing. Try again with the same code; if it's rejected, get a new code.",
  },
  'pair.server': {
    id: 'Server Halvana sedang bermasalah (HTTP {status}). Coba lagi beberapa saat lagi.',
    en: 'The Halvana server is having problems (HTTP {status}). Try again in a moment.',
  },
  'pair.badResponse': {
    id: 'Jawaban server Halvana tidak dikenali. Coba lagi, atau perbarui aplikasi.',
    en: "The Halvana server's response wasn't recognized. Try again, or update the app.",
  },
  'pair.alreadyPaired': {
    id: 'Perangkat ini sudah dipasangkan. Lepaskan dulu sebelum memasangkan ulang.',
    en: 'This device is already paired. Unpair it before pairing again.',
  },
  'pair.noKeyringLinux': {
    id: 'Komputer ini belum punya penyimpanan kunci yang aman. Pasang dan aktifkan GNOME Keyring (paket gnome-keyring dan libsecret) atau KWallet, keluar lalu masuk lagi ke desktop, kemudian coba lagi. Kode Anda belum terpakai.',
    en: "This computer doesn't have secure key storage yet. Install and enable GNOME Keyring (packages gnome-keyring and libsecret) or KWallet, sign out and back in to your desktop, then try again. Your code hasn't been used.",
  },
  'pair.noKeyring': {
    id: 'Penyimpanan kunci aman sistem tidak tersedia, jadi kredensial perangkat tidak bisa disimpan dengan aman. Pastikan Anda masuk ke akun pengguna biasa (bukan sesi tamu), lalu coba lagi. Kode Anda belum terpakai.',
    en: "The system's secure key storage isn't available, so the device credentials can't be stored safely. Make sure you're signed in to a regular user account (not a guest session), then try again. Your code hasn't been used.",
  },
} satisfies TextTable;
