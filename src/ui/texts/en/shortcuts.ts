import type { shortcuts as twin } from '../id/shortcuts';

export const shortcuts: typeof twin = {
  groups: {
    general: 'General',
    navigation: 'Navigation',
    service: 'Open service',
    tools: 'Tools',
  },
  items: {
    palette: 'Command palette',
    paletteUi: 'Command palette (short)',
    help: 'Keyboard shortcuts',
    settings: 'Settings',
    lock: 'Lock the app',
    sidebar: 'Resize the sidebar',
    global: 'Show or hide Halvana from other apps',
    nextService: 'Next service',
    prevService: 'Previous service',
    switchService: 'Open service 1 to 9',
    switchWorkspace: 'Open workspace 1 to 9',
    allWorkspaces: 'Show all services',
    find: 'Find in page',
    findNext: 'Next search result',
    findPrev: 'Previous search result',
    reload: 'Reload the service',
    zoomIn: 'Zoom in',
    zoomOut: 'Zoom out',
    zoomReset: 'Reset zoom',
    tasks: 'Task manager',
    downloads: 'Downloads',
    close: 'Close a dialog, the palette, or search',
  },
};
