// What the person does with a mouse button or a finger: nothing, a press, or something held, such as a tile.
const LONG_PRESS_MS = 150;
/** The core keeps keys back only so long that this comes in time. */
const STILL_HELD_MS = 3_000;

/** `onHeld` is called when a press has become long, and again and again while it lasts. */
export function createPress(onHeld: () => void) {
  let state: 'none' | 'pressed' | 'held' = 'none';
  let timer: ReturnType<typeof setTimeout> | undefined;

  function hold() {
    state = 'held';
    timer = setTimeout(hold, STILL_HELD_MS);
    onHeld();
  }

  return Object.freeze({
    state: () => state,
    begin() {
      if (state !== 'none') return; // a second finger
      state = 'pressed';
      timer = setTimeout(hold, LONG_PRESS_MS);
    },
    end() {
      state = 'none';
      clearTimeout(timer);
    },
  });
}
