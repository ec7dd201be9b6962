// What the main window's first script gives the page as `hv`: the page's only way to the core.
import type { Answer, CallArguments, NoticeArguments, Payload } from './message-types';
import type { EventChannel, InvokeChannel, SendChannel } from './ui-messages';

export type UiBridge = {
  /** Fails with the core's text, and also for a name that the core does not serve. */
  invoke<Channel extends InvokeChannel>(channel: Channel, ...args: CallArguments<Channel>): Promise<Answer<Channel>>;
  /** Nothing comes back; throws for a name that the core does not serve. */
  send<Channel extends SendChannel>(channel: Channel, ...args: NoticeArguments<Channel>): void;
  /** Answers the function that ends the subscription; throws for a name that the core does not push. */
  on<Channel extends EventChannel>(channel: Channel, listener: (payload: Payload<Channel>) => void): () => void;
};
