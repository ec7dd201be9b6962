// Says in the title bar that the user is in a call, and leads back to it.
import { Phone } from 'lucide-react';
import type { CallView } from '../../../../../shared/sharing/call-status';
import { Button } from '../../../../kit/controls/button';
import { DropdownMenu } from '../../../../kit/controls/dropdown-menu';
import { MenuItem, MenuLabel } from '../../../../kit/controls/menu';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { useCalls } from '../../../../state/live-resources/calls-status';
import { useNow } from '../../../../texts/clocks';
import { elapsedClock } from '../../../../texts/time-format';
import { useCallsTranslator } from '../calls-translator';
import { callServiceName, openCall } from '../open-call';

/**
 * Shows the active calls as a chip with a way back to them. The live list is narrowed to active
 * calls, and their number picks the form: nothing for none, a button with a running clock for one,
 * a menu with a clock per entry for more. Both forms take their time from useElapsed and hand the
 * chosen call to openCall.
 */
export function CallsTitlebarChip() {
  const active = useCalls().filter(({ state }) => state === 'active');
  if (active.length === 0) return null;
  return active.length === 1 ? <OneCall call={active[0]!} /> : <CallsMenu calls={active} />;
}

/** The time runs only while a call is shown. */
const useElapsed = () => {
  // The hook sits in the components that draw a call and not in the chip itself, so no timer is
  // asked for when there is no active call.
  const now = useNow(1_000);
  // A start of zero or less counts as not known and gives a clock at zero. The clock moves in
  // steps, so a call may have begun after the last one; the clamp keeps that from turning
  // negative. A start 61,000 ms before now reads 1:01.
  return ({ since }: CallView) => elapsedClock(since > 0 ? Math.max(0, now - since) : 0);
};

function OneCall({ call }: { call: CallView }) {
  const { t } = useCallsTranslator();
  // The hook returns a function, which is applied to the call at once.
  const time = useElapsed()(call);
  const service = callServiceName(call);
  return (
    <Tooltip content={t('titlebar.active')} side="bottom">
      <Button
        variant="ghost"
        size="xs"
        className="no-drag gap-2"
        aria-label={t('titlebar.label', { service, time })}
        onClick={() => void openCall(call)}
      >
        <Phone aria-hidden className="text-success" />
        <span className="max-w-50 truncate max-[1100px]:hidden">
          {t('titlebar.active')}
          {' · '}
          <bdi>{service}</bdi>
        </span>
        <span className="tabular-nums">{time}</span>
      </Button>
    </Tooltip>
  );
}

function CallsMenu({ calls }: { calls: readonly CallView[] }) {
  const { t, tp } = useCallsTranslator();
  // Called one time above the loop, because a hook may not run inside map. The function it returns
  // is plain, so the entries can share it and measure against the same moment.
  const elapsed = useElapsed();
  return (
    <DropdownMenu
      align="end"
      trigger={
        <Button
          variant="ghost"
          size="xs"
          className="no-drag gap-2"
          title={t('titlebar.active')}
          aria-label={tp('titlebar.menuLabel', calls.length)}
        >
          <Phone aria-hidden className="text-success" />
          <span className="max-[1100px]:hidden">{t('titlebar.active')}</span>
          <span className="tabular-nums">{calls.length}</span>
        </Button>
      }
    >
      <MenuLabel>{t('titlebar.active')}</MenuLabel>
      {calls.map((call) => (
        <MenuItem key={call.id} icon={<Phone aria-hidden />} onSelect={() => void openCall(call)}>
          {t('titlebar.openOne', { service: callServiceName(call), time: elapsed(call) })}
        </MenuItem>
      ))}
    </DropdownMenu>
  );
}
