// Gives the chat's drafts a place in the application.
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import type { ChatDrafts } from '../../chat/drafts/contract';
import { createDraftKeep } from '../../chat/drafts/draft-keep';
import { chatDraftsUiPart } from '../../chat/drafts/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireChatDrafts({ features, log }: FeatureDeps): Feature<ChatDrafts, 'chatDrafts'> {
  const { lock, privacyScreen } = features;
  const keep = createDraftKeep((slot) => features.chat.state(slot)?.accountId ?? null);
  const isHidden = () =>
    attempt(
      () => lock.isLocked() || privacyScreen.isActive(),
      () => true,
    );
  const purgeWhenHidden = () => isHidden() && keep.purge();
  const subscriptions = createEndings();

  return {
    service: keep,
    ui: chatDraftsUiPart(keep, isHidden, log.child('hvchat')),
    start() {
      const { chat } = features;
      subscriptions.add(
        lock.onChange(purgeWhenHidden),
        privacyScreen.onChange(purgeWhenHidden),
        chat.onAccounts(({ accounts }) => keep.retain(new Set(accounts.map(({ slot }) => slot)))),
        chat.onChange(({ slot, state }) => keep.noteAccount(slot, state.accountId)),
      );
    },
    stop: subscriptions.endAll,
  };
}
