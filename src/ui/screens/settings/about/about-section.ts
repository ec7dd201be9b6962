// Which version this is, whom to ask for help, and whose work it stands on.
import { Info } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { AboutSettingsPage } from './about-settings-page';

/**
 * Titles, descriptions and tab names are translation keys, whereas the keywords are plain words in
 * Indonesian and English, independent of the page's language. A tab in a search entry has to be
 * one of the keys under tabs; only the licences entry names one. The spread arrays there merely
 * group the words and end up as one flat list.
 */
export const aboutSection: SectionScreen = {
  Icon: Info,
  Page: AboutSettingsPage,
  tabs: { about: 'settings.about.tabs.about', licenses: 'settings.about.tabs.licenses' },
  search: [
    {
      id: 'about',
      title: 'settings.tabs.about',
      keywords: ['tentang', 'about', 'versi', 'version', 'lisensi', 'license', 'diagnostik', 'diagnostic'],
    },
    {
      id: 'about.report',
      title: 'diagnostics.report.title',
      description: 'diagnostics.report.description',
      info: ['diagnostics.report.exportBody'],
      keywords: ['log', 'logs', 'bantuan', 'help', 'dukungan', 'support', 'masalah', 'problem', 'bug', 'crash'],
    },
    {
      id: 'about.licenses',
      title: 'settings.about.acknowledgements',
      description: 'settings.about.acknowledgementsBody',
      keywords: [
        ...['lisensi', 'license', 'licenses', 'sumber terbuka', 'open source'],
        ...['atribusi', 'attribution'],
      ],
      tab: 'licenses',
    },
  ],
};
