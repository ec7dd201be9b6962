// Says in the title bar that somebody watches, and leads to the settings.
import { Button } from '../../../../kit/controls/button';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { isActiveSession } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import { joinFacts } from '../session-texts';
import { useLiveViewBannerSessions } from './banner-sessions';
import { LiveMark } from './live-mark';

/**
 * Puts a small button in the title bar while there are sessions that may be shown, and opens the
 * general tab of the live view settings on click. It reads the same filtered list as the banners,
 * so the two appear and vanish together.
 */
export function LiveViewTitlebarChip() {
  const { t } = useLiveViewTranslator();
  const sessions = useLiveViewBannerSessions();
  if (sessions.length === 0) return null;
  // One active session is enough: with one active and two waiting, the chip shows the active text
  // and mark.
  const isActive = sessions.some(isActiveSession);
  // Narrow windows hide the visible text, so the tooltip and the button's label carry it as well.
  const label = t(isActive ? 'banner.active' : 'banner.pending');
  return (
    <Tooltip content={label} side="bottom">
      <Button
        variant="ghost"
        size="xs"
        className="no-drag gap-2"
        aria-label={joinFacts(label, t('palette.settings'))}
        onClick={() => openSettingsAt('liveView', undefined, { tab: 'general' })}
      >
        <LiveMark isActive={isActive} />
        <span className="max-[1100px]:hidden">{label}</span>
      </Button>
    </Tooltip>
  );
}
