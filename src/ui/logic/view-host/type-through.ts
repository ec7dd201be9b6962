// A tooltip that covers a service takes the keyboard from it, though the person has only moved the pointer. What they
// type until the service has the keyboard again is handed on to it.

export const MODIFIER_KEYS = ['Shift', 'Control', 'Alt', 'Meta'];
/** After the last tooltip; far longer than the keyboard takes to go back. */
const RETURN_LIMIT_MS = 1_000;

let handOn: (letter: string) => void = () => {};
let listening: AbortController | null = null;
let tooltips = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Called once while the page starts. */
export function installTypeThrough(send: typeof handOn) {
  handOn = send;
}

function end() {
  listening?.abort();
  listening = null;
}

function onKeyDown(event: KeyboardEvent) {
  if (MODIFIER_KEYS.includes(event.key)) return;
  // Any other key may open something here, and what follows belongs to that.
  if (event.key.length !== 1 || event.ctrlKey || event.altKey || event.metaKey) return end();
  event.preventDefault();
  handOn(event.key);
}

/** For a tooltip that is about to cover the service; the answer tells that it has closed. */
export function beginTypeThrough(): () => void {
  clearTimeout(timer);
  tooltips++;
  if (!listening && !document.hasFocus()) {
    listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    window.addEventListener('keydown', onKeyDown, options);
    window.addEventListener('pointerdown', end, options);
    window.addEventListener('blur', () => tooltips === 0 && end(), { signal: listening.signal });
  }
  return () => {
    if (--tooltips > 0) return;
    timer = setTimeout(end, RETURN_LIMIT_MS);
  };
}
