// Tells the user once that technical reports are sent, and where to turn them off.
import { ShieldCheck } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../kit/controls/button';
import { InlineBanner } from '../../kit/controls/inline-banner';
import { updateSettings } from '../../logic/actions/settings';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { getBridge } from '../../state/bridge/bridge';
import { diagnosticsResource } from '../../state/live-resources/diagnostics-status';
import { useAppStore } from '../../state/store/app-store';
import { createUiStore } from '../../state/store/ui-store';
import { useTranslator } from '../../texts/ui-translator';

/** The core holds the first reports back until then. A window in the tray shows nobody anything. */
function tellWhenShown(): () => void {
  const bridge = getBridge();
  // A hidden window sends nothing. The listener stays, so the message goes out when the window is
  // next shown, and again at each later showing while the banner is up.
  const tell = (isWindowShown: boolean) => isWindowShown && bridge.send('diagnostics:noticeShown');
  // Subscribed before the question below is asked, so that a window shown between the two is not
  // missed.
  const end = bridge.on('window:shownChanged', tell);
  bridge.invoke('window:isShown').then(tell, () => {}); // then the next event tells
  return end;
}

/** Holds also when the setting cannot be saved. */
const useSeenInThisPage = createUiStore({ isSeen: false });

/**
 * The page's own flag is set first and hides the banner at once. The save runs on without being
 * awaited.
 */
function markTelemetryNoticeSeen() {
  useSeenInThisPage.setState({ isSeen: true });
  void updateSettings({ diagnostics: { telemetryNoticeSeen: true } });
}

/**
 * Going to the switch counts as having seen the notice, just like dismissing it.
 */
function openPrivacySettings() {
  markTelemetryNoticeSeen();
  openSettingsAt('privacy', 'privacy.telemetry');
}

export function TelemetryNotice() {
  const { t } = useTranslator();
  // Nothing is due before the store is ready. Missing `diagnostics` settings count as not seen.
  const isDue = useAppStore(({ phase, settings }) => phase === 'ready' && !settings.diagnostics?.telemetryNoticeSeen);
  const isSeen = useSeenInThisPage((state) => state.isSeen);
  // Stays undefined until the status is known, and the strict comparison below then keeps the
  // banner away.
  const isReporting = diagnosticsResource.use(({ data }) => data?.available && data.enabled);
  const isShown = isDue && !isSeen && isReporting === true;
  // Stands above the early return because hooks must run on every render. When the banner goes,
  // the returned `end` stops the listener.
  useEffect(() => (isShown ? tellWhenShown() : undefined), [isShown]);
  if (!isShown) return null;
  return (
    <InlineBanner
      testId="telemetry-notice"
      icon={<ShieldCheck aria-hidden />}
      actions={
        <>
          <Button size="xs" onClick={openPrivacySettings}>
            {t('diagnostics.telemetry.noticeAction')}
          </Button>
          <Button size="xs" variant="primary" onClick={markTelemetryNoticeSeen}>
            {t('diagnostics.telemetry.noticeDismiss')}
          </Button>
        </>
      }
    >
      <span className="font-semibold">{t('diagnostics.telemetry.notice')}</span>{' '}
      <span className="text-muted">{t('diagnostics.telemetry.noticeBody')}</span>
    </InlineBanner>
  );
}
