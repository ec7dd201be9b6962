// Carries out what the keyboard asks of the application, wherever the focus is.
import type { Page } from '../../../host/api';
import type { ShortcutCommand } from '../../../shared/ui-messages';
import type { ViewManager } from '../../views/manager/view-manager';
import type { NeededFeatures } from '../feature';
import type { Push } from '../pushes/event-pusher';

/** They open something in the page, which then needs the keyboard. */
const OPENS_PANEL: ReadonlySet<ShortcutCommand['kind']> = new Set([
  'find',
  'downloads',
  'task-manager',
  'shortcuts-help',
  'palette',
  'settings',
]);

export type KeyboardCommandsDeps = {
  features: () => Pick<NeededFeatures, 'lock' | 'privacyScreen'>;
  views: Pick<ViewManager, 'active' | 'zoom'>;
  uiPage: () => Page | null;
  push: Push;
};

export const createKeyboardCommands =
  ({ features, views, uiPage, push }: KeyboardCommandsDeps) =>
  /** `serviceId`: whose page had the focus. */
  (command: ShortcutCommand, serviceId: string | null): void => {
    const { lock, privacyScreen } = features();
    if (command.kind === 'privacy-screen') {
      privacyScreen.toggle();
      return;
    }
    if (privacyScreen.isActive() || lock.isLocked()) return;
    if (command.kind === 'zoom') {
      const target = serviceId ?? views.active();
      if (target !== null) views.zoom(target, command.action);
      return;
    }
    if (serviceId !== null && OPENS_PANEL.has(command.kind)) uiPage()?.focus();
    push('shortcut', command);
    if (command.kind === 'lock') lock.lockNow('shortcut'); // the page has closed its panels by then
  };
