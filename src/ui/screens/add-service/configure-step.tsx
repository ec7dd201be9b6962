// The second step: a name for the service and, where it has one of its own, its address.
import { ArrowLeft, Layers, ShieldCheck, Sparkles } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { AddServiceInput } from '../../../shared/services/service';
import { afterPress } from '../../kit/controls/after-press';
import { Button } from '../../kit/controls/button';
import { Field } from '../../kit/controls/field';
import { Spinner } from '../../kit/controls/spinner';
import { TextInput } from '../../kit/controls/text-input';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../kit/dialogs/dialog';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { StatusBadge } from '../../kit/icons/status-badge';
import { useUnsavedForm } from '../../logic/dialogs/unsaved-form';
import { capabilityLabel } from '../../logic/model/activity-labels';
import { serviceTypeName, uniqueName } from '../../logic/model/names';
import { normalizeServiceUrl } from '../../logic/model/service-address';
import { useAppStore } from '../../state/store/app-store';
import { selectActiveWorkspace } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { assistantCapabilities, assistantSupport, entryDescription, isCustomEntry } from './entry-texts';
import { NetworkChoice } from './network-choice';

/**
 * Collects what is needed to add one catalog entry as a service and hands it to the caller. A name
 * and address are proposed once, from the entry and the services already there, and edits are
 * measured against that proposal. On each render the address is checked again, and that result
 * decides whether the form can be sent, which reason the footer gives and which address is
 * submitted. The network choice is kept here too, but goes along only when profiles exist. While
 * the caller's promise is pending, the back and submit buttons are disabled.
 */
const MAX_NAME_LENGTH = 64;

/**
 * The step neither adds the service nor leaves by itself: onSubmit gets the finished input, and
 * both back buttons call onBack.
 */
export type ConfigureStepProps = {
  entry: PublicCatalogEntry;
  /** Proposed for an entry that has no address of its own. */
  typedAddress: string;
  /** Settles once the core has answered; a refusal leaves the form as it is. */
  onSubmit: (input: AddServiceInput) => Promise<unknown>;
  onBack: () => void;
};

