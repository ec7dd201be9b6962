// What the main window's first script gives the page as `hv`: the page's only way to the core.
import type { EventChannel, InvokeChannel, SendChannel } from './ui-messages';

export type UiBridge = {
  /** Fails with the core's text, and also for a name that the core does not serve. */
  invoke<Answer = unknown>(channel: InvokeChannel, ...args: unknown[]): Promise<Answer>;
  /** Nothing comes back; throws for a name that the core does not serve. */
  send(channel: SendChannel, ...args: unknown[]): void;
  /** Answers the function that ends the subscription; throws for a name that the core does not push. */
  on<Payload>(channel: EventChannel, listener: (payload: Payload) => void): () => void;
};
