// The chat cannot run, or has ended: why, and the way on.
import { ShieldX, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import type { HvChatSessionEnd } from '../../../../shared/chat/chat-records';
import type { HvChatDisabledReason } from '../../../../shared/chat/hvchat-state';
import { Button } from '../../../kit/controls/button';
import { getBridge } from '../../../state/bridge/bridge';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { ResetLocalDialog } from '../accounts/reset-local-dialog';
import { useSecurityHint } from '../pieces/use-security-page';
import { useAccountSlot } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { PhaseCard, PhaseSign } from './phase-card';

type StopText = { readonly text: string; readonly canRetry?: true; readonly canReset?: true };

const DISABLED = {
  no_keyring: { text: 'disabled.noKeyring' },
  key_unavailable: { text: 'disabled.keyUnavailable', canRetry: true, canReset: true },
  key_missing: { text: 'disabled.keyMissing', canRetry: true, canReset: true },
  key_corrupt: { text: 'disabled.keyCorrupt', canRetry: true, canReset: true },
  db_rejected: { text: 'disabled.dbRejected', canRetry: true, canReset: true },
  wrong_account: { text: 'disabled.wrongAccount', canReset: true },
  identity_removed: { text: 'disabled.identityRemoved', canReset: true },
  identity_stale: { text: 'disabled.identityStale', canReset: true },
  integrity: { text: 'disabled.integrity' },
  engine_failed: { text: 'disabled.engineFailed', canRetry: true },
} as const satisfies Record<HvChatDisabledReason, StopText>;

const ENDED = {
  device_revoked: { text: 'ended.revoked', canReset: true },
  account_suspended: { text: 'ended.suspended' },
  session_replaced: { text: 'ended.replaced', canRetry: true },
} as const satisfies Record<Exclude<HvChatSessionEnd, 'identity_reset'>, StopText>;

type KnownStop = (typeof DISABLED)[HvChatDisabledReason] | (typeof ENDED)[keyof typeof ENDED];

function useRetry() {
  const slot = useAccountSlot();
  const [isBusy, setIsBusy] = useState(false);
  async function retry() {
    if (slot === null) return;
    setIsBusy(true);
    await getBridge()
      .invoke('hvchat:retryStart', slot)
      .catch(() => {}); // the state tells what came of it
    setIsBusy(false);
  }
  return [isBusy, retry] as const;
}

function StoppedCard({ stop }: { stop: KnownStop }) {
  const { t } = useHvChatTranslator();
  const [isBusy, retry] = useRetry();
  const [isResetting, setIsResetting] = useState(false);
  const { text, canRetry, canReset }: StopText & { text: KnownStop['text'] } = stop;
  return (
    <PhaseCard
      sign={
        <PhaseSign>
          <TriangleAlert />
        </PhaseSign>
      }
      title={t(`${text}.title`)}
      actions={
        (canRetry || canReset) && (
          <>
            {canRetry && (
              <Button variant="primary" disabled={isBusy} onClick={retry}>
                {t('common.retry')}
              </Button>
            )}
            {canReset && <Button onClick={() => setIsResetting(true)}>{t('disabled.resetLocal')}</Button>}
          </>
        )
      }
    >
      <p>{t(`${text}.body`)}</p>
      <ResetLocalDialog
        open={isResetting}
        texts="disabled.resetConfirm"
        mayHoldKey={canRetry}
        onClose={() => setIsResetting(false)}
      />
    </PhaseCard>
  );
}

export function DisabledScreen() {
  const reason = useHvChatClientStore(({ status }) => status.reason);
  return <StoppedCard stop={DISABLED[reason ?? 'engine_failed']} />;
}

export function EndedScreen() {
  const end = useHvChatClientStore(({ status }) => status.sessionEnded);
  if (end === 'identity_reset') return <IdentityResetWarning />;
  return <StoppedCard stop={ENDED[end ?? 'device_revoked']} />;
}

/** The server reports a new identity that this device did not agree to. Nothing here may throw away the proof in haste. */
function IdentityResetWarning() {
  const { t } = useHvChatTranslator();
  const isKeyHolder = useHvChatClientStore(({ status }) => status.holdsAik !== false);
  const { open, busy, hint, describedBy, note } = useSecurityHint();
  const [isResetting, setIsResetting] = useState(false);
  return (
    <PhaseCard
      sign={
        <PhaseSign tone="danger">
          <ShieldX />
        </PhaseSign>
      }
      title={t('ended.identityReset.title')}
      actions={
        <>
          <Button variant="primary" disabled={busy} aria-describedby={describedBy} onClick={open}>
            {t('ended.identityReset.security')}
          </Button>
          <Button variant="link" className="basis-full" onClick={() => setIsResetting(true)}>
            {t(isKeyHolder ? 'ended.identityReset.wipe' : 'ended.identityReset.relink')}
          </Button>
        </>
      }
    >
      <p>{t('ended.identityReset.body')}</p>
      <p className="font-semibold text-foreground">{t('ended.identityReset.keep')}</p>
      {hint}
      {note}
      <ResetLocalDialog
        open={isResetting}
        texts={isKeyHolder ? 'ended.identityReset.wipeConfirm' : 'disabled.resetConfirm'}
        onClose={() => setIsResetting(false)}
      />
    </PhaseCard>
  );
}
