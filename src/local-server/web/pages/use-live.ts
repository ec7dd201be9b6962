// The account's computers and calls as they stand now, and one service's inbox. Nothing is watched while the tab is hidden.
import { useEffect, useState, useSyncExternalStore } from 'react';
import type { LiveState } from '../contract';
import { linesOf } from './lines';
import { Refused, request } from './server';

const RETRY_MS = 1_500;

function onVisibility(listener: () => void) {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
}

export function useLive({ device = '', account = '', team = '' } = {}) {
  const query = String(new URLSearchParams({ device, account, team }));
  const isHidden = useSyncExternalStore(onVisibility, () => document.hidden);
  const [live, setLive] = useState<LiveState & { query: string }>();
  /** Why there is no stream at the moment. */
  const [lost, setLost] = useState<Refused | null>(null);

  useEffect(() => {
    if (isHidden) return;
    const leaving = new AbortController();
    const show = (state: LiveState) => {
      setLive({ ...state, query });
      setLost(null);
    };
    void (async () => {
      while (!leaving.signal.aborted) {
        const error = await follow(query, leaving.signal, show).catch((error) => error);
        if (leaving.signal.aborted) return;
        if (error instanceof Refused && error.code === 'not_signed_in') return location.reload();
        setLost(error instanceof Refused ? error : new Refused('unreachable'));
        await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      }
    })();
    return () => leaving.abort();
  }, [query, isHidden]);

  return {
    computers: live?.computers,
    calls: live?.calls ?? [],
    people: live?.people ?? {},
    team: live?.team ?? null,
    inbox: live?.query === query ? live.inbox : null,
    isLost: lost !== null,
    lost,
  };
}

async function follow(query: string, signal: AbortSignal, show: (state: LiveState) => void) {
  for await (const state of linesOf<LiveState>(await request(`live?${query}`, undefined, signal))) show(state);
}
