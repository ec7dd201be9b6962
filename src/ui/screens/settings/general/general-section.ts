// Language, start, downloads, and what concerns the whole system.
import { SlidersHorizontal } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { GeneralSettingsPage } from './general-settings-page';

export const generalSection: SectionScreen = {
  Icon: SlidersHorizontal,
  Page: GeneralSettingsPage,
  tabs: { general: 'settings.general.tabs.general', system: 'settings.general.tabs.system' },
  search: [
    {
      id: 'general',
      title: 'settings.tabs.general',
      description: 'settings.pages.general',
      keywords: ['umum', 'general'],
    },
    {
      id: 'general.language',
      title: 'settings.general.language',
      description: 'settings.general.languageBody',
      keywords: ['bahasa', 'language', 'indonesia', 'inggris', 'english', 'locale'],
    },
    {
      id: 'general.launchAtStartup',
      title: 'settings.general.launchAtStartup',
      description: 'settings.general.launchAtStartupBody',
      keywords: ['autostart', 'startup', 'boot', 'jalan otomatis', 'mulai otomatis', 'start automatically'],
    },
    {
      id: 'general.startMinimized',
      title: 'settings.general.startHiddenAtLogin',
      description: 'settings.general.startHiddenAtLoginBody',
      info: ['settings.general.startHiddenAtLoginInfo'],
      keywords: ['minimize', 'minimized', 'tray', 'tersembunyi', 'hidden', 'latar belakang', 'background'],
    },
    {
      id: 'general.closeToTray',
      title: 'settings.general.closeToTray',
      description: 'settings.general.closeToTrayBody',
      keywords: ['tray', 'tutup', 'close', 'keluar', 'quit', 'latar belakang', 'background'],
    },
    {
      id: 'general.restoreLast',
      title: 'settings.general.restoreLast',
      description: 'settings.general.restoreLastBody',
      keywords: ['beranda', 'home', 'layanan terakhir', 'last service', 'restore'],
    },
    {
      id: 'general.downloads',
      title: 'settings.general.askWhereToSave',
      description: 'settings.general.askWhereToSaveBody',
      info: ['settings.general.askWhereToSaveInfo'],
      keywords: ['unduh', 'unduhan', 'download', 'downloads', 'folder', 'simpan', 'save'],
    },
    {
      id: 'general.globalShortcut',
      title: 'settings.general.globalShortcutToggle',
      description: 'settings.general.globalShortcutBody',
      info: ['settings.general.globalShortcutInfo'],
      keywords: ['pintasan', 'pintasan global', 'shortcut', 'global shortcut', 'hotkey', 'keyboard', 'tombol'],
    },
    {
      id: 'general.spellcheck',
      title: 'settings.general.spellcheck',
      description: 'settings.general.spellcheckBody',
      keywords: ['ejaan', 'spelling', 'spellcheck', 'typo', 'salah ketik', 'kamus', 'dictionary'],
    },
    {
      id: 'general.hardwareAcceleration',
      title: 'settings.general.hardwareAcceleration',
      description: 'settings.general.hardwareAccelerationBody',
      info: ['settings.general.hardwareAccelerationInfo'],
      keywords: ['gpu', 'akselerasi', 'hardware acceleration', 'berkedip', 'flicker', 'flickering', 'lambat', 'slow'],
    },
  ],
};
