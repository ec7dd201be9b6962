// The answers that the chat gives by itself, without asking its engine or a server.
import type { HvChatFailure } from '../../../shared/chat/chat-result';

const refusal = (error: string, detail?: string): HvChatFailure =>
  Object.freeze({ ok: false, error, ...(detail && { detail }) });

export const UNAVAILABLE = refusal('unavailable');
/** The chat id is being verified or mended; the user may try again shortly. */
export const NOT_READY = refusal('not_ready');
export const BUSY = refusal('busy');
export const INTERNAL = refusal('internal');
export const LINK_REGISTERING = refusal('busy', 'link_registering');
export const LINK_CONFIRM_WAIT = refusal('busy', 'link_confirm_wait');
export const forbidden = (detail: string) => refusal('forbidden', detail);
