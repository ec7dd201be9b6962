// Keeps a stream up to date: it says how things stand, and again after news. A slow reader gets the newest state when it
// is ready, not each one in between.
import type { ServerResponse } from 'node:http';
import type { Unsubscribe } from '../../shared/base/event';

export type FollowedState = {
  news: ReadonlyArray<(listener: () => void) => Unsubscribe>;
  /** Ends with the stream. */
  holds?: Unsubscribe[];
  /** False ends the stream. */
  say: () => Promise<boolean>;
};

export async function followState(outgoing: ServerResponse, { news, holds = [], say }: FollowedState) {
  let isStale = true;
  let wake = () => {};
  const notice = () => {
    isStale = true;
    wake();
  };
  const undo = [...news.map((on) => on(notice)), ...holds];
  const leave = () => {
    for (const end of undo.splice(0)) end();
    wake();
  };
  outgoing.once('close', leave);

  while (undo.length > 0) {
    isStale = false;
    if (!(await say())) break;
    if (!isStale && undo.length > 0) await new Promise<void>((resolve) => (wake = resolve));
  }
  leave();
}
