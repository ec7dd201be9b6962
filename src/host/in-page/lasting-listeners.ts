// Listeners of a window that a page cannot take away.
export type Events = WindowEventMap & DocumentEventMap;
export type Listen = <Type extends keyof Events>(
  type: Type,
  listener: (event: Events[Type]) => void,
  options?: boolean | AddEventListenerOptions,
) => void;

/** `document.open()`, with which pages fill the frames of their editors, takes away all listeners, also these. */
export function createLastingListeners(): Listen {
  const additions: Array<() => void> = [];
  const addAll = () => {
    for (const add of additions) add(); // one that is still there is not added twice
  };
  new MutationObserver(addAll).observe(document, { childList: true });
  return (type, listener, options) => {
    const add = () => addEventListener(type, listener as (event: Event) => void, options);
    additions.push(add);
    add();
  };
}
