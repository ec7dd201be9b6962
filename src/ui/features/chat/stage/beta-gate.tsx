// For accounts without access: how to join the beta, or where they stand in its queue.
import { Hourglass, TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { BrandRibbon } from '../pieces/brand-ribbon';
import { DialogFailure } from '../pieces/form-rows';
import { useSlotInvoke } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { PhaseCard, PhaseSign } from './phase-card';
import { StartingScreen } from './starting-screen';

export function BetaGate() {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const beta = useHvChatClientStore(({ status }) => status.beta);
  const isRevoked = useHvChatClientStore(({ status }) => status.betaRevoked);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  useEffect(() => void invoke('readBeta'), [invoke]); // the answer comes with the state

  async function join() {
    setIsBusy(true);
    setFailure(null);
    const answer = await invoke('joinBeta');
    setIsBusy(false);
    if (!answer.ok) setFailure(answer);
  }

  // A new server knows nothing of the access that this computer remembers, and gives it anew.
  if (isRevoked && (!beta || beta.revoked || !beta.quota_open)) {
    return (
      <PhaseCard
        sign={
          <PhaseSign>
            <TriangleAlert />
          </PhaseSign>
        }
        title={t('beta.revoked.title')}
      >
        {t('beta.revoked.body')}
      </PhaseCard>
    );
  }
  if (!beta) return <StartingScreen />;
  if (beta.waitlisted) {
    const { position } = beta;
    return (
      <PhaseCard
        sign={
          <PhaseSign tone="accent">
            <Hourglass />
          </PhaseSign>
        }
        title={position === null ? t('beta.waitlist.titleNoPosition') : t('beta.waitlist.title', { position })}
      >
        {t('beta.waitlist.body')}
      </PhaseCard>
    );
  }
  return (
    <PhaseCard
      sign={<BrandRibbon size={72} />}
      title={t('beta.join.title')}
      actions={
        <Button variant="primary" size="lg" disabled={isBusy} onClick={join}>
          {t(isBusy ? 'beta.join.busy' : 'beta.join.action')}
        </Button>
      }
    >
      <p>{t('beta.join.body')}</p>
      <DialogFailure failure={failure} />
    </PhaseCard>
  );
}
