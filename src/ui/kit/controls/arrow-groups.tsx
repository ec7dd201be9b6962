// Groups of tabs and choices in which each press of an arrow key counts. The library moves the focus only a moment after
// the press, so on a busy computer quick presses would all start at the same place.
import { RadioGroup, Tabs, ToggleGroup } from 'radix-ui';
import type { ComponentProps, FocusEvent, KeyboardEvent, MouseEvent } from 'react';

type Way = 'vertical' | 'horizontal';
const STEPS: Readonly<Record<string, [step: number, way: Way]>> = {
  ArrowDown: [1, 'vertical'],
  ArrowUp: [-1, 'vertical'],
  ArrowRight: [1, 'horizontal'],
  ArrowLeft: [-1, 'horizontal'],
};

/** Answers the item that has the focus now; none for any other key. */
function moveAtOnce(event: KeyboardEvent<HTMLElement>): HTMLElement | undefined {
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

/** A right click, which is prevented, gives no focus. */
const noteClick = ({ target, defaultPrevented }: MouseEvent<HTMLElement>) =>
  defaultPrevented || (target as Element).closest('[role=tab]')?.setAttribute('data-clicked', '');
const forgetClick = ({ target }: FocusEvent<HTMLElement>) => target.removeAttribute('data-clicked');

/** A clicked tab keeps the focus for the arrow keys, but no ring, which any other key would bring. */
export const TabList = (props: ComponentProps<typeof Tabs.List>) => (
  <Tabs.List {...props} onKeyDownCapture={moveAtOnce} onMouseDown={noteClick} onBlur={forgetClick} />
);

export const ToggleRoot = (props: ComponentProps<typeof ToggleGroup.Root>) => (
  <ToggleGroup.Root {...props} onKeyDownCapture={moveAtOnce} />
);

/** What has the focus is chosen. */
export const RadioRoot = (props: ComponentProps<typeof RadioGroup.Root>) => (
  <RadioGroup.Root {...props} onKeyDownCapture={(event) => moveAtOnce(event)?.click()} />
);
