// Calls that ring in services which are not on screen.
import { Phone, Video } from 'lucide-react';
import type { CallView } from '../../../../../shared/sharing/call-status';
import { Button } from '../../../../kit/controls/button';
import { InlineBanner } from '../../../../kit/controls/inline-banner';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { useCalls } from '../../../../state/live-resources/calls-status';
import { useServiceInFront } from '../../../../state/live-resources/team-status';
import { useCallsTranslator } from '../calls-translator';
import { callServiceName, openCall } from '../open-call';
import { CallsAnnouncer } from './calls-announcer';
import { bannerCalls, callsBannerStore, dismissCallBanner, incomingCallText } from './ringing-calls';

/**
 * Shows ringing calls as banners, with a way to open or hide them. The live call list, the service
 * in front and the hidden ids go through bannerCalls, and what it leaves becomes banners. Hiding a
 * banner writes its call id to callsBannerStore, which the region subscribes to, so the next
 * render drops it. The announcer gets the unfiltered list, since a call without a banner is still
 * spoken.
 */
const MAX_BANNERS = 2;

export function CallsBannerRegion() {
  const { t, tp } = useCallsTranslator();
  const calls = useCalls();
  const serviceInFront = useServiceInFront();
  const dismissed = callsBannerStore((state) => state.dismissed);
  // The cap comes after the filter, so hiding one banner lets the next call move up. With five
  // calls left here, two get banners and the line below them counts 5 - 2 = 3.
  const shown = bannerCalls(calls, serviceInFront, dismissed);
  // The announcer stands outside the length check: it has to stay mounted without banners to keep
  // its live region and its memory of known calls.
  return (
    <>
      <CallsAnnouncer calls={calls} />
      {shown.length > 0 && (
        <section aria-label={t('banner.region')} className="w-full shrink-0">
          {shown.slice(0, MAX_BANNERS).map((call) => (
            <CallBanner key={call.id} call={call} />
          ))}
          {shown.length > MAX_BANNERS && (
            <p className="border-line border-b px-4 py-1 text-caption text-muted">
              {tp('banner.more', shown.length - MAX_BANNERS)}
            </p>
          )}
        </section>
      )}
    </>
  );
}

function CallBanner({ call }: { call: CallView }) {
  const translator = useCallsTranslator();
  const { t } = translator;
  // While the call is being opened the button is disabled, so a second click cannot start another
  // openCall.
  const [running, run] = useRunning<'open'>();
  const service = callServiceName(call);
  // A call of unknown kind gets the phone icon too.
  const Icon = call.kind === 'video' ? Video : Phone;
  return (
    <InlineBanner
      tone="success"
      testId="call-banner"
      icon={
        <span className="flex animate-pulse">
          <Icon aria-hidden />
        </span>
      }
      actions={
        <Button
          variant="primary"
          size="xs"
          aria-label={t('banner.openLabel', { service })}
          disabled={running !== null}
          onClick={() => void run('open', () => openCall(call))}
        >
          {running ? <Spinner /> : <Phone aria-hidden />}
          {t('banner.open')}
        </Button>
      }
      onDismiss={() => dismissCallBanner(call.id)}
      dismissLabel={t('banner.dismissLabel', { service })}
    >
      <p className="truncate">
        <span className="font-semibold">{incomingCallText(translator, call)}</span>
        {[service, call.caller].map(
          (name) =>
            name && (
              <span key={name}>
                {' · '}
                <bdi>{name}</bdi>
              </span>
            ),
        )}
      </p>
    </InlineBanner>
  );
}
