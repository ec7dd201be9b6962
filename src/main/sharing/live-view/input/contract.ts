// What a session asks of remote input: the road from a viewer's checked message into the service's page.
import type { LiveViewViewerMessage } from '../../../../shared/sharing/live-view-viewer-message';

export type RemoteInputMessage = Extract<LiveViewViewerMessage, { t: 'm' | 'w' | 'k' | 'text' | 'cmd' }>;
export type CopyOutcome = { text: string } | { error: 'blocked' | 'empty' | 'too_long' };

/** The session, as its input sees it. Steps wait in a queue, so each one asks again when its turn comes. */
export type RemoteInputOwner = {
  readonly sid: string;
  /** The service that is shown now; null once the session has ended. */
  serviceId(): string | null;
  inputState(): 'on' | 'paused' | 'off';
  /** False: the text does not fit into a message, and the viewer was told "too_long". A cut must then not delete. */
  answerCopy(outcome: CopyOutcome): boolean;
  /** A key, a click or a text did not reach the page, although input is on. What follows would lack its beginning. */
  onRefused(): void;
};

/** One for each session, with its queue and its held mouse buttons. */
export type RemoteInput = {
  /** Called only while input is on, and within the rates. False: the queue is full. */
  apply(message: RemoteInputMessage): boolean;
  /**
   * Drops the waiting steps, and releases the held buttons in that service's page. Called when input leaves "on", and
   * in the same turn before the page's guard is taken off. A lock may have closed the page to all other input by then.
   */
  letGo(serviceId: string): void;
  dispose(): void;
};
