// A hub command in one line, for the activity list.
import { createLookup, type TextTable } from '../../base/texts/text-lookup';

const ACTIVITY_TEXTS = {
  'act.send': { id: 'Kirim pesan {service} ke {target}', en: 'Send {service} message to {target}' },
  'act.sendNoTarget': { id: 'Kirim pesan {service}', en: 'Send {service} message' },
  'act.read': { id: 'Baca percakapan {service} dengan {target}', en: 'Read {service} conversation with {target}' },
  'act.readNoTarget': { id: 'Baca percakapan {service}', en: 'Read {service} conversation' },
  'act.unread': { id: 'Lihat pesan belum dibaca ({scope})', en: 'Check unread messages ({scope})' },
  'act.unreadChats': {
    id: 'Lihat pesan belum dibaca beserta daftar chat ({scope})',
    en: 'Check unread messages with chat list ({scope})',
  },
  'act.chatsWithheld': {
    id: ' — daftar chat tidak dibagikan: izin baca AI tidak diberikan',
    en: ' — chat list not shared: AI read permission not granted',
  },
  'act.serviceList': { id: 'Lihat daftar layanan', en: 'List services' },
  'act.serviceListScoped': { id: 'Lihat daftar layanan ({scope})', en: 'List services ({scope})' },
  'act.allServices': { id: 'semua layanan', en: 'all services' },
  'act.unknown': { id: 'Perintah {type}', en: 'Command {type}' },
  'act.serviceReload': { id: 'Muat ulang layanan {service}', en: 'Reload {service}' },
  'act.appLock': { id: 'Kunci aplikasi', en: 'Lock the app' },
  'act.aiPause': { id: 'Jeda kendali AI', en: 'Pause AI control' },
  'act.aiResume': { id: 'Nyalakan lagi kendali AI', en: 'Turn AI control back on' },
  'act.appStatus': { id: 'Lihat status aplikasi', en: 'View app status' },
  'act.appUpdate': { id: 'Perbarui aplikasi', en: 'Update the app' },
  'act.appUpdateWhenIdle': { id: 'Perbarui aplikasi saat PC tidak dipakai', en: 'Update the app when the PC is idle' },
} satisfies TextTable;

export type ActivityTextKey = keyof typeof ACTIVITY_TEXTS;
export const activityText = createLookup(ACTIVITY_TEXTS);
