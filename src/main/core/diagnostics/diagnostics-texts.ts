// What the diagnostics say to the user themselves; the settings page has its own texts.
import { createLookup } from '../../base/texts/text-lookup';

export const diagnosticsText = createLookup({
  restartTitle: { id: 'Halvana', en: 'Halvana' },
  restartMessage: {
    id: 'Aplikasi mengalami galat berulang. Mulai ulang sekarang?',
    en: 'The app keeps running into errors. Restart now?',
  },
  restartDetail: {
    id: 'Memulai ulang biasanya memulihkan aplikasi. Bila masalah berlanjut, buat laporan lewat Pengaturan › Tentang › Ekspor laporan masalah.',
    en: 'Restarting usually recovers the app. If the problem continues, create a report from Settings › About › Export problem report.',
  },
  restartNow: { id: 'Mulai ulang sekarang', en: 'Restart now' },
  restartLater: { id: 'Nanti', en: 'Later' },
  folderPrefix: { id: 'Halvana laporan', en: 'Halvana report' },
  exportFailed: {
    id: 'Laporan masalah tidak bisa dibuat di folder Dokumen. Periksa ruang disk dan izin folder, lalu coba lagi.',
    en: 'The problem report could not be created in your Documents folder. Check disk space and folder permissions, then try again.',
  },
  exportBusy: {
    id: 'Laporan masalah sedang dibuat. Tunggu sebentar.',
    en: 'A problem report is being created. Please wait a moment.',
  },
  logsFailed: { id: 'Folder log tidak bisa dibuka.', en: 'The log folder could not be opened.' },
});
