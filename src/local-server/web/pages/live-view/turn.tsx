// Across the picture: whose turn it is while the viewer's keys and clicks do nothing, and when it is the viewer's again.
import { cn } from '../../../../ui/kit/controls/class-names';
import { texts, wordsFor } from '../texts/texts';
import type { ViewerState } from './session/viewer-state';

/** Null while the viewer may work, and where the picture itself says why not. */
export function turnOf({ status }: ViewerState): string | null {
  if (!status?.input_reason || status.input === 'off') return null;
  return wordsFor(texts.liveView.pauses, status.input_reason) ?? texts.liveView.pauses.neutral;
}

export function Turn({ state }: { state: ViewerState }) {
  const words = turnOf(state);
  if (words === null) return null;
  const isOwn = state.status!.input === 'on';
  return (
    <div className={cn('pointer-events-none absolute inset-0 flex flex-col justify-center', !isOwn && 'bg-black/40')}>
      <div role="status" className="bg-surface/90 px-5 py-3 text-center shadow-low" data-testid="live-view-turn">
        <p className="font-semibold text-headline">{words}</p>
        <p className="text-muted">{isOwn ? texts.liveView.mayBeLost : texts.liveView.wait}</p>
      </div>
    </div>
  );
}
