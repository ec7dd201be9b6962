// What the send guard says: to the sender of a refused message, and to the user.
import type { Lang } from '../../../shared/base/language';
import { createLookup } from '../../base/texts/text-lookup';

const TEXTS = {
  'rej.automation_disabled': {
    id: 'Otomasi {service} dimatikan sementara oleh Halvana ({reason}). Pesan tidak dikirim.',
    en: '{service} automation is temporarily turned off by Halvana ({reason}). The message was not sent.',
  },
  'rej.consent_required': {
    id: 'Kirim otomatis WhatsApp butuh persetujuan risiko di aplikasi desktop (Pengaturan › Kirim otomatis). Pesan tidak dikirim.',
    en: 'Automatic WhatsApp sending needs the risk consent in the desktop app (Settings › Automated sending). The message was not sent.',
  },
  'rej.send_paused': {
    id: 'Kirim otomatis WhatsApp di layanan ini sedang dijeda sampai {until}. Pesan tidak dikirim.',
    en: 'Automatic WhatsApp sending for this service is paused until {until}. The message was not sent.',
  },
  'rej.send_paused_restricted': {
    id: 'WhatsApp menunjukkan tanda pembatasan akun; kirim otomatis dijeda sampai {until}. Pesan tidak dikirim.',
    en: 'WhatsApp showed signs of an account restriction; automatic sending is paused until {until}. The message was not sent.',
  },
  'rej.rate_limited': {
    id: 'Batas kirim tercapai: {limit} pesan per {window} ({scope}). Coba lagi setelah {until}.',
    en: 'Send limit reached: {limit} messages per {window} ({scope}). Try again after {until}.',
  },
  'rej.ledger_locked': {
    id: 'Catatan pagar kirim sedang dipulihkan; kirim otomatis WhatsApp ditahan sampai {until}. Pesan tidak dikirim.',
    en: 'The send guard records are being restored; automatic WhatsApp sending is held until {until}. The message was not sent.',
  },
  'rej.ledger_write': {
    id: 'Catatan pagar kirim tidak bisa disimpan di PC ini; pesan tidak dikirim.',
    en: 'The send guard records could not be saved on this PC; the message was not sent.',
  },
  'rej.approval_declined': {
    id: 'Pengguna menolak pesan ini di aplikasi desktop (mode "setujui dulu").',
    en: 'The user declined this message in the desktop app ("approve first" mode).',
  },
  'rej.approval_timeout': {
    id: 'Tidak ada persetujuan di aplikasi desktop sampai batas waktu (mode "setujui dulu").',
    en: 'No approval in the desktop app before the deadline ("approve first" mode).',
  },
  'rej.new_contact_blocked': {
    id: 'Tujuan belum pernah chat dengan nomor ini; kirim ke kontak baru tidak diizinkan.',
    en: 'The recipient has never chatted with this number; sending to new contacts is not allowed.',
  },
  'rej.new_contact_quota': {
    id: 'Kuota kontak baru hari ini habis ({limit} per 24 jam).',
    en: "Today's new-contact quota is used up ({limit} per 24 hours).",
  },
  'rej.reply_window_closed': {
    id: 'Asisten AI hanya boleh membalas chat yang menghubungi Anda dalam {hours} jam terakhir; pesan masuk terbaru tidak terbukti.',
    en: 'The AI assistant may only reply to chats that contacted you in the last {hours} hours; no recent incoming message was proven.',
  },
  'rej.unanswered_limit': {
    id: 'Sudah {limit} pesan otomatis beruntun ke chat ini tanpa balasan; tunggu balasan dulu.',
    en: 'Already {limit} automatic messages in a row to this chat without a reply; wait for a reply first.',
  },
  'rej.duplicate_text_limit': {
    id: 'Teks yang sama sudah dikirim ke {limit} chat lain dalam 24 jam; pesan tidak dikirim.',
    en: 'The same text was already sent to {limit} other chats within 24 hours; the message was not sent.',
  },
  'rej.ticket_done': {
    id: 'Tiket pagar kirim sudah selesai; pesan tidak dikirim.',
    en: 'The send guard ticket is already finished; the message was not sent.',
  },

  'window.minute': { id: 'menit', en: 'minute' },
  'window.hour': { id: 'jam', en: 'hour' },
  'window.day': { id: '24 jam', en: '24 hours' },

  'scope.ai': { id: 'Asisten AI', en: 'AI assistant' },
  'scope.total': { id: 'AI + dasbor', en: 'AI + dashboard' },
  'scope.web': { id: 'dasbor web', en: 'web dashboard' },

  'reason.selector_broken': { id: 'perubahan tampilan layanan', en: 'a change in the service layout' },
  'reason.whatsapp_change': { id: 'perubahan dari WhatsApp', en: 'a change by WhatsApp' },
  'reason.restriction_wave': { id: 'gelombang pembatasan akun', en: 'a wave of account restrictions' },
  'reason.investigating': { id: 'sedang diperiksa', en: 'under investigation' },
  'reason.other': { id: 'pemeliharaan', en: 'maintenance' },

  'notify.restrictedTitle': { id: 'Kirim otomatis WhatsApp dijeda', en: 'Automatic WhatsApp sending paused' },
  'notify.restrictedBody': {
    id: '{name}: WhatsApp menunjukkan tanda pembatasan akun. Kirim dari Asisten AI dan dasbor dijeda sampai {until}. Membaca tetap jalan.',
    en: '{name}: WhatsApp showed signs of an account restriction. Sending from the AI assistant and dashboard is paused until {until}. Reading still works.',
  },
  'notify.approvalTitle': { id: 'Asisten AI minta persetujuan', en: 'AI assistant needs approval' },
  'notify.approvalBody': {
    id: 'Asisten AI ingin mengirim ke {to}: «{text}»',
    en: 'The AI assistant wants to send to {to}: “{text}”',
  },
  'notify.approvalBodyPrivate': {
    id: 'Asisten AI ingin mengirim pesan di {name}. Buka Halvana untuk meninjau.',
    en: 'The AI assistant wants to send a message in {name}. Open Halvana to review.',
  },

  'err.notFound': { id: 'Layanan tidak ditemukan.', en: 'Service not found.' },
  'err.onlyWhatsApp': {
    id: 'Jeda kirim hanya untuk layanan WhatsApp.',
    en: 'Send pause is only for WhatsApp services.',
  },
  'err.storage': {
    id: 'Pengaturan pagar kirim tidak bisa disimpan di PC ini.',
    en: 'The send guard settings could not be saved on this PC.',
  },
  'err.locked': { id: 'Buka kunci layanan ini dulu.', en: 'Unlock this service first.' },
};

export type SendGuardTextKey = keyof typeof TEXTS;
export const sgText = createLookup(TEXTS);

/** The seconds are not written, so the next full minute counts: until then an earlier try would be refused. */
export const formatUntil = (lang: Lang, at: number) =>
  new Date(Math.ceil(at / 60_000) * 60_000).toLocaleString(lang === 'id' ? 'id-ID' : 'en-US', {
    dateStyle: 'medium',
    timeStyle: 'short',
  });
