// The route that a service takes now, how it is doing, and its test.
import { Network, TriangleAlert } from 'lucide-react';
import type { NetworkProfile } from '../../../../../shared/privacy/network-profile';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { ProfileTypeIcon } from '../../../../kit/icons/profile-type-icon';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { endpointText, proxyTypeLabel } from '../../../../logic/formatters/network';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { testNetworkProfile } from '../network-actions';
import { useNetworkErrorText } from '../network-error-text';
import { IconTile, ProfileState } from '../profile-marks';
import { TestButton, useConnectionTest } from '../test-button';
import { TestOutcomeView } from '../test-results';

/**
 * Two sources can report trouble here, independently of each other: the live status in the store,
 * and the outcome of a test started with the button. Both boxes may therefore stand below the row
 * at once. Where endpointText gives an empty text, the type of the proxy takes its place.
 */
function ThroughProfile({ profile }: { profile: NetworkProfile }) {
  const { t } = useTranslator();
  const errorText = useNetworkErrorText();
  // Undefined while the store has no entry for this profile; then neither a state nor a problem is
  // shown.
  const status = useAppStore(({ networkStatuses }) => networkStatuses[profile.id]);
  // The outcome lives in this component only and is gone once it unmounts.
  const test = useConnectionTest();
  return (
    <div className="flex flex-col gap-3 p-4">
      <div className="flex items-center gap-3">
        <IconTile>
          <ProfileTypeIcon type={profile.type} />
        </IconTile>
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium text-body-sm">
            {t('serviceSettings.networkEffective', { name: profile.name })}
          </p>
          <p className="flex flex-wrap gap-x-3 text-caption text-muted">
            <span className="truncate font-mono">{endpointText(profile) || proxyTypeLabel(profile.type)}</span>
            {status && <ProfileState status={status} />}
          </p>
        </div>
        <TestButton
          label={t('network.editor.test')}
          isRunning={test.isRunning}
          onClick={() => void test.run(() => testNetworkProfile(profile.id))}
        />
      </div>
      {status?.error && (
        <Callout tone="danger">{t('serviceSettings.networkProblem', { error: errorText(status.error) })}</Callout>
      )}
      {test.outcome && <TestOutcomeView outcome={test.outcome} />}
    </div>
  );
}

/**
 * Tells two cases apart: a profile is wanted but no longer found, or none is wanted and the
 * service uses the system's network.
 */
function WithoutProfile({ isMissing }: { isMissing: boolean }) {
  const { t } = useTranslator();
  return (
    <div className="flex items-center gap-3 p-4">
      <IconTile>{isMissing ? <TriangleAlert aria-hidden className="text-danger" /> : <Network aria-hidden />}</IconTile>
      <div>
        <p className="font-medium text-body-sm">
          {t(isMissing ? 'serviceSettings.networkMissingTitle' : 'network.system')}
        </p>
        <p className="text-caption text-muted">
          {t(isMissing ? 'serviceSettings.networkMissingBody' : 'serviceSettings.networkNone')}
        </p>
      </div>
    </div>
  );
}

/**
 * A found profile wins, and isMissing matters only without one. The key remounts ThroughProfile
 * when the profile changes; otherwise the test outcome of the former profile would stand under the
 * name of the new one.
 */
export function RouteCard({ profile, isMissing }: { profile: NetworkProfile | undefined; isMissing: boolean }) {
  const { t } = useTranslator();
  // The same setting that the switch in the protection tab changes; it holds for the whole app,
  // not for this service.
  const isProtected = useAppStore(({ settings }) => settings.privacy.webrtcProtection);
  // Translated first, because the word for on or off is then put into another translated sentence.
  const state = t(isProtected ? 'serviceSettings.networkWebrtcOn' : 'serviceSettings.networkWebrtcOff');
  return (
    <SettingsSection>
      {profile ? <ThroughProfile key={profile.id} profile={profile} /> : <WithoutProfile isMissing={isMissing} />}
      <div className="flex items-center justify-between gap-3 py-2 pr-2 pl-4 text-caption text-muted">
        {t('serviceSettings.networkWebrtc', { state })}
        <Button size="xs" variant="ghost" onClick={() => openSettingsAt('network')}>
          {t('serviceSettings.networkManage')}
        </Button>
      </div>
    </SettingsSection>
  );
}
