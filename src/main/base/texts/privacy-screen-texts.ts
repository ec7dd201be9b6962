// What the desktop shows in place of the real thing while the privacy screen is on, and the way in and out.
import type { TextTable } from './text-lookup';

export const privacyScreenTexts = {
  'privacy.disabled': {
    id: 'Layar Privasi belum dinyalakan. Aktifkan di Pengaturan → Layar Privasi.',
    en: 'Privacy Screen is turned off. Turn it on in Settings → Privacy Screen.',
  },
  'privacy.shortcutConflict': {
    id: 'Pintasan Layar Privasi {accelerator} sudah dipakai aplikasi lain. Pilih kombinasi lain di Pengaturan.',
    en: 'The Privacy Screen shortcut {accelerator} is already used by another app. Pick another one in Settings.',
  },
  'privacy.shortcutInvalid': {
    id: 'Pintasan Layar Privasi {accelerator} tidak bisa dipakai. Pilih kombinasi lain di Pengaturan.',
    en: 'The Privacy Screen shortcut {accelerator} can’t be used. Pick another one in Settings.',
  },

  // None of these names the application.
  'privacy.neutralTitle': { id: 'Pasar Kripto', en: 'Crypto Markets' },
  'privacy.trayShow': { id: 'Tampilkan', en: 'Show' },
  'privacy.trayQuit': { id: 'Keluar', en: 'Quit' },
  'privacy.trayEnter': { id: 'Layar Privasi', en: 'Privacy Screen' },
  'privacy.trayExit': { id: 'Keluar dari Layar Privasi', en: 'Leave Privacy Screen' },

  'privacy.genericTitle': { id: 'Notifikasi baru', en: 'New notification' },
  'privacy.genericBody': { id: 'Ada pemberitahuan baru.', en: 'You have a new notification.' },
  'privacy.newMessages': { id: '{count} pesan baru', en: '{count} new messages' },
  'privacy.aiSummaryTitle': { id: 'Kendali AI', en: 'AI control' },
  'privacy.aiSummaryBody': {
    id: '{count} tindakan AI selama Layar Privasi aktif. Klik untuk melihat aktivitas.',
    en: '{count} AI actions while Privacy Screen was on. Click to view activity.',
  },
} satisfies TextTable;
