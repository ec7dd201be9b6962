// Fetches the question for the lock's secret, and the pad on which it is typed, when a team's page first needs it.
import { lazy, Suspense, useState } from 'react';
import { teamOpenStore } from '../../../state/live-resources/team-open';

const TeamPinDialog = lazy(async () => ({ default: (await import('./pin-prompt')).TeamPinDialog }));

export function TeamPinHost() {
  const isOpen = teamOpenStore((state) => state.pending !== null);
  const [wasOpened, setWasOpened] = useState(false);
  if (isOpen && !wasOpened) setWasOpened(true);
  return <Suspense>{wasOpened && <TeamPinDialog />}</Suspense>;
}
