// The notices under which sync rests until the user has decided.
import { useState } from 'react';
import type { HeldDeletion, HoldChoice } from '../../../../../shared/online/sync-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { useTranslator } from '../../../../texts/ui-translator';
import { Explained } from './explained';
import { reportRound } from './report-round';
import { recreateSyncGroup, resolveSyncHold } from './sync-requests';

/**
 * Puts the decisions that sync waits for before the user: deletions being held back, a group that
 * is gone, and a group of another account. The first two send their request through `run`, disable
 * their buttons while it is pending and give the result to `reportRound` with the texts for
 * success and failure. Leaving the group and getting a new code are handed to the caller through
 * callbacks. Of the held deletions, restoring starts at once, while deleting has to be confirmed
 * first.
 */
export function SyncHoldNotice({ items }: { items: readonly HeldDeletion[] }) {
  const { t, tp } = useTranslator();
  // Remembers which choice is running, not just that one is: both buttons are disabled for either,
  // but the spinner belongs to 'restore' alone.
  const [pending, run] = useRunning<HoldChoice>();
  const [isAsking, setIsAsking] = useState(false);

  // Used by the restore button and by the confirm dialog. The awaited result goes on as it is;
  // only the text for success depends on the choice, while failure reads the same for both.
  const decide = async (choice: HoldChoice) =>
    reportRound(await run(choice, () => resolveSyncHold(choice)), {
      done: choice === 'restore' ? 'sync.hold.restored' : 'sync.hold.deleted',
      failed: 'sync.hold.failed',
    });

  // The title joins one phrase for each kind of held item with spaces, so two items give two
  // phrases in a row. An empty list joins to an empty string, and `||` then falls back to the
  // general text, so the notice is never without a title.
  return (
    <Callout
      tone="warning"
      title={items.map(({ kind, count }) => tp(`sync.hold.${kind}`, count)).join(' ') || t('sync.errors.held')}
      action={
        <>
          <Button size="sm" variant="primary" disabled={pending !== null} onClick={() => decide('restore')}>
            {pending === 'restore' && <Spinner />}
            {t('sync.hold.restore')}
          </Button>
          <Button size="sm" disabled={pending !== null} onClick={() => setIsAsking(true)}>
            {t('sync.hold.delete')}
          </Button>
        </>
      }
    >
      <Explained text={t('sync.hold.body')} info={t('sync.hold.info')} />
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('sync.hold.confirmTitle')}
        description={t('sync.hold.confirmBody')}
        confirmLabel={t('sync.hold.confirm')}
        onConfirm={() => decide('delete')}
      />
    </Callout>
  );
}

/**
 * Offers to leave the group or to create it again. Only the second is a request of its own, and
 * while it runs leaving is disabled too, so the two cannot overlap from here.
 */
export function SyncGoneNotice({ onLeave }: { onLeave: () => void }) {
  const { t } = useTranslator();
  const [running, run] = useRunning<'recreate'>();
  const recreate = async () =>
    reportRound(await run('recreate', recreateSyncGroup), { done: 'sync.gone.recreated', failed: 'sync.gone.failed' });

  return (
    <Callout
      tone="danger"
      title={t('sync.gone.title')}
      action={
        <>
          <Button size="sm" disabled={running !== null} onClick={onLeave}>
            {t('sync.gone.leave')}
          </Button>
          <Button size="sm" variant="primary" disabled={running !== null} onClick={recreate}>
            {running && <Spinner />}
            {t('sync.gone.recreate')}
          </Button>
        </>
      }
    >
      <Explained text={t('sync.gone.body')} info={t('sync.gone.info')} />
    </Callout>
  );
}

/**
 * Holds no state and sends nothing: both buttons call straight back to the owner of the notice, so
 * there is no busy state to show.
 */
export function SyncOtherAccountNotice({ onLeave, onNewCode }: { onLeave: () => void; onNewCode: () => void }) {
  const { t } = useTranslator();
  return (
    <Callout
      tone="danger"
      title={t('sync.otherAccount.title')}
      action={
        <>
          <Button size="sm" onClick={onLeave}>
            {t('sync.otherAccount.leave')}
          </Button>
          <Button size="sm" variant="primary" onClick={onNewCode}>
            {t('sync.otherAccount.newCode')}
          </Button>
        </>
      }
    >
      <Explained text={t('sync.otherAccount.body')} info={t('sync.otherAccount.info')} />
    </Callout>
  );
}
