// The content of the chat's area: the chats of the active account, or what stands in their way.
import { lazy, Suspense, useEffect, useRef } from 'react';
import { AccountStateScreen } from '../accounts/account-state-screen';
import { useAccountEntry } from '../pieces/account-marks';
import { AccountSlotContext } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { DraftKeeper } from '../store/draft-keeper';
import { attachChatStore } from '../store/follow-core';
import { BetaGate } from './beta-gate';
import { StartingScreen } from './starting-screen';
import { DisabledScreen, EndedScreen } from './stopped-screens';
import { WorkLayout } from './work-layout';

const Onboarding = lazy(async () => ({ default: (await import('../onboarding/onboarding')).Onboarding }));

function PhaseScreen() {
  const slot = useHvChatClientStore((state) => state.slot);
  const phase = useHvChatClientStore(({ status }) => status.phase);
  const account = useAccountEntry(slot);
  const lastOpening = useRef<number | null>(null);
  if (account && account.login !== 'active') return <AccountStateScreen account={account} />;
  switch (phase) {
    case 'ready':
      return <WorkLayout lastOpening={lastOpening} />;
    case 'needs_enroll':
      return (
        <Suspense fallback={<StartingScreen />}>
          <Onboarding />
        </Suspense>
      );
    case 'disabled':
      return <DisabledScreen />;
    case 'ended':
      return <EndedScreen />;
    case 'no_access':
      return <BetaGate />;
    default:
      return <StartingScreen />;
  }
}

export function HvChatStage() {
  const slot = useHvChatClientStore((state) => state.slot);
  useEffect(() => {
    DraftKeeper.start();
    return attachChatStore();
  }, []);
  return (
    <AccountSlotContext value={slot}>
      {/* Nothing that was begun for one account stays for the next. */}
      <div key={slot ?? '-'} data-testid="hvchat-stage" className="absolute inset-0 flex min-h-0 flex-col">
        <PhaseScreen />
      </div>
    </AccountSlotContext>
  );
}
