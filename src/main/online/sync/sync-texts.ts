// What sync and backup tell the person.
import { createLookup, type TextTable } from '../../base/texts/text-lookup';

/**
 * Holds the messages of sync and backup, each in Indonesian (id) and English (en), and makes a
 * lookup from them. The sync.err texts speak to a member and may promise an automatic retry; the
 * sync.setup texts answer a create or join that failed, where the user has to try again. The
 * sync.reason texts are fragments in lower case without a full stop, made to fill the {reason} of
 * another message. Limits such as 256 KiB, 2 MiB or 10 characters are plain words here, so a
 * changed limit must be carried over by hand in both languages.
 */
const SYNC_TEXTS = {
  'sync.err.network': {
    id: 'Server sinkron tidak menjawab; dicoba lagi otomatis.',
    en: 'The sync server doesn’t answer; retrying automatically.',
  },
  'sync.err.auth': {
    id: 'Server menolak kunci sinkron perangkat ini. Keluar dari sinkronisasi, lalu gabung lagi dengan kode sinkron.',
    en: 'The server rejected this device’s sync key. Leave sync, then join again with your sync code.',
  },
  'sync.err.tooLarge': {
    id: 'Data sinkron terlalu besar (maks 256 KiB terenkripsi). Kurangi CSS kustom yang besar di layanan terbesar; ikon kustom di atas 16 KB sudah tidak ikut sinkron.',
    en: 'Sync data is too large (max 256 KiB encrypted). Reduce large custom CSS in the biggest services; custom icons over 16 KB no longer sync.',
  },
  'sync.err.held': {
    id: 'Sinkronisasi ditahan: banyak item hilang sekaligus dari perangkat ini. Pilih "Pulihkan dari perangkat lain" atau "Hapus juga di perangkat lain".',
    en: 'Sync is on hold: many items disappeared from this device at once. Choose "Restore from other devices" or "Delete on other devices too".',
  },
  'sync.err.groupGone': {
    id: 'Grup sinkron sudah dihapus dari server (mis. oleh perangkat lain). Buat ulang grup dengan data perangkat ini, atau keluar dari sinkronisasi.',
    en: 'The sync group was deleted from the server (e.g. by another device). Recreate the group with this device’s data, or leave sync.',
  },
  'sync.err.rateLimited': {
    id: 'Terlalu sering menyinkronkan. Dicoba lagi otomatis sebentar lagi.',
    en: 'Syncing too often. Retrying automatically shortly.',
  },
  'sync.err.server': {
    id: 'Server sinkron sedang bermasalah. Dicoba lagi otomatis.',
    en: 'The sync server is having problems. Retrying automatically.',
  },
  'sync.err.conflict': {
    id: 'Banyak perubahan bersamaan dari perangkat lain. Dicoba lagi otomatis.',
    en: 'Many simultaneous changes from other devices. Retrying automatically.',
  },
  'sync.err.decrypt': {
    id: 'Data sinkron di server tidak bisa dibuka dengan kunci perangkat ini (rusak atau dari grup lain). Data di server tidak ditimpa.',
    en: 'The sync data on the server cannot be opened with this device’s key (corrupted or from another group). The server data was not overwritten.',
  },
  'sync.err.newer': {
    id: 'Data sinkron dibuat versi Halvana yang lebih baru. Perbarui aplikasi untuk melanjutkan sinkronisasi.',
    en: 'The sync data was created by a newer version of Halvana. Update the app to keep syncing.',
  },
  'sync.err.keyUnavailable': {
    id: 'Penyimpanan aman sistem belum siap, jadi kunci sinkron belum bisa dibaca. Dicoba lagi otomatis.',
    en: 'The system’s secure storage is not ready yet, so the sync key cannot be read. Retrying automatically.',
  },
  'sync.err.keyUnreadable': {
    id: 'Kunci sinkron tidak bisa dibaca di komputer ini. Keluar dari sinkronisasi, lalu gabung lagi dengan kode sinkron.',
    en: 'The sync key cannot be read on this computer. Leave sync, then join again with your sync code.',
  },
  'sync.err.secureStorage': {
    id: 'Komputer ini tidak punya penyimpanan aman (keyring OS), jadi kunci sinkron tidak bisa disimpan dengan aman.',
    en: 'This computer has no secure storage (OS keyring), so the sync key cannot be stored safely.',
  },
  'sync.err.invalidCode': {
    id: 'Kode sinkron tidak valid. Bentuknya HVS1- diikuti 32 huruf/angka (8 kelompok).',
    en: 'Invalid sync code. It looks like HVS1- followed by 32 letters/digits (8 groups).',
  },
  'sync.err.codeNotFound': {
    id: 'Kode sinkron tidak ditemukan di server. Periksa lagi kodenya, atau pastikan perangkat pembuat grup sudah tersinkron.',
    en: 'Sync code not found on the server. Check the code, or make sure the device that created the group has synced.',
  },
  'sync.err.alreadyEnabled': {
    id: 'Sinkronisasi sudah aktif. Keluar dulu dari grup saat ini.',
    en: 'Sync is already on. Leave the current group first.',
  },
  'sync.err.deleteRemote': {
    id: 'Data sinkron di server belum bisa dihapus ({reason}). Coba lagi, atau keluar tanpa menghapus data server.',
    en: 'The sync data on the server could not be deleted yet ({reason}). Try again, or leave without deleting server data.',
  },
  'sync.err.deleteRemoteNoKey': {
    id: 'Kunci sinkron tidak bisa dibaca, jadi data di server tidak bisa dihapus dari perangkat ini. Hapus dari perangkat lain, atau keluar tanpa menghapus data server.',
    en: 'The sync key cannot be read, so the server data cannot be deleted from this device. Delete it from another device, or leave without deleting server data.',
  },
  'sync.err.deviceAuth': {
    id: 'Perangkat perlu disambungkan ulang ke akun. Halvana sedang menyambungkannya dan sinkron dicoba lagi otomatis. Data di komputer ini tetap utuh.',
    en: 'This device needs to be reconnected to your account. Halvana is reconnecting it and sync retries automatically. The data on this computer stays intact.',
  },
  'sync.err.accountInactive': {
    id: 'Akun Halvana Anda sedang tidak aktif, jadi sinkron dijeda. Data di komputer ini dan grup tetap utuh; sinkron berlanjut sendiri setelah akun aktif kembali.',
    en: 'Your Halvana account is not active, so sync is paused. The data on this computer and in the group stays intact; sync resumes on its own once the account is active again.',
  },
  'sync.err.groupOtherAccount': {
    id: 'Kode sinkron ini dipakai akun Halvana lain. Buat kode sinkron baru.',
    en: 'This sync code is used by another Halvana account. Create a new sync code.',
  },
  'sync.err.accountRequired': {
    id: 'Masuk dengan akun untuk memakai sinkron. Data di komputer ini dan grup tetap utuh; sinkron berlanjut sendiri setelah komputer ini tersambung ke akun.',
    en: 'Sign in with your account to use sync. The data on this computer and in the group stays intact; sync resumes on its own once this computer is connected to your account.',
  },
  'sync.err.deleteRemoteOtherAccount': {
    id: 'Data sinkron di server dipakai akun Halvana lain, jadi tidak bisa dihapus dari komputer ini. Keluar tanpa menghapus data server.',
    en: 'The sync data on the server is used by another Halvana account, so it can’t be deleted from this computer. Leave without deleting server data.',
  },
  'sync.setup.network': {
    id: 'Server sinkron tidak menjawab. Coba lagi sebentar lagi.',
    en: 'The sync server doesn’t answer. Try again in a moment.',
  },
  'sync.setup.rateLimited': {
    id: 'Terlalu banyak permintaan ke server sinkron. Tunggu sebentar, lalu coba lagi.',
    en: 'Too many requests to the sync server. Wait a moment, then try again.',
  },
  'sync.setup.server': {
    id: 'Server sinkron sedang bermasalah. Coba lagi nanti.',
    en: 'The sync server is having problems. Try again later.',
  },
  'sync.setup.decrypt': {
    id: 'Data grup di server tidak bisa dibuka dengan kode ini (rusak atau kode salah).',
    en: 'The group data on the server cannot be opened with this code (corrupted or wrong code).',
  },
  'sync.setup.deviceAuth': {
    id: 'Perangkat perlu disambungkan ulang ke akun. Tunggu sebentar, lalu coba lagi.',
    en: 'This device needs to be reconnected to your account. Wait a moment, then try again.',
  },
  'sync.setup.accountInactive': {
    id: 'Akun Halvana Anda sedang tidak aktif, jadi sinkron belum bisa dipakai.',
    en: 'Your Halvana account is not active, so sync can’t be used yet.',
  },
  'sync.setup.accountRequired': {
    id: 'Masuk dengan akun untuk memakai sinkron.',
    en: 'Sign in with your account to use sync.',
  },
  'sync.reason.network': { id: 'tidak ada koneksi ke server', en: 'no connection to the server' },
  'sync.reason.server': { id: 'server sedang bermasalah', en: 'the server is having problems' },
  'sync.reason.rate_limited': { id: 'terlalu sering, tunggu sebentar', en: 'too many requests, wait a moment' },
  'sync.reason.too_large': { id: 'permintaan ditolak', en: 'request rejected' },
  'sync.reason.device_auth': {
    id: 'perangkat perlu disambungkan ulang ke akun',
    en: 'this device needs to be reconnected to your account',
  },
  'sync.reason.account_inactive': { id: 'akun sedang tidak aktif', en: 'the account is not active' },
  'sync.reason.account_required': { id: 'perlu masuk dengan akun', en: 'you need to sign in with your account' },

  'backup.dialog.saveTitle': { id: 'Simpan cadangan Halvana', en: 'Save Halvana backup' },
  'backup.dialog.openTitle': { id: 'Pulihkan dari cadangan Halvana', en: 'Restore from a Halvana backup' },
  'backup.dialog.filter': { id: 'Cadangan Halvana', en: 'Halvana backup' },
  'backup.err.noDialog': {
    id: 'Jendela pemilih berkas tidak bisa dibuka. Pasang xdg-desktop-portal atau zenity, lalu coba lagi.',
    en: 'The file dialog could not be opened. Install xdg-desktop-portal or zenity, then try again.',
  },
  'backup.err.secretsNeedPassphrase': {
    id: 'Kata sandi cadangan wajib bila menyertakan kata sandi proxy atau konfigurasi VPN, supaya tidak tersimpan tanpa enkripsi.',
    en: 'A backup password is required when including proxy passwords or VPN configurations, so they are never stored unencrypted.',
  },
  'backup.err.secretsUnavailable': {
    id: 'Kata sandi proxy/konfigurasi VPN tidak bisa dibaca di komputer ini. Ekspor tanpa rahasia jaringan, atau coba lagi.',
    en: 'Proxy passwords/VPN configurations cannot be read on this computer. Export without network secrets, or try again.',
  },
  'backup.err.weakPassphrase': {
    id: 'Kata sandi cadangan minimal 8 karakter.',
    en: 'The backup password must be at least 8 characters.',
  },
  'backup.err.weakPassphraseSecrets': {
    id: 'Cadangan yang menyertakan kata sandi proxy atau konfigurasi VPN butuh kata sandi minimal 10 karakter yang tidak umum.',
    en: 'Backups that include proxy passwords or VPN configurations need an uncommon password of at least 10 characters.',
  },
  'backup.err.kdfUnsupported': {
    id: 'Parameter enkripsi berkas cadangan ini tidak didukung (berkas rusak atau bukan buatan Halvana).',
    en: 'This backup file’s encryption parameters are not supported (the file is corrupted or not made by Halvana).',
  },
  'backup.err.confirmReplace': {
    id: 'Pemulihan "Ganti semua" menghapus layanan yang tidak ada di cadangan beserta data loginnya. Konfirmasi dulu.',
    en: '"Replace everything" deletes services that are not in the backup, including their login data. Confirm first.',
  },
  'backup.err.tooLarge': {
    id: 'Berkas cadangan terlalu besar (maks 2 MiB).',
    en: 'The backup file is too large (max 2 MiB).',
  },
  'backup.err.unreadable': { id: 'Berkas tidak bisa dibaca.', en: 'The file cannot be read.' },
  'backup.err.corrupt': {
    id: 'Berkas ini bukan cadangan Halvana yang valid, atau rusak.',
    en: 'This file is not a valid Halvana backup, or it is corrupted.',
  },
  'backup.err.newer': {
    id: 'Cadangan ini dibuat versi Halvana yang lebih baru. Perbarui aplikasi lalu coba lagi.',
    en: 'This backup was created by a newer version of Halvana. Update the app and try again.',
  },
  'backup.err.wrongPassphrase': {
    id: 'Kata sandi salah, atau berkas cadangan rusak.',
    en: 'Wrong password, or the backup file is corrupted.',
  },
  'backup.err.needsPassphrase': {
    id: 'Cadangan ini terenkripsi. Masukkan kata sandinya.',
    en: 'This backup is encrypted. Enter its password.',
  },
  'backup.err.expired': {
    id: 'Sesi pemulihan kedaluwarsa. Pilih berkas cadangan lagi.',
    en: 'The restore session expired. Choose the backup file again.',
  },
  'backup.err.diskFull': {
    id: 'Cadangan tidak disimpan: tidak ada cukup ruang di disk itu. Kosongkan ruang atau pilih tempat lain.',
    en: 'The backup was not saved: there is not enough room on that disk. Free some, or choose another place.',
  },
  'backup.err.write': {
    id: 'Berkas cadangan tidak bisa disimpan: {reason}',
    en: 'The backup file could not be saved: {reason}',
  },
  'backup.err.exportTooLarge': {
    id: 'Cadangan terlalu besar (maks 2 MiB). Kurangi CSS/JS kustom atau ikon kustom yang besar.',
    en: 'The backup is too large (max 2 MiB). Reduce large custom CSS/JS or custom icons.',
  },
  'backup.warn.partial': {
    id: '{count} item tidak bisa dipulihkan (mis. batas jumlah layanan, atau layanan dari versi aplikasi yang lebih baru).',
    en: '{count} item(s) could not be restored (e.g. the service limit, or services from a newer app version).',
  },
} satisfies TextTable;

/**
 * Derived from the table. Because the table uses satisfies and not a type annotation, its exact
 * keys survive, so a misspelt key fails to compile. The reason keys are spelled like the failure
 * codes, as in rate_limited, so the two should be renamed together.
 */
export type SyncTextKey = keyof typeof SYNC_TEXTS;
/**
 * The tests match pieces of the English texts, such as "not ready", "Try again in" and "keyring".
 * Rewording one of these means changing the test with it. Placeholders like {reason} and {count}
 * must keep the same name in both languages, or one of them would show a gap.
 */
export const st = createLookup(SYNC_TEXTS);
