// How the link of a paired computer is doing, and the ways to mend or end it.
import { ExternalLink, RefreshCw, Unplug } from 'lucide-react';
import { useState } from 'react';
import type { HubStatus } from '../../../../shared/online/hub-status';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { Disclosure } from '../../../kit/controls/disclosure';
import { InfoTip } from '../../../kit/controls/info-tip';
import { TONE_TEXT } from '../../../kit/controls/tone';
import { ConfirmDialog } from '../../../kit/dialogs/confirm-dialog';
import { HubOrb } from '../../../kit/icons/hub-orb';
import { hubConnectionTone } from '../../../kit/icons/status-badge';
import { KeyValueList } from '../../../kit/settings-widgets/key-value-list';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { reconnectHub, unpairHub } from '../../../logic/actions/core-requests';
import { useAppStore } from '../../../state/store/app-store';
import { useNow } from '../../../texts/clocks';
import { formatCountdown, formatDate, formatRelative, formatTimeOrDate } from '../../../texts/time-format';
import { useTranslator } from '../../../texts/ui-translator';
import { PortalButton } from '../../online/account/portal-button';

/**
 * Shows the state of the link, a few facts about it and the buttons that fit that state.
 * `ConnectionCard` reads the hub status and the clock once and hands both to `ConnectionState` and
 * `useConnectionTime`, so all times on the card are reckoned from the same moment. The buttons
 * only send requests, and what comes of them is seen when the hub status in the store changes. The
 * dash stands in for facts that are absent.
 */
const MISSING = '—';

export function ConnectionCard() {
  const { t, lang } = useTranslator();
  const hub = useAppStore((state) => state.hub);
  const { connection, device } = hub;
  // The clock gets the shorter interval while disconnected, because the countdown to the next try
  // has to move every second. The other states show no countdown.
  const now = useNow(connection === 'disconnected' ? 1_000 : 15_000);
  const [isAsking, setIsAsking] = useState(false);
  // `||` instead of `??` lets an empty string end up as the dash too. The last entry calls a hook,
  // so this list must be built on every render and not behind a condition.
  const facts = [
    { label: t('settings.ai.device'), value: device?.name || MISSING },
    { label: t('settings.ai.pairedAt'), value: formatDate(device?.pairedAt, lang, true) || MISSING },
    useConnectionTime(hub, now),
  ];
  // Only a leading http or https is cut off for display, and an address with another scheme is
  // shown whole.
  const details = [
    { label: t('settings.ai.user'), value: device?.userRef || MISSING, mono: true },
    { label: t('settings.ai.hubUrl'), value: hub.hubUrl.replace(/^https?:\/\//, '') || MISSING, mono: true },
  ];
  // Unpairing is offered in every state, but runs only after the dialog is confirmed.
  // `disconnected` and `replaced` share one button and one request, and only the label differs.
  // While connected, the portal button is there instead. A device with an `accountId` gets its own
  // wording in the dialog.
  return (
    <SettingsSection>
      <ConnectionState hub={hub} now={now} />
      <div className="px-4 py-3">
        <KeyValueList items={facts} columns={3} />
      </div>
      <Disclosure summary={t('settings.ai.techDetails')} className="px-2 py-1">
        <div className="px-2 pt-1 pb-2">
          <KeyValueList items={details} />
        </div>
      </Disclosure>
      <div className="flex flex-wrap justify-end gap-2 px-4 py-3">
        <Button size="sm" variant="danger-soft" onClick={() => setIsAsking(true)}>
          <Unplug aria-hidden />
          {t('settings.ai.unpair')}
        </Button>
        {connection === 'connected' && (
          <PortalButton page="ai">
            {t('settings.ai.connectAssistant')}
            <ExternalLink aria-hidden />
          </PortalButton>
        )}
        {(connection === 'disconnected' || connection === 'replaced') && (
          <Button size="sm" variant="primary" onClick={() => void reconnectHub()}>
            <RefreshCw aria-hidden />
            {t(connection === 'replaced' ? 'settings.ai.takeOver' : 'settings.ai.reconnect')}
          </Button>
        )}
      </div>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('settings.ai.unpairTitle')}
        description={t(device?.accountId ? 'settings.ai.unpairBodySignedIn' : 'settings.ai.unpairBody')}
        confirmLabel={t('settings.ai.unpairConfirm')}
        onConfirm={unpairHub}
      />
    </SettingsSection>
  );
}

/**
 * Picks the one time that says most about the link. A paused link counts as up, so it shows since
 * when it has been connected, and the other states show since when it has been down.
 */
function useConnectionTime({ connection, lastConnectedAt, disconnectedAt }: HubStatus, now: number) {
  const { t, lang } = useTranslator();
  const isUp = connection === 'connected' || connection === 'paused';
  const since = isUp ? lastConnectedAt : disconnectedAt;
  if (since) {
    const label = t(isUp ? 'settings.ai.connectedSince' : 'settings.ai.disconnectedSince');
    return { label, value: formatTimeOrDate(since, now, lang) || MISSING };
  }
  // Reached when the chosen time is absent. A link that is down with no `disconnectedAt` but a
  // known `lastConnectedAt` then shows how long ago it was last connected, and "never" if there is
  // no text for that either.
  const value = formatRelative(lastConnectedAt, now, lang, t('time.justNow')) || t('settings.ai.never');
  return { label: t('settings.ai.lastConnected'), value };
}

function ConnectionState({ hub: { connection, nextRetryAt, lastError }, now }: { hub: HubStatus; now: number }) {
  const { t, lang } = useTranslator();
  const tone = hubConnectionTone[connection];
  // Title and explanation are looked up by the name of the state, so a new connection state needs
  // a text under both `hub.short` and `hub.long`.
  const title = t(`hub.short.${connection}`);
  const explanation = t(`hub.long.${connection}`);
  // These two explanations are too long for a line.
  const inShort =
    (connection === 'paused' && t('settings.ai.statusPaused')) ||
    (connection === 'replaced' && t('settings.ai.statusReplaced'));
  // The retry time and the last error are shown in this state only, so values left in the status
  // do not appear beside a working link. A retry 5 seconds ahead of `now` shows the countdown. One
  // that is due or past shows the "now" text, as does a date that cannot be parsed.
  const isLost = connection === 'disconnected';
  return (
    <div className="flex items-start gap-4 p-4">
      <HubOrb connection={connection} size={44} />
      <div className="min-w-0 flex-1">
        <p className="text-caption text-muted">{t('settings.ai.connectionStatus')}</p>
        <div className="flex items-center gap-1">
          <p role="status" className={cn('font-semibold text-subtitle', tone !== 'accent' && TONE_TEXT[tone])}>
            {title}
          </p>
          {inShort && <InfoTip label={title} content={explanation} />}
        </div>
        <p className="text-body-sm text-muted">{inShort || explanation}</p>
        {isLost && nextRetryAt && (
          <p className="mt-1 text-caption text-muted tabular-nums">
            {Date.parse(nextRetryAt) > now
              ? t('hub.retryIn', { time: formatCountdown(nextRetryAt, now, lang) })
              : t('hub.retryNow')}
          </p>
        )}
        {isLost && lastError && <p className="text-caption text-warning">{lastError}</p>}
      </div>
    </div>
  );
}
