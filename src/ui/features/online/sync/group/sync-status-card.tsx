// How this computer stands with its group.
import { Cloud, LogOut, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import type { SyncStatus } from '../../../../../shared/online/sync-status';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { TONE_BOX, TONE_TEXT } from '../../../../kit/controls/tone';
import { useRunning } from '../../../../kit/controls/use-running';
import { KeyValueList } from '../../../../kit/settings-widgets/key-value-list';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { StatusDot } from '../../../../kit/settings-widgets/status-dot';
import { useNow } from '../../../../texts/clocks';
import { formatRelative } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { reportRound } from './report-round';
import { resolveStatusFacts, statusErrorText } from './status-facts';
import { syncNow } from './sync-requests';

const SYNC_STATE_TONES = {
  off: 'muted',
  idle: 'success',
  syncing: 'accent',
  error: 'danger',
  paused: 'warning',
} as const;
const ROUND_TITLES = {
  done: 'sync.status.synced',
  failed: 'sync.status.failed',
  paused: 'sync.status.stillPaused',
} as const;

type SyncStatusCardProps = { status: SyncStatus; onLeave: () => void; children: ReactNode };

export function SyncStatusCard({ status, onLeave, children }: SyncStatusCardProps) {
  const { t, lang } = useTranslator();
  const [running, run] = useRunning<'now'>();
  const { isPaused, isSyncing, shownState, canSyncNow, showsError } = resolveStatusFacts(status, running !== null);
  const { state, error, keyUnreadable, groupFingerprint, lastSyncedAt, remoteVersion } = status;
  const tone = isPaused ? 'warning' : state === 'error' || shownState === 'error' ? 'danger' : 'success';
  const help = !keyUnreadable && (error?.code === 'auth' || error?.code === 'decrypt') && t(`sync.help.${error.code}`);
  const lastSynced = formatRelative(lastSyncedAt, useNow(), lang, t('time.justNow'));

  return (
    <SettingsSection>
      <div className="flex flex-col gap-4 p-4">
        <div className="flex items-start gap-3">
          <span
            className={cn(
              'flex size-10 shrink-0 items-center justify-center rounded-lg',
              TONE_BOX[tone],
              TONE_TEXT[tone],
            )}
          >
            <Cloud aria-hidden className="size-5" />
          </span>
          <div className="min-w-0 flex-1">
            <p className="text-caption text-muted">{t('sync.status.title')}</p>
            <p role="status" className="flex items-center gap-2 font-semibold text-body-sm">
              <StatusDot tone={SYNC_STATE_TONES[shownState]} pulse={isSyncing} />
              {t(`sync.status.state.${shownState}`)}
            </p>
            {showsError && <p className="mt-1 text-caption text-danger">{statusErrorText(status, t)}</p>}
            {showsError && help && <p className="text-caption text-muted">{help}</p>}
          </div>
          <Button
            size="sm"
            disabled={!canSyncNow}
            onClick={async () => reportRound(await run('now', syncNow), ROUND_TITLES)}
          >
            <RefreshCw aria-hidden className={isSyncing ? 'keep-motion animate-spin' : undefined} />
            {t('sync.status.syncNow')}
          </Button>
        </div>
        {children}
        <div>
          <KeyValueList
            columns={3}
            items={[
              { label: t('sync.status.fingerprint'), value: groupFingerprint ?? '—', mono: true },
              { label: t('sync.status.lastSynced'), value: lastSynced || t('sync.status.never') },
              { label: t('sync.status.version'), value: remoteVersion === null ? '—' : `v${remoteVersion}` },
            ]}
          />
          <p className="mt-2 text-caption text-muted">{t('sync.status.fingerprintHint')}</p>
        </div>
      </div>
      <div className="flex justify-end px-4 py-3">
        <Button size="sm" variant="danger-soft" onClick={onLeave}>
          <LogOut aria-hidden />
          {t('sync.leave.action')}
        </Button>
      </div>
    </SettingsSection>
  );
}
