// Making and joining a group. The status says "enabled" while these still run, and may take it back when they fail.
import { useEffect, useState } from 'react';
import type { SyncSetupFailure } from '../../../../../shared/online/sync-status';
import { useRunning } from '../../../../kit/controls/use-running';
import type { Settled } from '../../../../logic/actions/settle-action';
import { toast } from '../../../../logic/toasts/toast-queue';
import { createUiStore } from '../../../../state/store/ui-store';
import { getTranslator } from '../../../../texts/ui-translator';
import { syncStatusResource } from '../sync-status';
import { syncErrorText } from './status-facts';
import { formatSyncCodeInput } from './sync-code-input';
import { createSyncGroup, joinSyncGroup, leaveSyncGroup } from './sync-requests';

/** Outlives the page: a lock or a click elsewhere closes that, and nobody could read the code a second time. */
const unsavedCode = createUiStore<{ code: string | null }>({ code: null });
const setCode = (code: string | null) => unsavedCode.setState({ code });

export type GroupSetup = ReturnType<typeof useGroupSetup>;

/** A refusal counts like a request that failed. */
function outcomeOf<Done extends { ok: true }>(result: Settled<Done | SyncSetupFailure>): Settled<Done> {
  if (!result.ok) return result;
  const { value } = result;
  return value.ok ? { ok: true, value } : { ok: false, error: syncErrorText(value.error, getTranslator().t) };
}

function announceJoin(routingKept: number) {
  const { t, tp } = getTranslator();
  const description = routingKept > 0 ? t('sync.joinedTitle') : `${t('sync.joinedTitle')} ${t('sync.joinNote')}`;
  toast.success(t('sync.joined'), { description });
  if (routingKept > 0) toast.info(tp('sync.routingKept', routingKept), { id: 'sync-routing-kept' });
}

export function useGroupSetup() {
  const [running, run] = useRunning<'create' | 'join' | 'newCode'>();
  const [error, setError] = useState<string | null>(null);
  const { code } = unsavedCode();
  const [joinText, setJoinText] = useState('');
  const [joined, setJoined] = useState<{ routingKept: number } | null>(null);
  const isMember = syncStatusResource.use(({ data }) => data?.enabled === true) && running === null;

  useEffect(() => {
    if (isMember) setJoinText('');
  }, [isMember]);

  /** Answers the failure, if there is one. */
  async function makeGroup(): Promise<string | null> {
    const created = outcomeOf(await createSyncGroup());
    if (!created.ok) return created.error;
    setJoined(null);
    setCode(created.value.syncCode);
    return null;
  }

  return {
    running,
    error,
    code: isMember ? code : null, // after a wipe somebody else may look
    joinText,
    joined,
    dropCode: () => setCode(null),
    dropJoined: () => setJoined(null),

    typeCode(typed: string) {
      setJoinText(formatSyncCodeInput(typed));
      setError(null);
    },

    async create() {
      setError(null);
      setError(await run('create', makeGroup));
    },

    async join(checkedCode: string) {
      setError(null);
      setCode(null); // of a group that this computer is no longer in
      const result = outcomeOf(await run('join', () => joinSyncGroup(checkedCode)));
      if (!result.ok) return setError(result.error);
      const { routingKept = 0 } = result.value;
      setJoinText('');
      setJoined({ routingKept });
      announceJoin(routingKept);
    },

    /** Leaves the group of another account as it is, and makes one's own. Answers whether that worked. */
    async makeNewCode(): Promise<boolean> {
      const failure = await run('newCode', async () => {
        const left = await leaveSyncGroup(false);
        return left.ok ? makeGroup() : left.error;
      });
      if (failure !== null) toast.error(getTranslator().t('sync.otherAccount.failed'), failure);
      return failure === null;
    },
  };
}
