// Says in the title bar that there is a newer version, and restarts into it.
import { Download, Rocket, X } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { ProgressRing } from '../../../kit/controls/progress-ring';
import { Tooltip } from '../../../kit/controls/tooltip';
import { useAppStore } from '../../../state/store/app-store';
import { createUiStore } from '../../../state/store/ui-store';
import { installUpdate, markUpdateSeen, openUpdatesSettings } from './update-actions';
import { updatePillState, updateProgressPercent, useUpdatesTranslator } from './update-words';

/**
 * Holds keys of the form `${kind} ${version}`, as hide() adds them. With "available 0.6.0" in the
 * list, the pill comes back once that version is downloading, and again for a later version.
 */
const useHiddenPills = createUiStore<{ keys: readonly string[] }>({ keys: [] });

/**
 * The settings section calls this too, so putting the pill away also takes its part out of the
 * mark there.
 */
export const useUpdatePill = () => {
  const hidden = useHiddenPills(({ keys }) => keys);
  return useAppStore(({ update, settings }) => updatePillState(update, settings.updates.auto, hidden));
};

export function UpdatePill() {
  const { t } = useUpdatesTranslator();
  const status = useAppStore(({ update }) => update);
  const kind = useUpdatePill();
  const { version } = status;
  // This return has to stay below the hooks, which React needs in the same order at each render.
  if (!kind || !version) return null;
  const progress = updateProgressPercent(status);
  const label = t(`pill.${kind}`, { version, progress });
  // Serves as tooltip and accessible name, since the visible text shrinks to the bare version or
  // the short progress below 1200 px.
  const fullLabel =
    kind === 'ready'
      ? t('pill.restartLabel', { version })
      : kind === 'downloading'
        ? t('pill.downloadingLabel', { version, progress })
        : label;

  function hide() {
    // A ready pill goes away through markUpdateSeen, because updatePillState compares a downloaded
    // version with seenVersion and ignores the hidden keys. The `!` holds since hide() is
    // reachable only from markup behind the null check.
    if (kind === 'ready') markUpdateSeen(version!);
    else useHiddenPills.setState(({ keys }) => ({ keys: [...keys, `${kind} ${version}`] }));
  }
  return (
    <span className="no-drag flex items-center" data-testid="update-pill">
      <Tooltip content={fullLabel} side="bottom">
        <Button
          variant="ghost"
          size="xs"
          aria-label={fullLabel}
          className="text-accent-text"
          onClick={() => (kind === 'ready' ? void installUpdate() : openUpdatesSettings())}
        >
          {kind === 'ready' && <Rocket aria-hidden />}
          {kind === 'downloading' && <ProgressRing value={progress / 100} size={14} />}
          {kind === 'available' && <Download aria-hidden />}
          <span className="max-[1199px]:hidden">{label}</span>
          <span className="min-[1200px]:hidden">
            {kind === 'downloading' ? t('pill.downloadingShort', { progress }) : version}
          </span>
        </Button>
      </Tooltip>
      <Button variant="ghost" size="icon-xs" aria-label={t('pill.dismiss')} onClick={hide}>
        <X aria-hidden />
      </Button>
    </span>
  );
}