export function ConfigureStep({ entry, typedAddress, onSubmit, onBack }: ConfigureStepProps) {
  const translator = useTranslator();
  const { t } = translator;
  const isCustom = isCustomEntry(entry);
  const typeName = serviceTypeName(translator, entry, entry.id);
  // Decides whether the address field is shown and whether its content counts. For other entries
  // the address state still exists but is neither judged nor sent.
  const hasAddress = isCustom || entry.allowCustomUrl;
  // The catalog offers nothing to start from, so the address field takes the initial focus instead
  // of the name, and its label and help ask for an address.
  const needsAddress = hasAddress && entry.url === '';

  // Worked out once per mount and read without subscribing. If it followed the store, the service
  // being added would change the proposed name, and untouched fields would look edited. Another
  // entry therefore needs a fresh mount to get its own proposal.
  const [proposed] = useState(() => {
    const { services } = useAppStore.getState();
    // A short name that is missing or blank falls back to the full name. The custom entry uses its
    // translated type name instead.
    const typeOrShortName = isCustom ? typeName : entry.shortName?.trim() || entry.name;
    const names = services.map((service) => service.name);
    // The entry's own address wins over the typed one, which fills in only where the entry has
    // none.
    return { name: uniqueName(typeOrShortName, names), address: entry.url || typedAddress };
  });
  const [name, setName] = useState(proposed.name);
  const [address, setAddress] = useState(proposed.address);
  // Compares with the proposal instead of noting that something was typed, so putting the old text
  // back makes the form count as unchanged again.
  useUnsavedForm('addService', name !== proposed.name || address !== proposed.address);
  // Holds back the address error until a filled field has been left or a submit was tried. It is
  // not reset, so from then on the error follows the typing and gives way to the help text as soon
  // as the address passes.
  const [isAddressLeft, setIsAddressLeft] = useState(false);
  // Null means that the service follows the network settings, as in NetworkChoice.
  const [networkProfileId, setNetworkProfileId] = useState<string | null>(null);
  const [isSubmitting, setIsSubmitting] = useState(false);
  // A boolean, so the form renders again when the first profile appears or the last one goes, not
  // on each change to a profile.
  const hasProfiles = useAppStore(({ networkProfiles }) => networkProfiles.length > 0);
  // Just for the note that names the workspace; it is not part of what is submitted.
  const workspace = useAppStore(selectActiveWorkspace);
  const reasonId = useId();

  // Holds the normalized url when ok, or else the reason that picks the error text. It also runs
  // for entries without an address field, so its result has to be read together with hasAddress.
  const check = normalizeServiceUrl(address);
  const isAddressWrong = hasAddress && !check.ok;
  const addressHelp = isCustom
    ? t('addService.urlHelpCustom')
    : needsAddress
      ? t('addService.urlHelpTeam', { name: typeName })
      : t('addService.urlHelpSelfHosted');
  // Must agree with missing(): whenever this is false outside a running submit, the footer has a
  // reason to show.
  const canSubmit = name.trim() !== '' && !isAddressWrong && !isSubmitting;

  // The footer line that also describes the submit button, so that a disabled button explains
  // itself. The first obstacle wins: with neither name nor address, the name is asked for first.
  // While submitting there is nothing for the user to mend, hence null.
  function missing(): string | null {
    if (isSubmitting) return null;
    if (name.trim() === '') return t('addService.reasonName');
    if (!isAddressWrong) return null;
    // Something was typed but does not pass. A field with nothing but spaces goes on to the texts
    // that ask for an address.
    if (address.trim() !== '') return t('addService.reasonUrlInvalid');
    return t(isCustom ? 'addService.reasonUrlCustom' : 'addService.reasonUrl');
  }

  // Passes the input on and waits for the answer. The fields are left as they are, so after a
  // refusal the user can correct them and send again.
  async function submit(event: FormEvent) {
    // Keeps the browser from sending the form itself, which would load a page in place of the app.
    event.preventDefault();
    // Comes before the guard, so that a call which ends there still turns the help under the
    // address into its error.
    setIsAddressLeft(true);
    if (!canSubmit) return;
    setIsSubmitting(true);
    // The name goes out trimmed. The url is left out when its normalized form equals the entry's
    // own, so it is sent only as a deviation from the catalog. The network profile is left out
    // when there are no profiles; otherwise null is sent as well, for following the settings.
    await onSubmit({
      type: entry.id,
      name: name.trim(),
      ...(hasAddress && check.ok && check.url !== entry.url && { url: check.url }),
      ...(hasProfiles && { networkProfileId }),
    });
    // Lets the form be used again if it is still open after the answer.
    setIsSubmitting(false);
  }

  return (
    <form className="flex min-h-0 flex-1 flex-col" noValidate onSubmit={submit}>
      <DialogHeader className="flex items-center gap-2 pt-3 pb-3 pl-4">
        <Button variant="ghost" size="icon" aria-label={t('common.back')} disabled={isSubmitting} onClick={onBack}>
          <ArrowLeft aria-hidden />
        </Button>
        <DialogTitle className="min-w-0 truncate">
          {isCustom ? t('addService.configureCustomTitle') : t('addService.configureTitle', { name: typeName })}
        </DialogTitle>
        <DialogDescription className="sr-only">{t('addService.subtitle')}</DialogDescription>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-5 pt-1">
        <EntryCard entry={entry} />
        <Field label={t('addService.nameLabel')} help={t('addService.nameHelp')}>
          {(control) => (
            <TextInput
              {...control}
              data-autofocus={!needsAddress || undefined}
              value={name}
              maxLength={MAX_NAME_LENGTH}
              placeholder={t('addService.namePlaceholder')}
              onChange={(event) => setName(event.target.value)}
            />
          )}
        </Field>
        {hasAddress && (
          <Field
            label={t(
              isCustom
                ? 'addService.urlLabelCustom'
                : needsAddress
                  ? 'addService.urlLabelRequired'
                  : 'addService.urlLabel',
            )}
            {...(isAddressLeft && !check.ok ? { error: t(`urlError.${check.reason}`) } : { help: addressHelp })}
          >
            {(control) => (
              <TextInput
                {...control}
                data-autofocus={needsAddress || undefined}
                inputMode="url"
                value={address}
                placeholder={t('addService.urlPlaceholder')}
                onChange={(event) => setAddress(event.target.value)}
                // An empty field is only asked for on submit: its label says already that it is needed.
                onBlur={() => address.trim() !== '' && afterPress(() => setIsAddressLeft(true))}
              />
            )}
          </Field>
        )}
        <NetworkChoice value={networkProfileId} onChange={setNetworkProfileId} />
        <div className="flex flex-col gap-2 text-caption text-muted">
          {workspace && (
            <p className="flex gap-2">
              <Layers aria-hidden className="mt-px size-4 shrink-0 text-subtle" />
              {t('addService.toWorkspace', { name: workspace.name })}
            </p>
          )}
          <p className="flex gap-2">
            <ShieldCheck aria-hidden className="mt-px size-4 shrink-0 text-subtle" />
            {t('addService.isolationNote')}
          </p>
        </div>
      </DialogBody>
      <DialogFooter>
        <p id={reasonId} className="mr-auto min-w-0 text-caption text-muted">
          {missing()}
        </p>
        <Button disabled={isSubmitting} onClick={onBack}>
          {t('common.back')}
        </Button>
        <Button type="submit" variant="primary" disabled={!canSubmit} aria-describedby={reasonId}>
          {isSubmitting && <Spinner />}
          {t(isSubmitting ? 'addService.submitting' : 'addService.submit')}
        </Button>
      </DialogFooter>
    </form>
  );
}

/**
 * Shows which entry is being set up and what the assistant can do with it. With at least one
 * capability there is a general badge followed by one for each; with none, a single badge carries
 * the text from assistantSupport.
 */
function EntryCard({ entry }: { entry: PublicCatalogEntry }) {
  const translator = useTranslator();
  const name = serviceTypeName(translator, entry, entry.id);
  const capabilities = assistantCapabilities(entry);
  return (
    <div className="flex items-center gap-4 rounded-lg border border-line bg-sunken p-4">
      <ServiceIconTile type={entry.id} name={name} size={56} glow={entry.color} />
      <div className="min-w-0 flex-1">
        <p className="font-semibold text-subtitle">{name}</p>
        <p className="text-body-sm text-muted">{entryDescription(translator, entry)}</p>
        <p className="mt-2 flex flex-wrap gap-1">
          {capabilities.length > 0 ? (
            <>
              <StatusBadge tone="accent">
                <Sparkles aria-hidden />
                {translator.t('addService.aiCapable')}
              </StatusBadge>
              {capabilities.map((capability) => (
                <StatusBadge key={capability}>{capabilityLabel(translator, capability)}</StatusBadge>
              ))}
            </>
          ) : (
            <StatusBadge>{assistantSupport(translator, entry)}</StatusBadge>
          )}
        </p>
      </div>
    </div>
  );
}
