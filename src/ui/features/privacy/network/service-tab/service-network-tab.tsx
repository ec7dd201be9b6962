// Which way one service takes to the internet.
import { Plus, ShieldCheck, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import type { ServiceInstance } from '../../../../../shared/services/service';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { SelectField, type SelectOption } from '../../../../kit/controls/select-field';
import { SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { updateService } from '../../../../logic/actions/services';
import { endpointText, proxyTypeLabel } from '../../../../logic/formatters/network';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import type { ProfileEditorRequest } from '../editor/profile-draft';
import { ProfileEditor } from '../editor/profile-editor';
import { profileOption } from '../profile-marks';
import { FreshStartNotice } from './fresh-start-notice';
import { RouteCard } from './route-card';

/**
 * Stand among the profile ids as values of the select, so they must never equal a real id.
 * onChange turns this one into null before it is saved.
 */
const FOLLOW_DEFAULT = '__default__';
const NEW_PROFILE = '__new__';

/**
 * The route is worked out anew on each render from the service, the default and the list of
 * profiles. Only the open editor, the open select and the memory of a direct start are local
 * state.
 */
export function ServiceNetworkTab({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const profiles = useAppStore((state) => state.networkProfiles);
  const defaultId = useAppStore(({ settings }) => settings.network.defaultProfileId);
  // Null keeps the editor closed, while a request whose profile is null asks for a new profile.
  const [request, setRequest] = useState<ProfileEditorRequest | null>(null);
  // Held here rather than in the select, so that the button in the warning can open the list too.
  const [isChoosing, setIsChoosing] = useState(false);
  // Stays true until the notice is answered, although the route itself has changed by then.
  const [wasDirect, setWasDirect] = useState(false);

  const find = (profileId: string | null) => profiles.find(({ id }) => id === profileId);
  const ownId = service.networkProfileId;
  // Null on the service means "follow the default", not "direct". With the default 'a', a service
  // without its own id takes 'a', and one with 'b' takes 'b'.
  const wantedId = ownId ?? defaultId;
  const effective = find(wantedId);
  // Having no wanted id is a valid choice; only an id without a profile counts as missing.
  const isMissing = wantedId !== null && !effective;

  // wantedId still holds the route from before the change, which is why it can tell here that the
  // service went without a profile.
  function choose(networkProfileId: string | null) {
    if (wantedId === null) setWasDirect(true);
    void updateService(service.id, { networkProfileId });
  }

  const missing = t('serviceSettings.networkMissingOption');
  // Three cases: no default, a default that is found, and a default whose profile is gone.
  const defaultName = defaultId === null ? t('network.systemShort') : (find(defaultId)?.name ?? missing);
  // The disabled first option gives the select something to show for the service's own lost id. If
  // it is the default that is lost, the default's option says so in its label. Empty groups are
  // filtered out before they reach the select.
  const groups: SelectOption[][] = [
    isMissing && ownId
      ? [{ value: ownId, label: missing, disabled: true, icon: <TriangleAlert aria-hidden className="text-danger" /> }]
      : [],
    [{ value: FOLLOW_DEFAULT, label: t('serviceSettings.networkDefault', { name: defaultName }) }],
    profiles.map((profile) => ({
      ...profileOption(profile),
      hint: `${proxyTypeLabel(profile.type)} · ${endpointText(profile)}`,
    })),
    [{ value: NEW_PROFILE, label: t('serviceSettings.networkNew'), icon: <Plus aria-hidden /> }],
  ];

  // Picking "new" saves nothing yet, so the select keeps its value while the editor is open. Once
  // the profile is saved, its id goes through choose like any other pick, and the notice may
  // follow.
  return (
    <div className="flex flex-col gap-4">
      <SettingsSection>
        <SettingRow
          variant="stacked"
          label={t('serviceSettings.network')}
          description={t('serviceSettings.networkBody')}
          control={({ labelId, descriptionId }) => (
            <SelectField
              ariaLabelledBy={labelId}
              ariaDescribedBy={descriptionId}
              invalid={isMissing}
              open={isChoosing}
              onOpenChange={setIsChoosing}
              value={ownId ?? FOLLOW_DEFAULT}
              groups={groups.filter(({ length }) => length > 0).map((options) => ({ options }))}
              onChange={(value) =>
                value === NEW_PROFILE ? setRequest({ profile: null }) : choose(value === FOLLOW_DEFAULT ? null : value)
              }
            />
          )}
        />
      </SettingsSection>
      {isMissing && (
        <Callout
          tone="warning"
          action={
            <Button size="sm" onClick={() => setIsChoosing(true)}>
              {t('serviceSettings.networkPick')}
            </Button>
          }
        >
          {t('serviceSettings.networkMissing')}
        </Callout>
      )}
      {wasDirect && effective && (
        <FreshStartNotice service={service} profileName={effective.name} onDone={() => setWasDirect(false)} />
      )}
      <RouteCard profile={effective} isMissing={isMissing} />
      <Callout icon={<ShieldCheck aria-hidden />}>{t('network.killSwitch')}</Callout>
      <p className="text-caption text-muted">{t('serviceSettings.reloadNote')}</p>
      <ProfileEditor request={request} onClose={() => setRequest(null)} onSaved={({ id }) => choose(id)} />
    </div>
  );
}
