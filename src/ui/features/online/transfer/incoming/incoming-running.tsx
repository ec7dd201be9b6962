// Follows an import step by step.
import { Check } from 'lucide-react';
import { type IncomingTransfer, isTransferPhaseActive } from '../../../../../shared/online/transfer-status';
import { cn } from '../../../../kit/controls/class-names';
import { Spinner } from '../../../../kit/controls/spinner';
import { TONE_BOX } from '../../../../kit/controls/tone';
import { useTranslator } from '../../../../texts/ui-translator';
import { TransferPhaseProgress } from '../pieces/phase-progress';
import { useTransferStore } from '../transfer-store';
import { IncomingFrame } from './incoming-frame';

/**
 * Shows an import as three ordered steps, with the progress of the current phase below. The phase
 * comes from two sources, the pushed progress and the list entry given as a prop, and the first
 * active one wins. The position in this array decides which steps are ticked, so its order must be
 * the order in which the import runs.
 */
const INCOMING_STEPS = ['downloading', 'decrypting', 'importing'] as const;

export function IncomingRunning({ transfer: { id, from, phase: listedPhase } }: { transfer: IncomingTransfer }) {
  const { t } = useTranslator();
  const pushedPhase = useTransferStore(({ progress }) => progress[id]?.phase);
  // Pushed before listed, as the list may lag behind. With nothing pushed and `decrypting` listed,
  // the result is `decrypting`. A phase that is not active is passed over.
  const phase = [pushedPhase, listedPhase].find(isTransferPhaseActive) ?? 'downloading';
  // An active phase that is none of the three steps gives -1, which is raised to 0, the first
  // step. `importing` gives 2, so two steps are ticked and the third is marked as current.
  const current = Math.max(0, INCOMING_STEPS.indexOf(phase as (typeof INCOMING_STEPS)[number]));
  return (
    <IncomingFrame
      tone="accent"
      icon={<Spinner />}
      title={t('transfer.incoming.running', { name: from.name })}
      description={t('transfer.incoming.runningBody')}
    >
      <ol aria-label={t('transfer.incoming.steps')} className="grid grid-cols-3 gap-2">
        {INCOMING_STEPS.map((step, place) => (
          <li
            key={step}
            aria-current={place === current ? 'step' : undefined}
            className={cn(
              'flex items-center gap-2 rounded-lg border px-3 py-2.5 text-body-sm',
              TONE_BOX[place === current ? 'accent' : 'neutral'],
            )}
          >
            {place < current ? (
              <Check aria-hidden className="size-4 text-success" />
            ) : (
              <span className="w-4 text-center font-semibold">{place + 1}</span>
            )}
            {t(`transfer.phase.${step}`)}
          </li>
        ))}
      </ol>
      <TransferPhaseProgress phase={phase} transferKey={id} />
      <p className="text-caption text-muted">{t('transfer.incoming.backgroundHint')}</p>
    </IncomingFrame>
  );
}
