// Gives the chat's drafts a place in the application.
import type { ChatDrafts } from '../../chat/drafts/contract';
import { createChatDraftsSubstitute } from '../../chat/drafts/substitute';
import { chatDraftsUiPart } from '../../chat/drafts/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireChatDrafts({ features }: FeatureDeps): Feature<ChatDrafts, 'chatDrafts'> {
  const chatDrafts = createChatDraftsSubstitute();
  return {
    service: chatDrafts,
    ui: chatDraftsUiPart(chatDrafts, () => features.lock.isLocked() || features.privacyScreen.isActive()),
  };
}
