// All network profiles with their state, and the default among them.
import { FileUp, Network, Plus, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import type { NetworkProfile } from '../../../../../shared/privacy/network-profile';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { SettingsPageHeader, SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { EmptyState } from '../../../../kit/settings-widgets/empty-state';
import { SettingAnchor } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { AssignServicesDialog } from '../assign/assign-services-dialog';
import type { ProfileEditorRequest } from '../editor/profile-draft';
import { ProfileEditor } from '../editor/profile-editor';
import { KeyringNote, useHasKeyring } from '../keyring-note';
import { importWireguardFile } from '../network-actions';
import { DefaultProfileSetting } from './default-profile';
import { ProfileRow } from './profile-row';
import { RemoveProfileDialog } from './remove-profile-dialog';

/**
 * Builds the network page: the default setting, the list of profiles, and the dialogs to edit,
 * assign and remove them. The page holds what each dialog is open for, with null for closed, and
 * the rows only ask for one through callbacks. The profiles themselves are read from the store,
 * not from what a dialog returns. After a profile is created its id is kept, which makes its row
 * offer the next steps.
 */
function NewProfileButtons({ onOpen }: { onOpen: (request: ProfileEditorRequest) => void }) {
  const { t } = useTranslator();
  const hasKeyring = useHasKeyring();
  // Tracks the import only, so a new profile can still be added by hand while a file is being
  // chosen.
  const [running, run] = useRunning<'import'>();
  async function importFile() {
    // Null after a cancelled or failed import, and then no editor opens. Otherwise the import
    // travels in the request, for a draft that is not yet saved.
    const wireguard = await run('import', importWireguardFile);
    if (wireguard) onOpen({ profile: null, wireguard });
  }
  return (
    <div className="flex gap-2">
      <SettingAnchor id="network.wireguard">
        <Button size="sm" disabled={running !== null || !hasKeyring} onClick={importFile}>
          {running ? <Spinner /> : <FileUp aria-hidden />}
          {t('network.importWireguard')}
        </Button>
      </SettingAnchor>
      <SettingAnchor id="network.add">
        <Button size="sm" variant="primary" onClick={() => onOpen({ profile: null })}>
          <Plus aria-hidden />
          {t('network.add')}
        </Button>
      </SettingAnchor>
    </div>
  );
}

/**
 * The dialogs stay mounted and open when their request or profile is set. Only one of the two
 * places for the buttons is used at a time, the empty state or the header of the list.
 */
export function NetworkSettingsPage() {
  const { t } = useTranslator();
  const profiles = useAppStore((state) => state.networkProfiles);
  const [request, setRequest] = useState<ProfileEditorRequest | null>(null);
  // The profile as it was when the menu was used; a later update of the store does not change this
  // copy.
  const [assigning, setAssigning] = useState<NetworkProfile | null>(null);
  const [removing, setRemoving] = useState<NetworkProfile | null>(null);
  // An id rather than a profile, since it is compared with each row on render. It may be set
  // before the store has the new profile, and takes effect once the row appears.
  const [createdId, setCreatedId] = useState<string | null>(null);
  const isEmpty = profiles.length === 0;

  // Opening the editor ends the hint for the last created profile, also when the editor is then
  // closed without saving.
  function openEditor(next: ProfileEditorRequest) {
    setCreatedId(null);
    setRequest(next);
  }
  // Assigning is the main step that the hint offers, so closing its dialog removes the hint as
  // well, whether or not anything was assigned.
  function closeAssigning() {
    setCreatedId(null);
    setAssigning(null);
  }
  const buttons = <NewProfileButtons onOpen={openEditor} />;

  return (
    <SettingsPageHeader section="network" description="network.intro">
      <SettingsStack>
        <KeyringNote />
        <DefaultProfileSetting />
        <SettingAnchor id="network.profiles">
          <SettingsSection title={t('network.listTitle')} info={t('network.listInfo')} action={!isEmpty && buttons}>
            {isEmpty && (
              // Whoever looks for the default needs a profile first.
              <SettingAnchor id="network.default">
                <EmptyState
                  icon={<Network aria-hidden />}
                  title={t('network.empty')}
                  body={t('network.emptyBody')}
                  action={buttons}
                />
              </SettingAnchor>
            )}
            {profiles.map((profile) => (
              <ProfileRow
                // The result of a test is that of the profile as it was.
                key={profile.id + profile.updatedAt}
                profile={profile}
                justCreated={profile.id === createdId}
                onDismissCreated={() => setCreatedId(null)}
                onEdit={() => openEditor({ profile })}
                onAssign={() => setAssigning(profile)}
                onRemove={() => setRemoving(profile)}
              />
            ))}
          </SettingsSection>
          {!isEmpty && <p className="mt-2 text-caption text-muted">{t('network.dnsNote')}</p>}
        </SettingAnchor>
        <Callout icon={<ShieldCheck aria-hidden />}>{t('network.killSwitch')}</Callout>
      </SettingsStack>
      <ProfileEditor
        showAssign
        request={request}
        onClose={() => setRequest(null)}
        onSaved={({ id }, mode) => setCreatedId(mode === 'create' ? id : null)}
      />
      <AssignServicesDialog profile={assigning} onClose={closeAssigning} />
      <RemoveProfileDialog profile={removing} onClose={() => setRemoving(null)} />
    </SettingsPageHeader>
  );
}
