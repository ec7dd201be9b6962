// What only a page of the browser can see of the system: displays, the user's presence, colour and motion wishes.
import type { Tell } from './desktop-functions';

export type DisplayFact = {
  label: string;
  left: number;
  top: number;
  width: number;
  height: number;
  workArea: { x: number; y: number; width: number; height: number };
  scale: number;
  isPrimary: boolean;
};
/** `isIdle` turns true a minute after the last input. */
export type PresenceFact = { isIdle: boolean; isLocked: boolean };
export type LookFact = { prefersDark: boolean; prefersReducedMotion: boolean };
export type SystemFacts = { displays: DisplayFact[]; presence: PresenceFact | null; look: LookFact };

// The browser's own interfaces that the type library does not know yet.
type ScreenDetailed = Screen & {
  availLeft: number;
  availTop: number;
  left: number;
  top: number;
  label: string;
  isPrimary: boolean;
  devicePixelRatio: number;
} & EventTarget;
type ScreenDetails = EventTarget & { screens: readonly ScreenDetailed[] };
type IdleDetector = EventTarget & {
  userState: 'active' | 'idle' | null;
  screenState: 'locked' | 'unlocked' | null;
  start(options: { threshold: number }): Promise<void>;
};
type Browser = { getScreenDetails?(): Promise<ScreenDetails>; IdleDetector?: new () => IdleDetector };

const IDLE_AFTER_MS = 60_000; // the browser allows no shorter time
const POINTER_EVERY_MS = 200;

export function createSystemFacts(tell: Tell) {
  const browser = window as unknown as Browser;

  async function watchDisplays(): Promise<DisplayFact[]> {
    const details = await browser.getScreenDetails?.().catch(() => null);
    if (!details) return [readPlainScreen()];
    const read = () => details.screens.map(readScreen);
    const watched = new WeakSet<ScreenDetailed>();
    const watchEach = () => {
      for (const screen of details.screens) {
        if (watched.has(screen)) continue;
        watched.add(screen);
        screen.addEventListener('change', () => tell('displays', read()));
      }
    };
    details.addEventListener('screenschange', () => {
      watchEach();
      tell('displays', read());
    });
    watchEach();
    return read();
  }

  async function watchPresence(): Promise<PresenceFact | null> {
    if (!browser.IdleDetector) return null;
    const detector = new browser.IdleDetector();
    const read = () => ({ isIdle: detector.userState === 'idle', isLocked: detector.screenState === 'locked' });
    try {
      await detector.start({ threshold: IDLE_AFTER_MS });
    } catch {
      return null; // the browser does not tell
    }
    detector.addEventListener('change', () => tell('presence', read()));
    return read();
  }

  function watchLook(): LookFact {
    const dark = matchMedia('(prefers-color-scheme: dark)');
    const still = matchMedia('(prefers-reduced-motion: reduce)');
    const read = () => ({ prefersDark: dark.matches, prefersReducedMotion: still.matches });
    for (const query of [dark, still]) query.addEventListener('change', () => tell('look', read()));
    return read();
  }

  function watchPointer() {
    let lastAt = 0;
    document.addEventListener(
      'pointermove',
      ({ screenX, screenY, timeStamp }) => {
        if (timeStamp - lastAt < POINTER_EVERY_MS) return;
        lastAt = timeStamp;
        tell('pointer', { x: screenX, y: screenY });
      },
      { capture: true, passive: true },
    );
  }

  return {
    /** Called once; what changes afterwards is told. */
    async watchSystem(): Promise<SystemFacts> {
      watchPointer();
      addEventListener('online', () => tell('online'));
      const [displays, presence] = await Promise.all([watchDisplays(), watchPresence()]);
      return { displays, presence, look: watchLook() };
    },
  };
}

const readScreen = (screen: ScreenDetailed): DisplayFact => ({
  label: screen.label,
  left: screen.left,
  top: screen.top,
  width: screen.width,
  height: screen.height,
  workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
  scale: screen.devicePixelRatio,
  isPrimary: screen.isPrimary,
});

/** Without the right to see all displays: the one that this window is on. */
const readPlainScreen = (): DisplayFact => ({
  label: '',
  left: 0,
  top: 0,
  width: screen.width,
  height: screen.height,
  workArea: { x: 0, y: 0, width: screen.availWidth, height: screen.availHeight },
  scale: devicePixelRatio,
  isPrimary: true,
});
