// Why a command was refused or failed. These travel to the hub beside the error code.
import { createLookup, type TextTable } from '../../../base/texts/text-lookup';

/**
 * Each entry has an Indonesian and an English text, and both carry the same slots in braces; a
 * slot added to one language belongs in the other and in the calls that fill it. 'res.permRead'
 * and 'res.permSend' are no sentences but verbs for the {action} slot, so they must read well
 * inside 'res.permissionDenied' and 'res.webPermissionDenied' alike. Several texts share one error
 * code: a revoked command, a locked service and a missing permission all answer
 * 'permission_denied', and only the text tells the sender which it was. Changing the wording
 * leaves the code as it is.
 */
const RESULT_TEXTS = {
  'res.paused': { id: 'Kendali AI sedang dimatikan oleh pengguna.', en: 'AI control is turned off by the user.' },
  'res.appLocked': { id: 'Aplikasi desktop sedang dikunci.', en: 'The desktop app is locked.' },
  'res.permissionDenied': {
    id: 'Pengguna tidak mengizinkan AI {action} di layanan ini.',
    en: "The user hasn't allowed the AI to {action} in this service.",
  },
  'res.permRead': { id: 'membaca', en: 'read' },
  'res.permSend': { id: 'mengirim pesan', en: 'send messages' },
  'res.serviceNotFound': {
    id: 'Tidak ada layanan dengan account tersebut di aplikasi desktop.',
    en: 'No service with that account exists in the desktop app.',
  },
  'res.serviceDisabled': {
    id: 'Layanan dengan account tersebut sedang dinonaktifkan pengguna.',
    en: 'The service with that account is turned off by the user.',
  },
  'res.unsupported': {
    id: 'Layanan ini tidak mendukung perintah {type}.',
    en: "This service doesn't support the {type} command.",
  },
  'res.unsupportedType': {
    id: 'Tipe perintah {type} tidak dikenal aplikasi desktop ini.',
    en: "Command type {type} isn't known to this desktop app.",
  },
  'res.approvalPending': {
    id: 'Pesan yang sama masih menunggu persetujuan pengguna. Jangan kirim lagi.',
    en: 'The same message still waits for the user’s approval. Do not send it again.',
  },
  'res.takenBack': {
    id: 'Asisten menarik pesan ini sebelum diketik; pesan tidak dikirim.',
    en: 'The assistant took this message back before it was typed; it was not sent.',
  },
  'res.expired': {
    id: 'Perintah sudah kedaluwarsa menurut jam hub.',
    en: 'The command has expired according to the hub clock.',
  },
  'res.interrupted': {
    id: 'Aplikasi tertutup di tengah eksekusi; perintah tidak diulang demi keamanan.',
    en: 'The app closed during execution; the command is not retried for safety.',
  },
  'res.closedBefore': {
    id: 'Aplikasi ditutup sebelum pesan ini diketik; pesan tidak dikirim.',
    en: 'The app closed before this message was typed; it was not sent.',
  },
  'res.timeout': {
    id: 'Halaman layanan tidak merespons dalam batas waktu.',
    en: "The service page didn't respond in time.",
  },
  'res.invalidPayload': {
    id: 'Payload tidak sesuai bentuk perintah {type}: {detail}',
    en: "The payload doesn't match the {type} command: {detail}",
  },
  'res.storage': {
    id: 'Aplikasi desktop tidak bisa menulis jurnal perintah; perintah tidak dijalankan.',
    en: "The desktop app couldn't write its command journal; the command was not run.",
  },
  'res.failed': { id: 'Eksekusi gagal: {detail}', en: 'Execution failed: {detail}' },
  'res.tooLarge': {
    id: 'Hasil terlalu besar untuk dikirim ({bytes} byte, batas {limit} byte).',
    en: 'The result is too large to send ({bytes} bytes, limit {limit} bytes).',
  },
  'res.invalidResult': {
    id: 'Hasil dari eksekutor tidak valid: {detail}',
    en: 'The executor returned an invalid result: {detail}',
  },
  'res.deliveredElsewhere': {
    id: 'Perintah ini sudah diterima salinan aplikasi lain, atau catatannya di perangkat ini hilang; tidak dijalankan ulang demi keamanan.',
    en: 'This command was already received by another copy of the app, or its record on this device was lost; it is not run again for safety.',
  },
  'res.journalUnreadable': {
    id: 'Catatan perintah tidak bisa dibaca; perintah tidak dijalankan demi keamanan.',
    en: "The command log can't be read; the command was not run for safety.",
  },
  'res.webControlDisabled': {
    id: 'Kontrol dari web dimatikan di aplikasi desktop (atau aplikasi belum masuk akun).',
    en: 'Web control is turned off in the desktop app (or the app is not signed in).',
  },
  'res.webPermissionDenied': {
    id: 'Pengguna tidak mengizinkan dasbor web {action} di layanan ini.',
    en: "The user hasn't allowed the web dashboard to {action} in this service.",
  },
  'res.lockNotConfigured': {
    id: 'Kunci aplikasi belum diatur di aplikasi desktop.',
    en: "The app lock isn't set up in the desktop app.",
  },
  'res.webOnly': {
    id: 'Perintah {type} hanya bisa dikirim dari dasbor web.',
    en: 'The {type} command can only be sent from the web dashboard.',
  },
  'res.unknownOrigin': {
    id: 'Asal perintah tidak dikenal; perintah tidak dijalankan.',
    en: 'Unknown command origin; the command was not run.',
  },
  'res.reloadFailed': {
    id: 'Layanan tidak bisa dimuat ulang: {detail}',
    en: "The service couldn't be reloaded: {detail}",
  },
  'res.serviceLocked': {
    id: 'Layanan ini sedang dikunci di aplikasi desktop dan pengguna tidak mengizinkan AI saat terkunci; buka kuncinya dulu.',
    en: "This service is locked in the desktop app and the user doesn't allow the AI while it's locked; unlock it first.",
  },
  'res.updateRequired': {
    id: 'Versi aplikasi desktop ini sudah tidak didukung; perbarui aplikasinya dulu sebelum menerima perintah dari jauh.',
    en: 'This version of the desktop app is no longer supported; please update it before it accepts remote commands.',
  },
  'res.updateFailed': { id: 'Pemeriksaan pembaruan gagal: {detail}', en: 'The update check failed: {detail}' },
  'res.automationDisabled': {
    id: 'Otomasi layanan ini sedang dimatikan sementara oleh Halvana; perintah tidak dijalankan.',
    en: "Automation for this service is temporarily turned off by Halvana; the command wasn't run.",
  },
  'res.guardFailed': {
    id: 'Pagar kirim tidak bisa diperiksa; pesan tidak dikirim demi keamanan.',
    en: "The send guard couldn't be checked; the message wasn't sent, for safety.",
  },
  'res.revoked': {
    id: 'Hak pengirim perintah ini dicabut sebelum perintah selesai dijalankan.',
    en: 'Whoever gave this command lost the right to it before it was carried out.',
  },
  'res.teamDisabled': {
    id: 'Akses tim dimatikan di PC ini oleh pemilik (atau belum tersedia); perintah anggota tim tidak dijalankan.',
    en: "Team access is turned off on this PC by the owner (or isn't available yet); the team member's command was not run.",
  },
  'res.invalidActor': {
    id: 'Identitas anggota tim pada perintah ini tidak sah; perintah tidak dijalankan.',
    en: 'The team member identity on this command is invalid; the command was not run.',
  },
  'res.actorNotWeb': {
    id: 'Perintah anggota tim hanya boleh berasal dari dasbor web; perintah tidak dijalankan.',
    en: 'Team member commands may only come from the web dashboard; the command was not run.',
  },
} satisfies TextTable;

/**
 * Taken from the table itself, so a new entry is at once a valid key, and a removed or misspelt
 * one stops its users from compiling. This depends on `satisfies` above: it checks the table's
 * shape but keeps the literal key names, whereas an annotation with TextTable would leave only the
 * keys which that type declares. The union knows names, not slots. Whoever uses 'res.tooLarge'
 * must remember both {bytes} and {limit}, as `fit` does in results.ts, and 'res.invalidPayload'
 * takes both {type} and {detail}, as in `preCheck`.
 */
export type ResultTextKey = keyof typeof RESULT_TEXTS;
/**
 * Takes the language first and the key second. The origin checks call it directly for the one text
 * that is built from two: with English and 'res.permSend' it gives "send messages", which then
 * goes as `action` into 'res.permissionDenied' and makes "The user hasn't allowed the AI to send
 * messages in this service." Both lookups have to use the same language, or a verb of one would
 * land in a sentence of the other. The checks call `lang()` at the moment of refusal and not once
 * at creation, so a changed language shows in the next refusal.
 */
export const resultText = createLookup(RESULT_TEXTS);
