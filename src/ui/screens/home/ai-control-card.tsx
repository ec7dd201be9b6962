// The link to the assistant: how it is doing and what the assistant may do.
import { useShallow } from 'zustand/react/shallow';
import { Button } from '../../kit/controls/button';
import { cn } from '../../kit/controls/class-names';
import { HubOrb } from '../../kit/icons/hub-orb';
import { type BadgeTone, hubConnectionTone } from '../../kit/icons/status-badge';
import { countActivityToday } from '../../logic/model/activity-labels';
import { isHubLinked } from '../../logic/model/hub-pairing';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../state/store/app-store';
import { useNow } from '../../texts/clocks';
import { useTranslator } from '../../texts/ui-translator';
import { CARD_CLASS } from './home-blocks';

/**
 * Sums up the link to the assistant on one card: its state, the connected device, today's commands
 * and how many services it may read or send in. All of it comes from the store, and the connection
 * state picks the orb, the colour and the texts. Whether the hub counts as linked decides between
 * the figures with a plain button and an explanation with a prominent one that leads to the
 * connection tab. A tone without a colour here leaves the state text in its normal colour.
 */
const STATE_COLORS: Partial<Record<BadgeTone, string>> = {
  success: 'text-success',
  warning: 'text-warning',
  danger: 'text-danger',
};

export function AiControlCard() {
  const { t, tp } = useTranslator();
  const now = useNow(60_000);
  const connection = useAppStore(({ hub }) => hub.connection);
  const deviceName = useAppStore(({ hub }) => hub.device?.name);
  // The time goes into the selector along with the activity, so a newer time can change the count
  // without new activity.
  const commandsToday = useAppStore(({ activity }) => countActivityToday(activity, now));
  // The selector builds a new object on each run; useShallow compares the two numbers instead, so
  // other store changes do not cause a render. A service that allows both is counted in each
  // number, so their sum only serves to tell none from some.
  const { read, send } = useAppStore(
    useShallow(({ services }) => ({
      read: services.filter(({ ai }) => ai.read).length,
      send: services.filter(({ ai }) => ai.send).length,
    })),
  );
  // Figures also need a device name. When linked without one, the card shows the long state text
  // but keeps the button for an existing link.
  const isLinked = isHubLinked({ connection });
  return (
    <section className={cn(CARD_CLASS, 'flex flex-col items-start')} data-testid="ai-card">
      <div className="flex w-full items-center gap-3">
        <HubOrb connection={connection} size={38} />
        <div className="min-w-0">
          <h3 className="text-caption text-muted">{t('home.aiTitle')}</h3>
          <p className={cn('truncate font-semibold text-subtitle', STATE_COLORS[hubConnectionTone[connection]])}>
            {t(`hub.short.${connection}`)}
          </p>
        </div>
      </div>
      <p className="mt-2.5 line-clamp-2 text-body-sm text-muted">
        {isLinked && deviceName
          ? `${deviceName} · ${tp('home.aiCommandsToday', commandsToday)}`
          : t(`hub.long.${connection}`)}
      </p>
      {isLinked && deviceName && (
        <p className="text-body-sm text-muted">
          {read + send > 0 ? t('home.aiSummary', { read, send }) : t('home.aiSummaryNone')}
        </p>
      )}
      <div className="mt-auto pt-3.5">
        {isLinked ? (
          <Button size="sm" onClick={() => openSettingsAt('ai')}>
            {t('home.aiOpen')}
          </Button>
        ) : (
          <Button variant="primary" size="sm" onClick={() => openSettingsAt('ai', undefined, { tab: 'connection' })}>
            {t('home.aiConnect')}
          </Button>
        )}
      </div>
    </section>
  );
}
