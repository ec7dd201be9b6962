// Gives the chat's drafts a place in the application.
import type { ChatDrafts } from '../../chat/drafts/contract';
import { createDraftKeep } from '../../chat/drafts/draft-keep';
import { chatDraftsUiPart } from '../../chat/drafts/ui-part';
import { createGate } from '../../chat/sessions/slot/chat-screen';
import type { Feature, FeatureDeps } from './feature';

export function wireChatDrafts({ host, features, push, timers, log }: FeatureDeps): Feature<ChatDrafts, 'chatDrafts'> {
  // Lock and privacy screen are read now and so are made before the drafts.
  const { lock, privacyScreen } = features;
  const chatLog = log.child('hvchat');
  const keep = createDraftKeep({
    // The chat is read only when folders are wanted. Chat and drafts use each other: the chat's
    // `stop` calls `saveLast` here, so neither may read the other while being made.
    folders: () => features.chat.folders(),
    secrets: host.secrets,
    askPage: () => push('hvchat:handDraftsOver', null),
    timers,
    log: chatLog,
  });
  return { service: keep, ui: chatDraftsUiPart(keep, createGate({ lock, privacyScreen }), chatLog) };
}
