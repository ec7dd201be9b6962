// What the page asks of sync. None of these fails: a failure is part of the answer.
import type { HoldChoice, SyncStatus } from '../../../../../shared/online/sync-status';
import { settleAction } from '../../../../logic/actions/settle-action';
import { getBridge } from '../../../../state/bridge/bridge';
import { syncStatusResource } from '../sync-status';

async function thenReload<Answer>(request: Promise<Answer>): Promise<Answer> {
  const answer = await request;
  await syncStatusResource.refresh();
  return answer;
}

async function thenShow(round: Promise<SyncStatus>): Promise<SyncStatus> {
  const status = await round;
  syncStatusResource.set(status);
  // A next round has begun, and the news of its end may have overtaken this answer.
  if (status.state === 'syncing') void syncStatusResource.refresh();
  return status;
}

export const createSyncGroup = () => settleAction(() => thenReload(getBridge().invoke('sync:create')));
export const joinSyncGroup = (code: string) => settleAction(() => thenReload(getBridge().invoke('sync:join', code)));
export const leaveSyncGroup = (deleteRemote: boolean) =>
  settleAction(() => thenReload(getBridge().invoke('sync:leave', { deleteRemote })));

export const syncNow = () => settleAction(() => thenShow(getBridge().invoke('sync:now')));
export const recreateSyncGroup = () => settleAction(() => thenShow(getBridge().invoke('sync:recreate')));
export const resolveSyncHold = (choice: HoldChoice) =>
  settleAction(() => thenShow(getBridge().invoke('sync:resolveHold', choice)));
