// Technical reports, and the problem reports that users hand over themselves.
export const diagnostics = {
  telemetry: {
    notice: 'Halvana mengirim laporan teknis tanpa isi',
    noticeBody: 'Hanya crash, macet, dan versi, tanpa pesan atau isi layar. Bisa dimatikan di Pengaturan › Privasi.',
    noticeAction: 'Pengaturan privasi',
    noticeDismiss: 'Mengerti',
    title: 'Laporan teknis',
    label: 'Kirim laporan teknis tanpa isi',
    body: 'Hanya crash, macet, dan versi. Tanpa pesan, nomor, atau isi layar.',
    info: 'Membantu kami menemukan crash dan aplikasi yang macet. Hanya data teknis seperti versi, sistem operasi, dan jenis galat; tidak pernah berisi pesan, nomor, nama chat, alamat web, atau isi layar.',
    queued: { one: '{count} laporan menunggu dikirim', other: '{count} laporan menunggu dikirim' },
    lastUpload: 'Terakhir dikirim {time}',
    never: 'Belum ada yang dikirim',
    off: 'Mati: tidak ada laporan yang dikumpulkan atau dikirim.',
    unavailable: 'Laporan teknis tidak tersedia di versi aplikasi ini.',
    saved: 'Pengaturan laporan teknis disimpan',
    failed: 'Pengaturan laporan teknis gagal disimpan',
  },
  report: {
    title: 'Bantuan & laporan masalah',
    description: 'Kumpulkan log untuk tim dukungan. Tidak ada yang dikirim otomatis; Anda yang mengirimnya.',
    openLogs: 'Buka folder log',
    export: 'Ekspor laporan masalah',
    exportTitle: 'Ekspor laporan masalah',
    exportBody:
      'Laporan berisi log aplikasi (data pribadi sudah disamarkan), versi, sistem operasi, versi otomasi, dan pengaturan non-rahasia. Foldernya disimpan di Dokumen lalu dibuka.',
    minidumps: 'Sertakan berkas crash (bisa memuat isi layar atau chat yang sedang terbuka)',
    minidumpsWarning: 'Berkas crash bisa memuat potongan isi layar. Kirim hanya ke tim dukungan resmi Halvana.',
    chatMinidumps: 'Saya mengerti berkas crash bisa memuat isi pesan HV Chat',
    chatMinidumpsWarning:
      'HV Chat pernah dipakai di PC ini. Berkas crash dari bagian aplikasi mana pun bisa memuat potongan pesan yang terkunci di perangkat Anda. Tanpa centang ini, berkas crash tidak disertakan.',
    exportAction: 'Ekspor',
    exported: 'Laporan masalah disimpan',
    exportedBody: 'Folder {dir} sudah dibuka.',
    exportFailed: 'Laporan masalah gagal diekspor',
    logsFailed: 'Folder log gagal dibuka',
  },
};
