// Whether the user last used the keyboard or a pointer: switches between services are quicker from the keyboard.
export type InputModality = 'keyboard' | 'pointer';

const MODIFIER_KEYS = new Set([
  'Shift',
  'Control',
  'Alt',
  'Meta',
  'AltGraph',
  'CapsLock',
  'Fn',
  'FnLock',
  'Hyper',
  'Super',
  'OS',
]);

let last: { modality: InputModality; time: number } | null = null;

export const noteInputModality = (modality: InputModality, time = performance.now()) => {
  last = { modality, time };
};
export const lastInputModality = () => last?.modality ?? null;

/** Null for what says nothing about the user's way of working. */
export function classifyInputEvent(
  event: Pick<Event, 'type' | 'isTrusted'> & { key?: string; detail?: number },
): InputModality | null {
  if (!event.isTrusted) return null;
  if (event.type === 'pointerdown') return 'pointer';
  if (event.type === 'keydown') return MODIFIER_KEYS.has(event.key ?? '') ? null : 'keyboard';
  return event.type === 'click' && event.detail === 0 ? 'keyboard' : null; // Enter on a button
}

/** Answers the function that ends it. */
export function watchInputModality(target: Window) {
  const note = (event: Event) => {
    const modality = classifyInputEvent(event as KeyboardEvent);
    if (modality) noteInputModality(modality, event.timeStamp);
  };
  const types = ['keydown', 'pointerdown', 'click'];
  for (const type of types) target.addEventListener(type, note, true);
  return () => {
    for (const type of types) target.removeEventListener(type, note, true);
  };
}
