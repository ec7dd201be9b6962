// Gives the chat's drafts a place in the application.
import { attempt } from '../../../shared/base/attempt';
import type { ChatDrafts } from '../../chat/drafts/contract';
import { createDraftKeep } from '../../chat/drafts/draft-keep';
import { chatDraftsUiPart } from '../../chat/drafts/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireChatDrafts({ host, features, log }: FeatureDeps): Feature<ChatDrafts, 'chatDrafts'> {
  const { lock, privacyScreen } = features;
  const chatLog = log.child('hvchat');
  const keep = createDraftKeep({ folders: () => features.chat.folders(), secrets: host.secrets, log: chatLog });
  const isHidden = () =>
    attempt(
      () => lock.isLocked() || privacyScreen.isActive(),
      () => true,
    );
  return { service: keep, ui: chatDraftsUiPart(keep, isHidden, chatLog) };
}
