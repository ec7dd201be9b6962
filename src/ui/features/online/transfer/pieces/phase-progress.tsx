// How far a transfer is.
import { isTransferPhaseActive, type TransferPhase } from '../../../../../shared/online/transfer-status';
import { cn } from '../../../../kit/controls/class-names';
import { ProgressBar } from '../../../../kit/controls/progress-bar';
import { formatBytes } from '../../../../logic/formatters/byte-sizes';
import { useTranslator } from '../../../../texts/ui-translator';
import { useTransferStore } from '../transfer-store';

/**
 * Draws a phase's label, its byte count and a bar, the bar only while the phase counts as active.
 * The phase comes from the caller, but the bytes come from the transfer store under the transfer's
 * key, so the two can be out of step for a moment.
 */
type TransferPhaseProgressProps = { phase: TransferPhase; transferKey: string; className?: string };

export function TransferPhaseProgress({ phase, transferKey, className }: TransferPhaseProgressProps) {
  const { t, lang } = useTranslator();
  const latest = useTransferStore(({ progress }) => progress[transferKey]);
  // Bytes reported for another phase are ignored, and a total of 0 never reaches the division. 50
  // of 200 bytes give the bar 0.25; without a usable event it gets null.
  const event = latest?.phase === phase && latest.bytesTotal > 0 ? latest : null;
  const label = t(`transfer.phase.${phase}`);
  return (
    <div className={cn('flex flex-col gap-1.5', className)}>
      <div className={cn('flex justify-between gap-3 text-caption', phase === 'failed' ? 'text-danger' : 'text-muted')}>
        <span>{label}</span>
        {event && (
          <span className="tabular-nums">{`${formatBytes(event.bytesDone, lang)} / ${formatBytes(event.bytesTotal, lang)}`}</span>
        )}
      </div>
      {isTransferPhaseActive(phase) && (
        <ProgressBar
          value={event && Math.min(1, event.bytesDone / event.bytesTotal)}
          label={label}
          tone={phase === 'cleaning_up' ? 'success' : 'accent'}
        />
      )}
    </div>
  );
}
