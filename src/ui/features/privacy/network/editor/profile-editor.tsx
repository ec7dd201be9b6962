// The dialog in which a network profile is made or changed.
import type { FormEvent, ReactNode } from 'react';
import { NETWORK_PROFILE_TYPES, type NetworkProfile } from '../../../../../shared/privacy/network-profile';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Disclosure } from '../../../../kit/controls/disclosure';
import { SegmentedControl } from '../../../../kit/controls/segmented-control';
import { Spinner } from '../../../../kit/controls/spinner';
import { TextInput } from '../../../../kit/controls/text-input';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { ProfileTypeIcon } from '../../../../kit/icons/profile-type-icon';
import { SettingsSubsectionHead } from '../../../../kit/settings-widgets/settings-section';
import { proxyTypeLabel } from '../../../../logic/formatters/network';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { useAssignments } from '../assign/assignments';
import { ServiceAssignList } from '../assign/service-assign-list';
import { KeyringNote, useHasKeyring } from '../keyring-note';
import { IconTile } from '../profile-marks';
import { TestButton } from '../test-button';
import { TestOutcomeView } from '../test-results';
import { useOpening } from '../use-opening';
import { AdvancedFields } from './advanced-fields';
import { FormField } from './form-field';
import { type ProfileEditorRequest, usesStoredSecret } from './profile-draft';
import { ProxyFields } from './proxy-fields';
import { useProfileForm } from './use-profile-form';
import { WireguardConfigField } from './wireguard-field';

export type ProfileEditorProps = {
  /** Null: closed. */
  request: ProfileEditorRequest | null;
  onClose: () => void;
  onSaved: (profile: NetworkProfile, mode: 'create' | 'edit') => void;
  /** Offers to choose the profile's services too. */
  showAssign?: boolean;
};

const TYPES = NETWORK_PROFILE_TYPES.map((value) => ({ value, label: proxyTypeLabel(value) }));

export function ProfileEditor({ request, ...host }: ProfileEditorProps) {
  const { shown, key } = useOpening(request);
  function takeFocus(event: Event) {
    event.preventDefault();
    const box = event.target as HTMLElement;
    (shown?.profile ? box : box.querySelector('input'))?.focus();
  }
  return (
    <ModalDialog
      open={request !== null}
      onOpenChange={host.onClose}
      size="lg"
      placement="top"
      onOpenAutoFocus={takeFocus}
      testId="profile-editor"
    >
      {shown && <ProfileEditorForm key={key} request={shown} {...host} />}
    </ModalDialog>
  );
}

function revealAndFocus(element: HTMLElement | null) {
  element?.scrollIntoView({ block: 'nearest' });
  element?.focus({ preventScroll: true });
}

/** News at the end of a long form would go unseen. */
const Revealed = ({ children }: { children: ReactNode }) => (
  <div ref={revealAndFocus} tabIndex={-1} className="scroll-my-4 outline-none">
    {children}
  </div>
);

function ProfileEditorForm({
  request,
  onClose,
  onSaved,
  showAssign,
}: ProfileEditorProps & { request: ProfileEditorRequest }) {
  const { t } = useTranslator();
  const { profile } = request;
  const hasKeyring = useHasKeyring();
  const hasServices = useAppStore(({ services }) => services.length > 0);
  const assignments = useAssignments(profile?.id ?? null);
  const editor = useProfileForm(request, async (saved) => {
    await assignments.apply(saved.id);
    toast.success(profile ? t('network.editor.saved') : t('network.editor.created', { name: saved.name }));
    onSaved(saved, profile ? 'edit' : 'create');
    onClose();
  });
  const { form, test, isSaving } = editor;
  const { draft, change, field } = form;
  const isTunnel = draft.type === 'wireguard';
  const saveLabel = !hasKeyring && !isTunnel ? 'saveWithoutPassword' : profile ? 'save' : 'create';

  function submit(event: FormEvent) {
    event.preventDefault();
    event.stopPropagation(); // the screen that opened the editor may be a form too
    editor.save();
  }

  return (
    <form noValidate onSubmit={submit} className="flex min-h-0 flex-col">
      <DialogHeader className="flex items-center gap-3.5">
        <IconTile>
          <ProfileTypeIcon type={draft.type} />
        </IconTile>
        <div className="min-w-0">
          <DialogTitle>{t(profile ? 'network.editor.editTitle' : 'network.editor.createTitle')}</DialogTitle>
          <DialogDescription className="mt-0">{t(`network.editor.types.${draft.type}`)}</DialogDescription>
        </div>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4 *:shrink-0">
        <KeyringNote />
        <div className="grid grid-cols-[1fr_auto] gap-3">
          <FormField label={t('network.editor.name')} {...field('name')}>
            {(control) => (
              <TextInput
                {...control}
                maxLength={80}
                placeholder={t('network.editor.namePlaceholder')}
                value={draft.name}
                onChange={({ target }) => change({ name: target.value })}
              />
            )}
          </FormField>
          <FormField label={t('network.editor.type')}>
            {() => (
              <SegmentedControl
                label={t('network.editor.type')}
                value={draft.type}
                options={TYPES}
                onChange={(type) => change({ type })}
              />
            )}
          </FormField>
        </div>
        {isTunnel ? <WireguardConfigField {...form} stored={profile?.wireguard ?? null} /> : <ProxyFields {...form} />}
        <Disclosure
          summary={t('network.editor.advanced')}
          description={t('network.editor.advancedBody')}
          defaultOpen={editor.startsAdvanced}
        >
          <AdvancedFields {...form} />
        </Disclosure>
        <section>
          <SettingsSubsectionHead
            title={t('network.editor.test')}
            description={t(
              editor.isChanged && usesStoredSecret(draft)
                ? 'network.editor.testNeedsPassword'
                : 'network.editor.testHint',
            )}
            action={
              <TestButton label={t('network.editor.test')} isRunning={test.isRunning} onClick={editor.startTest} />
            }
          />
          {test.outcome && (
            <Revealed>
              <TestOutcomeView outcome={test.outcome} />
            </Revealed>
          )}
        </section>
        {showAssign && hasServices && (
          <section>
            <SettingsSubsectionHead
              title={t('network.assign.editorTitle')}
              description={t('network.assign.editorBody')}
            />
            <ServiceAssignList
              profileId={profile?.id ?? null}
              checked={assignments.checked}
              onToggle={assignments.toggle}
            />
          </section>
        )}
        {editor.saveError && (
          <Revealed>
            <Callout tone="danger" live title={t('network.editor.saveFailed')}>
              {editor.saveError}
            </Callout>
          </Revealed>
        )}
      </DialogBody>
      <DialogFooter className="items-center">
        {editor.needsFixing && (
          <p role="alert" className="mr-auto text-body-sm text-danger">
            {t('network.editor.fix')}
          </p>
        )}
        <Button disabled={isSaving} onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" variant="primary" disabled={isSaving || (isTunnel && !hasKeyring)} aria-busy={isSaving}>
          {isSaving && <Spinner />}
          {t(`network.editor.${saveLabel}`)}
        </Button>
      </DialogFooter>
    </form>
  );
}
