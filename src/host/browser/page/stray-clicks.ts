// Clicks that the browser has given, whole or by half, to the frame around the page. They are completed in the page.
import type { StrayPlace } from '../../in-page/shell-views';

type Half = { at: number; strayed: StrayPlace | null };
export type StrayClicksDeps = {
  press: (place: StrayPlace) => void;
  release: (place: StrayPlace) => void;
  now?: () => number;
};

/** The frame and the page tell of their halves each in its own time, so the release may be heard of first. */
const APART_MS = 1_000;
/** What is sent could go astray, too. */
const MOST_IN_THAT_TIME = 3;

export function createStrayClicks({ press, release, now = () => performance.now() }: StrayClicksDeps) {
  let pressed: Half | null = null;
  let released: Half | null = null;
  let completedAt: number[] = [];

  function complete(start: Half, end: Half) {
    [pressed, released] = [null, null];
    const place = end.strayed ?? start.strayed;
    if (!place) return;
    completedAt = completedAt.filter((at) => now() - at < APART_MS);
    if (completedAt.length === MOST_IN_THAT_TIME) return;
    completedAt.push(now());
    if (start.strayed) press(start.strayed);
    else pressed = start; // the page will tell of a release alone
    release(place);
  }

  return Object.freeze({
    /** Without a place, the page has got it. */
    notePress(strayed: StrayPlace | null = null) {
      pressed = { at: now(), strayed };
      if (released && pressed.at - released.at < APART_MS) complete(pressed, released);
    },
    noteRelease(strayed: StrayPlace | null = null) {
      released = { at: now(), strayed };
      if (pressed) complete(pressed, released);
    },
  });
}
