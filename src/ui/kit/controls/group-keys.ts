// The arrow keys in a group of tabs or choices. The group itself moves the focus only a moment after the press, so on a
// busy computer quick presses would all start at the same place.
import type { KeyboardEvent } from 'react';

type Way = 'vertical' | 'horizontal';
const STEPS: Readonly<Record<string, [step: number, way: Way]>> = {
  ArrowDown: [1, 'vertical'],
  ArrowUp: [-1, 'vertical'],
  ArrowRight: [1, 'horizontal'],
  ArrowLeft: [-1, 'horizontal'],
};

/** For `onKeyDownCapture` of the group. Answers the item that has the focus now; none for any other key. */
export function moveAtOnce(event: KeyboardEvent<HTMLElement>): HTMLElement | undefined {
  const { key, currentTarget: group, ctrlKey, altKey, metaKey, shiftKey } = event;
  const items = [...group.querySelectorAll<HTMLElement>('[data-radix-collection-item]:not([data-disabled])')];
  const place = items.indexOf(event.target as HTMLElement);
  const [step, way] = STEPS[key] ?? [0];
  const onlyWay = group.getAttribute('aria-orientation') ?? way;
  if (place < 0 || step === 0 || way !== onlyWay || ctrlKey || altKey || metaKey || shiftKey) return undefined;
  event.preventDefault(); // the group leaves the key alone then
  const next = items.at((place + step) % items.length);
  next?.focus();
  return next;
}
