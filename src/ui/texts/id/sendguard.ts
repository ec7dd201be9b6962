// The send guard, which may refuse a message that the assistant or the web dashboard wants to send.
export const sendguard = {
  /** By the code of the refusal. */
  activity: {
    automation_disabled: 'Otomasi dimatikan sementara oleh Halvana',
    consent_required: 'Risiko WhatsApp belum disetujui di PC ini',
    send_paused: 'Kirim otomatis sedang dijeda',
    approval_declined: 'Ditolak di PC ini',
    approval_timeout: 'Tidak disetujui tepat waktu',
    new_contact_blocked: 'Kontak baru tidak diizinkan',
    reply_window_closed: 'Chat ini tidak menghubungi Anda dalam jendela balas',
    unanswered_limit: 'Terlalu banyak pesan tanpa balasan',
    duplicate_text_limit: 'Teks yang sama sudah dikirim ke banyak chat',
  },
};
