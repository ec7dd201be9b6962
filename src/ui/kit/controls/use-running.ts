// Remembers which request of a screen is under way, so that its buttons can wait and turn.
import { useState } from 'react';

export function useRunning<Name extends string>() {
  const [running, setRunning] = useState<Name | null>(null);

  async function run<Result>(name: Name, request: () => Promise<Result>): Promise<Result> {
    setRunning(name);
    try {
      return await request();
    } finally {
      setRunning(null);
    }
  }

  return [running, run] as const;
}
