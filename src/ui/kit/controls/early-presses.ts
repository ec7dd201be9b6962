// Buttons that have just appeared, or moved under the pointer, take no press: it was meant for what stood there before.
import { autoUpdate } from '@floating-ui/dom';

const STILL_MS = 500;

/** A `ref` for the element around the buttons of a box or card. */
export const holdEarlyPresses = holdPressesFor(STILL_MS);

export function holdPressesFor(stillMs: number) {
  return (group: HTMLDivElement) => {
    let place = '';
    let frame = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let takesKeys = false; // a key does not aim at a place, so for keys it is enough to have appeared

    /** A dialog stays invisible until the service below it is covered, and nobody sees a minimised window. */
    function countOnceVisible() {
      frame = requestAnimationFrame(() => {
        if (!group.checkVisibility({ opacityProperty: true })) return countOnceVisible();
        timer = setTimeout(() => {
          group.style.pointerEvents = '';
          takesKeys = true;
        }, stillMs);
      });
    }
    function stopCounting() {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    }
    const stopFollowing = autoUpdate(group, null, () => {
      const { x, y, width, height } = group.getBoundingClientRect();
      const next = [x, y, width, height].map(Math.round).join();
      const isBeingPressed = group.matches(':active'); // a press that began in time counts
      if (next === place || isBeingPressed) return;
      place = next;
      stopCounting();
      group.style.pointerEvents = 'none';
      countOnceVisible();
    });

    function holdKey(event: KeyboardEvent) {
      const isPress = event.key === 'Enter' || event.key === ' ';
      if (isPress && (!takesKeys || event.repeat)) event.preventDefault();
    }
    /** Whoever has written in the box has seen it. */
    const box = group.closest('form, [role=dialog]') ?? group;
    const noteTyping = () => {
      takesKeys = true;
    };
    /** Without a pointer: Enter in a field presses the form's button, too. */
    function holdClick(event: MouseEvent) {
      if (takesKeys || event.detail > 0 || !event.isTrusted) return;
      event.preventDefault();
      event.stopPropagation();
    }
    box.addEventListener('input', noteTyping);
    group.addEventListener('keydown', holdKey, true);
    group.addEventListener('click', holdClick, true);
    return () => {
      stopFollowing();
      stopCounting();
      box.removeEventListener('input', noteTyping);
      group.removeEventListener('keydown', holdKey, true);
      group.removeEventListener('click', holdClick, true);
    };
  };
}
