// What the main window's page asks and hears of the chat's drafts.
import type { Logger } from '../../base/logging/log';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { ChatDrafts } from './contract';

/** `isHidden`: nobody may read now what was typed. */
export const chatDraftsUiPart = (
  chatDrafts: Pick<ChatDrafts, 'keepDrafts' | 'keptDrafts' | 'handedDraftsOver'>,
  isHidden: () => boolean,
  log: Pick<Logger, 'debug'>,
): UiPartsOf<'chatDrafts'> => ({
  chatDrafts: {
    requests: {
      'hvchat:keepDrafts'(slot, drafts) {
        if (chatDrafts.keepDrafts(slot, drafts)) return;
        log.debug('draf HV Chat tidak dicadangkan: slot tidak dikenal atau memegang akun lain');
      },
      'hvchat:handedDraftsOver': chatDrafts.handedDraftsOver,
      'hvchat:keptDrafts': () => (isHidden() ? {} : chatDrafts.keptDrafts()),
    },
  },
});
