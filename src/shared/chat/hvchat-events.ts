// What a running chat tells the window's page as it happens.
import type { HvChatConversationView, HvChatMessageView } from './chat-records';
import type { EngineEventParams } from './engine-protocol';

/** A send that the engine has not confirmed yet. */
export type HvChatPendingItem = {
  readonly conversation_id: string;
  readonly client_msg_id: string;
  readonly text: string;
  readonly reply_to: string | null;
  readonly mentions: readonly string[];
  readonly sent_at_ms: number;
  readonly state: 'sending' | 'uncertain' | 'held' | 'failed';
  /** The error that ended it. */
  readonly failure: string | null;
  /** Some attempt ended without an answer, so the message may have gone out. */
  readonly maybe_stored: boolean;
};

export type HvChatEvent =
  | { readonly type: 'message'; readonly message: HvChatMessageView }
  | { readonly type: 'conversation'; readonly conversation: HvChatConversationView }
  | ({ readonly type: 'conversationRemoved' } & Readonly<EngineEventParams<'event.conversationRemoved'>>)
  | ({ readonly type: 'typing' } & Readonly<EngineEventParams<'event.typing'>>)
  | ({ readonly type: 'integrity' } & Readonly<EngineEventParams<'event.integrity'>>)
  | ({ readonly type: 'identityChanged' } & Readonly<EngineEventParams<'event.identityChanged'>>)
  /** `added`: the user must hear of this device. */
  | ({ readonly type: 'devices' } & Readonly<EngineEventParams<'event.devices'>>)
  /** All sends of the conversation that wait, oldest first. */
  | { readonly type: 'pending'; readonly conversation_id: string; readonly pending: readonly HvChatPendingItem[] };
