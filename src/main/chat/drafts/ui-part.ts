// What the main window's page asks and hears of the chat's drafts.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { ChatDrafts } from './contract';

/** `isHidden`: nobody may read now what was typed. */
export const chatDraftsUiPart = (chatDrafts: ChatDrafts, isHidden: () => boolean): UiPartsOf<'chatDrafts'> => ({
  chatDrafts: {
    requests: {
      'hvchat:keepDrafts'(slot, drafts) {
        if (!isHidden()) chatDrafts.keepDrafts(slot, drafts);
      },
      'hvchat:keptDrafts': () => (isHidden() ? {} : chatDrafts.keptDrafts()),
    },
  },
});
