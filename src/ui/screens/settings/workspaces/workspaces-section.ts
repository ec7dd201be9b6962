// The user's groups of services.
import { Layers } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { WorkspacesSettingsPage } from './workspaces-settings-page';

/**
 * Titles, descriptions and infos are dictionary keys, while keywords are literal words in
 * Indonesian and English. The ids 'workspaces.list' and 'workspaces.assign' are the same as the
 * SettingAnchor ids on the page, so rename both sides together. The assign anchor is rendered only
 * while there is at least one workspace and one service.
 */
export const workspacesSection: SectionScreen = {
  Icon: Layers,
  Page: WorkspacesSettingsPage,
  search: [
    {
      id: 'workspaces',
      title: 'settings.tabs.workspaces',
      description: 'settings.pages.workspaces',
      keywords: ['workspace', 'grup', 'group', 'kelompok', 'folder'],
      primary: ['workspace', 'workspaces'],
    },
    {
      id: 'workspaces.list',
      title: 'settings.workspaces.listTitle',
      description: 'settings.workspaces.listBody',
      info: ['settings.workspaces.listInfo'],
      keywords: ['urutan', 'order', 'hapus workspace', 'delete workspace', 'ubah', 'edit', 'bisukan', 'mute'],
    },
    {
      id: 'workspaces.assign',
      title: 'settings.workspaces.assignTitle',
      description: 'settings.workspaces.assignBody',
      keywords: ['pindahkan', 'move', 'kelompokkan', 'assign'],
    },
  ],
};
