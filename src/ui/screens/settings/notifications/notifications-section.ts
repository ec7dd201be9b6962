// What may notify the user, how, and when.
import { Bell } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { NotificationsSettingsPage } from './notifications-settings-page';

/**
 * Describes the section to the settings sheet and its search. The keys of tabs match the panel
 * names on the page, general and services. Apart from the first entry, which stands for the whole
 * page, each search id equals the anchor of a setting there, so the two must be renamed together:
 * notifications.sound, for example, is the anchor of the sound switch. Titles, descriptions and
 * info are translation keys that the page uses too, while keywords are literal words in Indonesian
 * and English, which lets a search find a setting by either language. A new setting needs its
 * anchor and its entry here.
 */
export const notificationsSection: SectionScreen = {
  Icon: Bell,
  Page: NotificationsSettingsPage,
  tabs: { general: 'settings.notifications.tabs.general', services: 'settings.notifications.tabs.services' },
  search: [
    {
      id: 'notifications',
      title: 'settings.tabs.notifications',
      description: 'settings.pages.notifications',
      keywords: ['notifikasi', 'notification', 'notif'],
    },
    {
      id: 'notifications.enabled',
      title: 'settings.notifications.enabled',
      description: 'settings.notifications.enabledBody',
      keywords: ['notifikasi', 'notifications', 'pemberitahuan', 'alert'],
    },
    {
      id: 'notifications.sound',
      title: 'settings.notifications.sound',
      description: 'settings.notifications.soundBody',
      keywords: ['suara', 'sound', 'bunyi', 'nada', 'senyap', 'silent'],
    },
    {
      id: 'notifications.preview',
      title: 'settings.notifications.preview',
      description: 'settings.notifications.previewBody',
      info: ['settings.notifications.previewInfo'],
      keywords: ['pratinjau', 'preview', 'isi pesan', 'message content', 'privasi', 'privacy'],
    },
    {
      id: 'notifications.dnd',
      title: 'settings.notifications.dndManual',
      description: 'settings.notifications.dndManualBody',
      keywords: ['dnd', 'jangan ganggu', 'do not disturb', 'senyap', 'fokus', 'focus', 'quiet'],
    },
    {
      id: 'notifications.dndSchedule',
      title: 'settings.notifications.dndSchedule',
      description: 'settings.notifications.dndScheduleBody',
      info: ['settings.notifications.dndScheduleInfo'],
      keywords: ['jadwal', 'schedule', 'dnd', 'jam tenang', 'quiet hours', 'malam', 'night'],
    },
    {
      id: 'notifications.perService',
      title: 'settings.notifications.perService',
      description: 'settings.notifications.perServiceBody',
      keywords: ['bisukan', 'mute', 'tunda', 'snooze', 'per layanan', 'per service'],
    },
  ],
};
