// What a sync status means for the page.
import type { SyncErrorCode, SyncSetupFailure, SyncStatus } from '../../../../../shared/online/sync-status';
import type { AppTextKey } from '../../../../logic/actions/attempt';
import { useAppStore } from '../../../../state/store/app-store';

type Translate = (key: AppTextKey, params: { server: string }) => string;

const server = () => useAppStore.getState().appInfo.hubHost ?? '';

const SYNC_PAUSE_CODES = ['account_inactive', 'account_required'] as const;
const SYNC_ACCOUNT_ISSUE_CODES = [...SYNC_PAUSE_CODES, 'device_auth'] as const;
export type AccountIssue = (typeof SYNC_ACCOUNT_ISSUE_CODES)[number];

export const isPauseCode = (code: SyncErrorCode | undefined) => SYNC_PAUSE_CODES.some((pause) => pause === code);

/** Behind `unknown` stand several causes, which only the core's message tells apart. */
export const syncErrorText = ({ code, message }: SyncSetupFailure['error'], t: Translate) =>
  code === 'unknown' && message ? message : t(`sync.errors.${code}`, { server: server() });

export const statusErrorText = ({ error, keyUnreadable }: SyncStatus, t: Translate) =>
  error && (keyUnreadable ? error.message : syncErrorText(error, t));

export function resolveStatusFacts({ state, error, hold }: SyncStatus, isBusy: boolean) {
  const code = error?.code;
  const isHeld = code === 'held' || (hold?.count ?? 0) > 0;
  const needsDecision = isHeld || code === 'group_gone' || code === 'group_other_account';
  const accountIssue = SYNC_ACCOUNT_ISSUE_CODES.find((issue) => issue === code);
  const isPaused = state === 'error' && isPauseCode(code);
  const isSyncing = isBusy || state === 'syncing';
  // Deletions are held before the round that reports it, and meanwhile nothing is up to date.
  const restingState = isPaused ? 'paused' : isHeld ? 'error' : state;
  return {
    isHeld,
    accountIssue,
    isPaused,
    isSyncing,
    shownState: isSyncing ? 'syncing' : restingState,
    canSyncNow: !isSyncing && !needsDecision,
    /** The other errors have notices of their own. */
    showsError: state === 'error' && !needsDecision && !accountIssue && code !== 'too_large',
  } as const;
}
