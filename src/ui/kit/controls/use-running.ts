// Remembers which request of a screen is under way, so that its buttons can wait and turn.
import { useEffect, useRef, useState } from 'react';
import { focusQuietly } from '../../logic/view-host/quiet-focus';

export function useRunning<Name extends string>() {
  const [running, setRunning] = useState<Name | null>(null);
  const pressed = useRef<Element | null>(null);

  // The browser takes the focus from a button that is disabled while it waits, and the next key would go nowhere.
  useEffect(() => {
    if (running !== null || !(pressed.current instanceof HTMLElement)) return;
    if (document.activeElement === document.body) focusQuietly(pressed.current);
    pressed.current = null;
  }, [running]);

  async function run<Result>(name: Name, request: () => Promise<Result>): Promise<Result> {
    pressed.current = document.activeElement;
    setRunning(name);
    try {
      return await request();
    } finally {
      setRunning(null);
    }
  }

  return [running, run] as const;
}
