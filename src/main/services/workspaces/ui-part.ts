// What the main window's page asks of the workspaces, and what it hears of them.

import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { WorkspaceService } from './workspace-service';

export const workspacesUiPart = (workspaces: WorkspaceService): UiPartsOf<'workspaces'> => ({
  workspaces: {
    requests: requestsFrom('workspaces', workspaces),
    events: { 'workspaces:changed': workspaces.onChange, 'workspaces:activeChanged': workspaces.onActiveChange },
  },
});
