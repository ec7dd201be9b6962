// How the application itself looks. The pages of services have their own settings for that.
import { Palette } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { AppearanceSettingsPage } from './appearance-settings-page';

export const appearanceSection: SectionScreen = {
  Icon: Palette,
  Page: AppearanceSettingsPage,
  tabs: { theme: 'appearance.tabs.theme', layout: 'appearance.tabs.layout' },
  search: [
    {
      id: 'appearance',
      title: 'settings.tabs.appearance',
      description: 'settings.pages.appearance',
      keywords: ['tampilan', 'appearance', 'look'],
    },
    {
      id: 'appearance.theme',
      title: 'appearance.colorMode',
      description: 'appearance.themeBody',
      keywords: ['tema', 'theme', 'gelap', 'terang', 'dark', 'light', 'dark mode', 'mode gelap', 'malam', 'night'],
    },
    {
      id: 'appearance.accent',
      title: 'appearance.accent',
      description: 'appearance.accentBody',
      keywords: ['warna', 'color', 'colour', 'aksen', 'accent', 'ungu', 'purple', 'biru', 'blue', 'hijau', 'green'],
    },
    {
      id: 'appearance.density',
      title: 'appearance.density',
      description: 'appearance.densityBody',
      keywords: ['kepadatan', 'density', 'ringkas', 'compact', 'layar kecil', 'small screen'],
    },
    {
      id: 'appearance.compactSidebar',
      title: 'settings.general.compactSidebar',
      description: 'settings.general.compactSidebarBody',
      keywords: ['sidebar', 'bilah samping', 'ikon kecil', 'small icons'],
    },
    {
      id: 'appearance.sidebarLabels',
      title: 'appearance.sidebarLabels',
      description: 'appearance.sidebarLabelsBody',
      keywords: ['sidebar', 'label', 'nama', 'names'],
    },
    {
      id: 'appearance.reduceMotion',
      title: 'appearance.reduceMotion',
      description: 'appearance.reduceMotionBody',
      info: ['appearance.reduceMotionInfo'],
      keywords: ['animasi', 'animation', 'gerak', 'motion', 'aksesibilitas', 'accessibility', 'pusing', 'dizzy'],
    },
  ],
};
