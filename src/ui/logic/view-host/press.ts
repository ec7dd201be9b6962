// What the person does with a mouse button or a finger: nothing, a press, or something held, such as a tile.
const LONG_PRESS_MS = 150;

/** `onHeld` is called when a press has become long. */
export function createPress(onHeld: () => void) {
  let state: 'none' | 'pressed' | 'held' = 'none';
  let timer: ReturnType<typeof setTimeout> | undefined;

  return Object.freeze({
    state: () => state,
    begin() {
      if (state !== 'none') return; // a second finger
      state = 'pressed';
      timer = setTimeout(() => {
        state = 'held';
        onHeld();
      }, LONG_PRESS_MS);
    },
    end() {
      state = 'none';
      clearTimeout(timer);
    },
  });
}
