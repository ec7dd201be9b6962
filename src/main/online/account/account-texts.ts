// What the account service tells the person.
import { createLookup, type TextTable } from '../../base/texts/text-lookup';

const ACCOUNT_TEXTS = {
  alreadySignedIn: { id: 'Anda sudah masuk ke akun Halvana.', en: 'You’re already signed in to Halvana.' },
  notSignedIn: { id: 'Masuk ke akun Halvana dulu.', en: 'Sign in to your Halvana account first.' },
  offline: {
    id: 'Server Halvana di {server} tidak menjawab. Coba lagi sebentar lagi.',
    en: 'The Halvana server at {server} doesn’t answer. Try again in a moment.',
  },
  secureStorage: {
    id: 'Komputer ini tidak menyediakan penyimpanan kunci aman, jadi login tidak bisa disimpan dengan aman.',
    en: 'This computer has no secure key storage, so your sign-in can’t be stored safely.',
  },
  secureStorageLinux: {
    id: 'Penyimpanan kunci aman (Secret Service/keyring) tidak tersedia. Pasang atau buka keyring desktop Anda, lalu coba lagi.',
    en: 'Secure key storage (Secret Service/keyring) isn’t available. Install or unlock your desktop keyring, then try again.',
  },
  rateLimited: {
    id: 'Terlalu banyak percobaan. Tunggu sebentar lalu coba lagi.',
    en: 'Too many attempts. Wait a moment and try again.',
  },
  server: {
    id: 'Layanan Halvana sedang bermasalah. Coba lagi nanti.',
    en: 'Halvana is having trouble right now. Please try again later.',
  },
  accessDenied: { id: 'Permintaan masuk ditolak di browser.', en: 'The sign-in request was denied in the browser.' },
  expired: { id: 'Kode masuk kedaluwarsa. Mulai lagi.', en: 'The sign-in code expired. Start again.' },
  invalidGrant: {
    id: 'Sesi Anda berakhir. Masuk lagi untuk melanjutkan; data di komputer ini tetap utuh.',
    en: 'Your session has ended. Sign in again to continue; the data on this computer is untouched.',
  },
  accountDeleted: {
    id: 'Akun Halvana ini sudah dihapus dan Anda telah keluar. Data layanan di PC ini (mis. sesi WhatsApp) tidak dihapus dari jarak jauh.',
    en: 'This Halvana account has been deleted and you’ve been signed out. Service data on this PC (e.g. WhatsApp sessions) isn’t deleted remotely.',
  },
  unknown: {
    id: 'Terjadi kesalahan tak terduga. Coba lagi.',
    en: 'Something unexpected went wrong. Please try again.',
  },
  webControlNeedsAccount: {
    id: 'Kontrol dari web butuh akun Halvana yang aktif.',
    en: 'Web control needs an active Halvana account.',
  },
  portalFailed: {
    id: 'Dasbor tidak bisa dibuka sekarang. Coba lagi.',
    en: 'The dashboard can’t be opened right now. Please try again.',
  },
  storageFailed: {
    id: 'Login tidak bisa disimpan ke disk. Periksa ruang disk dan izin folder data aplikasi.',
    en: 'Your sign-in couldn’t be saved to disk. Check free space and the app data folder permissions.',
  },
  memoryOnly: {
    id: 'Komputer ini tidak menyediakan penyimpanan kunci aman, jadi login hanya berlaku sampai aplikasi ditutup. Anda perlu masuk lagi setiap kali membuka Halvana, dan kendali dari dasbor web/AI belum bisa dipakai.',
    en: 'This computer has no secure key storage, so your sign-in only lasts until the app is closed. You’ll need to sign in again each time you open Halvana, and control from the web dashboard/AI isn’t available yet.',
  },
  memoryOnlyLinux: {
    id: 'Keyring desktop (Secret Service) tidak tersedia, jadi login hanya berlaku sampai aplikasi ditutup dan kendali dari dasbor web/AI belum bisa dipakai. Pasang atau buka keyring supaya login tersimpan; data Anda tetap utuh.',
    en: 'The desktop keyring (Secret Service) isn’t available, so your sign-in only lasts until the app is closed and control from the web dashboard/AI isn’t available yet. Install or unlock a keyring to stay signed in; your data is untouched.',
  },
  portalPinWrong: {
    id: 'PIN kunci salah. Dasbor tidak dibuka dengan masuk otomatis.',
    en: 'Wrong lock PIN. The dashboard wasn’t opened with automatic sign-in.',
  },
  portalPinThrottled: {
    id: 'Terlalu banyak PIN salah. Tunggu sebentar lalu coba lagi.',
    en: 'Too many wrong PINs. Wait a moment and try again.',
  },
  teamNotMember: { id: 'Akses Anda ke tim ini sudah berakhir.', en: 'Your access to this team has ended.' },
  teamDisabled: { id: 'Akses Tim sedang dinonaktifkan.', en: 'Team Access is currently turned off.' },
  teamInvalid: { id: 'Permintaan dasbor tim tidak sah.', en: 'Invalid team dashboard request.' },
} satisfies TextTable;

export type AccountTextKey = keyof typeof ACCOUNT_TEXTS;
export const accountText = createLookup(ACCOUNT_TEXTS);

export const ERROR_TEXT = {
  offline: 'offline',
  access_denied: 'accessDenied',
  expired: 'expired',
  invalid_grant: 'invalidGrant',
  secure_storage: 'secureStorage',
  rate_limited: 'rateLimited',
  server: 'server',
  unknown: 'unknown',
  storage_failed: 'storageFailed',
  account_deleted: 'accountDeleted',
} as const satisfies Record<string, AccountTextKey>;
export type AccountErrorCode = keyof typeof ERROR_TEXT;
