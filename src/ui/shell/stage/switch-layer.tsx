// Draws a switch from one service to another over the content area: the old picture goes, the new one comes.
import { type CSSProperties, useEffect } from 'react';
import { cn } from '../../kit/controls/class-names';
import { getSwitchEngine, useSwitchView } from '../../logic/view-host/page-switch';
import { useTeamPanel } from '../../state/live-resources/team-status';
import { useAppStore } from '../../state/store/app-store';
import { canShowServicePage } from '../../state/store/selectors';
import { LoadingCard } from './loading-panel';
import { PICTURE_CLASS } from './picture-class';
import './switch-layer.css';

const MODIFIER_KEYS = ['Shift', 'Control', 'Alt', 'Meta', 'AltGraph'];
const finishNow = () => getSwitchEngine()?.finishNow();

/** Whoever already types does not want to watch an animation. */
function useFinishSwitchOnKey(isSwitching: boolean) {
  useEffect(() => {
    if (!isSwitching) return;
    const onKeyDown = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) => {
      if (!ctrlKey && !metaKey && !altKey && !MODIFIER_KEYS.includes(key)) finishNow();
    };
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [isSwitching]);
}

const Picture = ({ src, className }: { src: string; className: string }) => (
  <img
    src={src}
    alt=""
    aria-hidden
    draggable={false}
    decoding="sync"
    className={cn(PICTURE_CLASS, 'hv-switch-img', className)}
  />
);

export function SwitchLayer() {
  const view = useSwitchView();
  const { phase, seq, targetSeq, from, to, fromSrc, toSrc, prevToSrc, prevTargetSeq, card } = view;
  const isLocked = useAppStore((state) => state.lock.locked);
  const canShowFrom = useAppStore((state) => from !== null && canShowServicePage(state, from));
  const canShowTo = useAppStore((state) => to !== null && canShowServicePage(state, to));
  const isPanelOpen = useTeamPanel() !== null;
  useFinishSwitchOnKey(phase !== 'idle');

  if (phase === 'idle' || isLocked || isPanelOpen || (phase === 'prepare' && fromSrc === null)) return null;
  const isComing = phase === 'enter' || phase === 'settle';
  return (
    <div
      data-testid="switch-layer"
      data-phase={phase}
      data-motion={view.motion}
      data-kind={view.kind}
      data-start-blurred={view.startBlurred || undefined}
      data-target={to}
      data-card={card === 'hidden' ? undefined : card}
      className="hv-switch keep-motion absolute inset-0 overflow-hidden bg-canvas"
      style={{ '--hv-switch-leave': `${view.leaveMs}ms`, '--hv-switch-enter': `${view.enterMs}ms` } as CSSProperties}
      onPointerDown={finishNow}
    >
      {fromSrc !== null && canShowFrom && <Picture key={`from ${seq}`} src={fromSrc} className="hv-switch-from" />}
      {phase === 'enter' && prevToSrc !== null && (
        <Picture key={`to ${seq} ${prevTargetSeq}`} src={prevToSrc} className="hv-switch-to" />
      )}
      {isComing && toSrc !== null && canShowTo && (
        <Picture key={`to ${seq} ${targetSeq}`} src={toSrc} className="hv-switch-to" />
      )}
      {card !== 'hidden' && to !== null && (
        <div
          className="hv-switch-card absolute inset-0 flex items-center justify-center"
          onPointerDown={(event) => event.target !== event.currentTarget && event.stopPropagation()}
        >
          <LoadingCard serviceId={to} slow={view.slow} onReloaded={() => getSwitchEngine()?.reloaded()} />
        </div>
      )}
    </div>
  );
}
