// What session transfer says in its refusals and notices.
import { createLookup, type TextParams } from '../../base/texts/text-lookup';

/**
 * Holds the wording of transfer refusals and notices in two languages and makes it available by
 * key. A caller gives the language, a key and the values for the names in braces, and
 * `transferText` picks the entry. Keys starting with `err.` are refusals, those starting with
 * `notify.` are titles, bodies and fragments of notices. Both languages of an entry have to use
 * the same brace names, since one set of values serves either. Limits such as 2 GB and 24 hours
 * are plain words in the texts, so a changed limit has to be carried over here by hand, in both
 * languages.
 */
const TRANSFER_DICT = {
  'err.signed_out': {
    id: 'Masuk ke akun Halvana dulu untuk memakai transfer sesi.',
    en: 'Sign in to your Halvana account to use session transfer.',
  },
  'err.secure_storage': {
    id: 'Penyimpanan kunci aman sistem (keyring) tidak tersedia, jadi kunci transfer tidak bisa disimpan dengan aman.',
    en: 'The system’s secure key storage (keyring) isn’t available, so the transfer key can’t be stored safely.',
  },
  'err.offline': {
    id: 'Server tidak terjangkau. Periksa koneksi lalu coba lagi.',
    en: 'Can’t reach the server. Check your connection and try again.',
  },
  'err.peer_not_found': {
    id: 'PC tujuan tidak ditemukan atau sudah keluar dari akun.',
    en: 'The destination PC wasn’t found or has signed out.',
  },
  'err.peer_key_missing': {
    id: 'PC tujuan belum siap menerima transfer (perbarui aplikasinya ke versi terbaru).',
    en: 'The destination PC isn’t ready to receive transfers yet (update its app to the latest version).',
  },
  'err.peer_key_changed': {
    id: 'Kunci keamanan PC tujuan berubah. Cocokkan sidiknya di kedua PC lalu pilih "Percayai kunci baru".',
    en: 'The destination PC’s security key changed. Compare the fingerprint on both PCs, then choose “Trust new key”.',
  },
  'err.transfer_too_large': {
    id: 'Data layanan terlalu besar untuk satu transfer (maksimal 2 GB). Kirim lebih sedikit layanan.',
    en: 'The service data is too large for one transfer (2 GB max). Send fewer services.',
  },
  'err.quota_exceeded': {
    id: 'Batas transfer akun sedang tercapai. Selesaikan atau batalkan transfer lain, lalu coba lagi.',
    en: 'Your account’s transfer limit has been reached. Finish or cancel another transfer, then try again.',
  },
  'err.transfer_storage_full': {
    id: 'Penyimpanan transfer di server sedang penuh. Coba lagi nanti.',
    en: 'Transfer storage on the server is full right now. Try again later.',
  },
  'err.transfer_expired': {
    id: 'Transfer ini sudah kedaluwarsa (lebih dari 24 jam).',
    en: 'This transfer has expired (older than 24 hours).',
  },
  'err.decrypt_failed': {
    id: 'Paket sesi tidak bisa dibuka atau rusak. Tidak ada yang diimpor.',
    en: 'The session package couldn’t be opened or is damaged. Nothing was imported.',
  },
  'err.import_failed': {
    id: 'Impor gagal. Semua perubahan dibatalkan; layanan Anda tidak berubah.',
    en: 'Import failed. All changes were rolled back; your services are unchanged.',
  },
  'err.incompatible': {
    id: 'Paket dibuat oleh versi aplikasi yang lebih baru. Perbarui aplikasi ini lalu minta dikirim ulang.',
    en: 'The package was made by a newer version of the app. Update this app, then ask for it to be sent again.',
  },
  'err.disk_full': {
    id: 'Ruang disk tidak cukup untuk transfer ini.',
    en: 'There isn’t enough disk space for this transfer.',
  },
  'err.canceled': { id: 'Transfer dibatalkan.', en: 'Transfer canceled.' },
  'err.not_implemented': {
    id: 'Transfer sesi belum tersedia di versi aplikasi ini.',
    en: 'Session transfer isn’t available in this version of the app yet.',
  },
  'err.unknown': {
    id: 'Transfer gagal karena kesalahan yang tidak terduga.',
    en: 'The transfer failed because of an unexpected error.',
  },
  'err.locked': {
    id: 'Buka kunci layanan "{name}" dulu (PIN/biometrik). Kunci layanan tidak ikut terkirim.',
    en: 'Unlock “{name}” first (PIN/biometrics). Service locks aren’t sent with the session.',
  },
  'err.replaceLocked': {
    id: 'Layanan "{name}" sedang terkunci. Buka kuncinya dulu sebelum menggantinya.',
    en: '“{name}” is locked. Unlock it before replacing it.',
  },
  'err.copyTwin': {
    id: '"{name}" adalah salinan sinkron dari layanan yang sedang disalin; menggantinya akan ikut menghapus layanan asli di PC pengirim. Pilih instance baru.',
    en: '“{name}” is the synced copy of the service being copied; replacing it would also delete the original on the sending PC. Choose a new instance instead.',
  },
  'err.serviceNotFound': { id: 'Layanan tidak ditemukan.', en: 'Service not found.' },
  'err.serviceBusy': {
    id: 'Layanan "{name}" sedang dipakai transfer lain.',
    en: '“{name}” is already part of another transfer.',
  },
  'err.serviceAwake': {
    id: 'Layanan "{name}" belum bisa ditidurkan (sedang dipakai AI). Coba lagi sebentar.',
    en: '“{name}” can’t be put to sleep yet (AI is using it). Try again in a moment.',
  },
  'err.replaceConfirm': { id: 'Penggantian layanan wajib dikonfirmasi.', en: 'Replacing a service must be confirmed.' },
  'err.replaceType': {
    id: 'Layanan hanya bisa diganti oleh layanan dengan tipe yang sama.',
    en: 'A service can only be replaced by one of the same type.',
  },
  'err.replaceTwice': {
    id: 'Satu layanan tidak bisa diganti dua kali dalam satu transfer.',
    en: 'A service can’t be replaced twice in one transfer.',
  },
  'err.unknownService': { id: 'Layanan itu tidak ada di paket ini.', en: 'That service isn’t in this package.' },
  'err.notWaiting': {
    id: 'Transfer ini tidak sedang menunggu keputusan.',
    en: 'This transfer isn’t waiting for a decision.',
  },
  'err.withdrawn': {
    id: 'Transfer ini sudah tidak tersedia. Minta dikirim ulang bila masih diperlukan.',
    en: 'This transfer is no longer available. Ask for it to be sent again if you still need it.',
  },
  'err.manifestMissing': {
    id: 'Paket ini tidak bisa dibuka, jadi tidak bisa diterima.',
    en: 'This package can’t be opened, so it can’t be accepted.',
  },
  'err.maxServices': {
    id: 'Jumlah layanan akan melebihi batas aplikasi ({max}).',
    en: 'This would exceed the app’s service limit ({max}).',
  },
  'err.transferNotFound': { id: 'Transfer tidak ditemukan.', en: 'Transfer not found.' },
  'notify.incomingTitle': { id: 'Terima sesi dari {from}?', en: 'Accept sessions from {from}?' },
  'notify.interruptedTitle': { id: 'Transfer dari {from} terhenti', en: 'The transfer from {from} has stopped' },
  'notify.incomingBody': {
    id: '{services} — buka Halvana untuk meninjau dan menerima.',
    en: '{services} — open Halvana to review and accept.',
  },
  'notify.more': { id: '{first} dan {count} lainnya', en: '{first} and {count} more' },
  'notify.keptTitle': { id: 'Sesi tidak dihapus dari PC ini', en: 'Sessions weren’t removed from this PC' },
  'notify.keptBody': {
    id: '{services}: {peer} tidak mengirim bukti impor yang sah, jadi data loginnya tetap di sini. Bila layanan sudah berjalan di {peer}, hapus di sini secara manual.',
    en: '{services}: {peer} didn’t send a valid import proof, so the sign-in data stays here. If the services already work on {peer}, remove them here yourself.',
  },
  'notify.unsentTitle': { id: 'Sesi belum terkirim', en: 'Sessions weren’t sent' },
  'notify.unsentBody': {
    id: '{services}: Halvana ditutup sebelum paket untuk {peer} selesai dibuat. Semuanya masih di PC ini; kirim lagi.',
    en: '{services}: Halvana was closed before the package for {peer} was ready. Everything is still on this PC; send it again.',
  },
  'notify.servicesCount': { id: '{count} layanan', en: '{count} services' },
} as const;

/**
 * Derived from the dictionary, so a new entry extends the type by itself, and a removed or renamed
 * one turns its remaining typed uses into compile errors. The check covers the key only: `params`
 * is optional in `TransferText`, so forgetting `name` for 'err.locked' still compiles. Keys are
 * full names with their prefix, as in 'err.signed_out', while transferError() is handed the bare
 * code 'signed_out'. Renaming an `err.` entry therefore means looking at the codes as well.
 */
export type TransferTextKey = keyof typeof TRANSFER_DICT;
/**
 * Takes the language first, then the key and the values. createTransfers() wraps it into a
 * `TransferText` that asks for the language on each call, so the parts given that function need
 * not know about languages, and a switch shows in the next text. Some entries are made to be put
 * into others: for 'Mail' and two further services, 'notify.more' has the form “Mail and 2 more”,
 * which fits the {services} place of 'notify.incomingBody'.
 */
export const transferText = createLookup(TRANSFER_DICT);
/** In the user's language. */
export type TransferText = (key: TransferTextKey, params?: TextParams) => string;
