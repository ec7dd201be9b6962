// Reads what the core knows of a service's sign-ins, while somebody looks at it.
import { useEffect, useState } from 'react';
import type { SessionKeepInfo } from '../../../shared/services/session-info';
import { getBridge } from '../../state/bridge/bridge';
import { withTimeout } from '../../state/bridge/with-timeout';

const ANSWER_WITHIN_MS = 10_000;

export type SessionInfoState = {
  /** Stays while a refresh runs. */
  info: SessionKeepInfo | null;
  status: 'loading' | 'ready' | 'failed';
  refresh: () => void;
};

export function useSessionInfo(serviceId: string): SessionInfoState {
  // Only a counter for the effect's dependencies: raising it asks again for the same service.
  const [round, setRound] = useState(0);
  const [state, setState] = useState<Omit<SessionInfoState, 'refresh'>>({ info: null, status: 'loading' });

  useEffect(() => {
    let isWanted = true;
    // Hands the previous info to next, which lets 'loading' keep it, while an answer replaces it
    // and a failure clears it. Once the cleanup has run, isWanted is false and a late answer for
    // an earlier service or round is dropped.
    const settle = (next: (info: SessionKeepInfo | null) => Omit<SessionInfoState, 'refresh'>) => {
      if (isWanted) setState(({ info }) => next(info));
    };
    settle((info) => ({ info, status: 'loading' }));
    withTimeout(getBridge().invoke('services:sessionInfo', serviceId), ANSWER_WITHIN_MS).then(
      (info) => settle(() => ({ info, status: 'ready' })),
      () => settle(() => ({ info: null, status: 'failed' })),
    );
    return () => {
      isWanted = false;
    };
  }, [serviceId, round]);

  return { ...state, refresh: () => setRound((latest) => latest + 1) };
}
