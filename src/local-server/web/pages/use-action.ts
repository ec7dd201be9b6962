// Something that a person starts and that takes a while or is refused.
import { useCallback, useState } from 'react';
import { Refused } from './server';

export function useAction() {
  const [state, setState] = useState({ isBusy: false, isDone: false, refused: null as Refused | null });

  const run = useCallback(async (work: () => Promise<unknown>) => {
    setState({ isBusy: true, isDone: false, refused: null });
    try {
      await work();
      setState({ isBusy: false, isDone: true, refused: null });
    } catch (error) {
      setState({ isBusy: false, isDone: false, refused: error instanceof Refused ? error : new Refused('internal') });
    }
  }, []);

  return { ...state, run };
}
