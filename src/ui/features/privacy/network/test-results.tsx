// What a connection test has found.
import { CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import type { NetworkProblem, ProfileTestResult } from '../../../../shared/privacy/network-profile';
import { Callout } from '../../../kit/controls/callout';
import { cn } from '../../../kit/controls/class-names';
import { Disclosure } from '../../../kit/controls/disclosure';
import { TONE_BOX } from '../../../kit/controls/tone';
import { countryFlag, latencyGrade, regionName } from '../../../logic/formatters/network';
import { useNow } from '../../../texts/clocks';
import { formatRelative } from '../../../texts/time-format';
import { useTranslator } from '../../../texts/ui-translator';
import type { TestOutcome } from './network-actions';
import { useNetworkErrorText } from './network-error-text';

/**
 * The left auto margin pushes the time to the far end of the flex row it is put into, in the
 * success heading as in the error title.
 */
export function TestedAt({ time }: { time: string }) {
  const { t, lang } = useTranslator();
  const ago = formatRelative(time, useNow(), lang, t('time.justNow'));
  return (
    <span className="ml-auto font-normal text-caption text-muted">{t('network.test.testedAt', { time: ago })}</span>
  );
}

/**
 * The readable text comes from errorText, and the bare code waits in a part that unfolds. The code
 * can be selected, so that a user can copy it.
 */
export function NetworkErrorBox({ error, title, meta }: { error: NetworkProblem; title: string; meta?: ReactNode }) {
  const { t } = useTranslator();
  const errorText = useNetworkErrorText();
  return (
    <Callout
      tone="danger"
      live
      testId="network-error"
      title={
        <span className="flex items-baseline gap-3">
          {title}
          {meta}
        </span>
      }
    >
      {errorText(error)}
      <Disclosure
        summary={<span className="font-normal text-caption">{t('network.technicalDetails')}</span>}
        className="mt-1"
      >
        <code className="select-text font-mono text-caption">{t('network.errorCode', { code: error.code })}</code>
      </Disclosure>
    </Callout>
  );
}

const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <span className="flex items-baseline gap-1.5">
    <span className="text-caption text-muted">{label}</span>
    {children}
  </span>
);

/**
 * Shows a test that did run. A failure goes to NetworkErrorBox, with the code 'unknown' if the
 * result names no error, so the box always has something to explain.
 */
export function TestResultView({
  result: { ok, ip, country, latencyMs, error, testedAt },
}: {
  result: ProfileTestResult;
}) {
  const { t, lang } = useTranslator();
  // Made before the branch because success and failure both show it.
  const meta = <TestedAt time={testedAt} />;
  if (!ok)
    return (
      <NetworkErrorBox error={error ?? { code: 'unknown', message: '' }} title={t('network.test.failed')} meta={meta} />
    );
  // Only a good or a slow grade gets a colour, and a slow one also a tooltip; any other grade
  // keeps the normal text colour.
  const grade = latencyGrade(latencyMs);
  // Each fact may be absent by itself: the address and the latency then become a dash, the country
  // a text. Latency is compared with null, so 0 would still print as a number, and 41.6 is shown
  // as 42.
  return (
    <div
      role="status"
      className={cn('flex flex-col gap-1 rounded-lg border px-3.5 py-2.5 text-body-sm', TONE_BOX.success)}
    >
      <p className="flex items-center gap-2 font-medium">
        <CircleCheck aria-hidden className="size-4 text-success" />
        {t('network.test.ok')}
        {meta}
      </p>
      <p className="flex flex-wrap gap-x-5 pl-6">
        <Fact label={t('network.test.ip')}>
          <span className="select-text font-mono">{ip ?? '—'}</span>
        </Fact>
        <Fact label={t('network.test.country')}>
          {country ? `${countryFlag(country)} ${regionName(country, lang)}` : t('network.test.unknownCountry')}
        </Fact>
        <Fact label={t('network.test.latency')}>
          <span
            className={cn(grade === 'good' && 'text-success', grade === 'slow' && 'text-warning')}
            title={grade === 'slow' ? t('network.test.slow') : undefined}
          >
            {latencyMs === null ? '—' : t('network.test.latencyValue', { ms: Math.round(latencyMs) })}
          </span>
        </Fact>
      </p>
    </div>
  );
}

/** Also of a test that the core refused to run. */
export function TestOutcomeView({ outcome }: { outcome: TestOutcome }) {
  // There are two levels of failure. outcome.ok only says that the test was carried out; the ok
  // inside its value says whether the connection worked, so a failed connection still goes to
  // TestResultView. A refused test has no result, only an error that is shown as it stands.
  const { t } = useTranslator();
  if (outcome.ok) return <TestResultView result={outcome.value} />;
  return (
    <Callout tone="danger" live title={t('network.test.failed')}>
      {outcome.error}
    </Callout>
  );
}
