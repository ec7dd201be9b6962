// Says in the title bar that something is shared, and holds the ways to end it.
import { Square } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { DropdownMenu } from '../../../../kit/controls/dropdown-menu';
import { MenuItem, MenuLabel, MenuSeparator } from '../../../../kit/controls/menu';
import { StatusDot } from '../../../../kit/settings-widgets/status-dot';
import { useNow } from '../../../../texts/clocks';
import { elapsedClock } from '../../../../texts/time-format';
import { shareServiceName, stopScreenShare, useScreenShares } from '../screen-share-status';
import { useScreenShareTranslator } from '../screen-share-translator';

/**
 * Puts a menu into the title bar while at least one share runs, with an entry to end each and,
 * from two shares on, one to end all. The check is a component of its own, so the clock that ticks
 * each second runs only while the menu is mounted.
 */
export const ShareTitlebarItem = () => (useScreenShares().length > 0 ? <ShareMenu /> : null);

function ShareMenu() {
  const { t, tp } = useScreenShareTranslator();
  const shares = useScreenShares();
  // One clock serves the button and all entries, so their times move together.
  const now = useNow(1_000);
  // The clock ticks once a second and can lag behind a fresh share: 10,000 less a start of 10,400
  // is -400, which becomes 0. Without a first share the start defaults to now, which gives 0 as
  // well.
  const elapsed = (startedAt = now) => elapsedClock(Math.max(0, now - startedAt));
  return (
    <DropdownMenu
      align="end"
      trigger={
        <Button
          variant="ghost"
          size="xs"
          className="no-drag gap-2"
          title={t('titlebar.label')}
          aria-label={tp('titlebar.menuLabel', shares.length)}
        >
          <StatusDot tone="danger" pulse />
          <span className="max-[1100px]:hidden">{t('titlebar.label')}</span>
          <span className="tabular-nums">{elapsed(shares[0]?.startedAt)}</span>
        </Button>
      }
    >
      <MenuLabel>{t('titlebar.label')}</MenuLabel>
      {shares.map((share) => (
        <MenuItem
          key={share.shareId}
          destructive
          icon={<Square aria-hidden />}
          hint={elapsed(share.startedAt)}
          onSelect={() => void stopScreenShare(share.shareId)}
        >
          {t('titlebar.stopOne', { service: shareServiceName(share) })}
        </MenuItem>
      ))}
      {shares.length > 1 && (
        <>
          <MenuSeparator />
          <MenuItem destructive icon={<Square aria-hidden />} onSelect={() => void stopScreenShare('all')}>
            {t('titlebar.stopAll')}
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  );
}
