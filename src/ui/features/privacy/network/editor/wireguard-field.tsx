// A VPN's configuration: the stored one, a file that the core has read, or a pasted text.
import { FileUp } from 'lucide-react';
import type { WireguardSummary } from '../../../../../shared/privacy/network-profile';
import { Button } from '../../../../kit/controls/button';
import { KeyValueList } from '../../../../kit/settings-widgets/key-value-list';
import { useTranslator } from '../../../../texts/ui-translator';
import { useHasKeyring } from '../keyring-note';
import { importWireguardFile } from '../network-actions';
import { type DraftForm, FormField, TextArea } from './form-field';
import { keepsStoredWireguard, profileNameFromFile } from './profile-draft';
import { checkWireguardConfig, wireguardEndpointIn } from './wireguard-text';

/**
 * Lets the user choose where a VPN configuration comes from: the stored one, an imported file or
 * pasted text. The choice lives in the draft, not here, and each source is taken by writing
 * `wireguardImport` and `wireguardConfig` in one `change`. What is shown, either a summary or a
 * text area, is derived from those two fields on each render.
 */
function Summary({ address, endpoint, dns }: WireguardSummary) {
  const { t } = useTranslator();
  const items = [
    { label: t('network.editor.wireguardAddress'), value: address },
    { label: t('network.editor.wireguardEndpoint'), value: endpoint },
    { label: t('network.editor.wireguardDns'), value: dns.join(', ') },
  ];
  // An empty value becomes a dash: without DNS servers, `dns.join(', ')` gives an empty string.
  return (
    <KeyValueList columns={3} items={items.map(({ label, value }) => ({ label, value: value || '—', mono: true }))} />
  );
}

/**
 * Takes the whole `DraftForm` plus the stored summary, which is null when there is none. Without a
 * keyring the import button is disabled and neither the summary nor the text area is shown.
 */
export function WireguardConfigField({
  draft,
  change,
  field,
  stored,
}: DraftForm & { stored: WireguardSummary | null }) {
  const { t } = useTranslator();
  const hasKeyring = useHasKeyring();
  const { wireguardImport: file, wireguardConfig: text } = draft;
  const isStoredInUse = keepsStoredWireguard(draft);
  // Pasting is what remains when no other source is in use, so a new draft without a file starts
  // with the text area.
  const isPasting = hasKeyring && !file && !isStoredInUse;
  // An imported file hides the stored summary, since it is the file that would be saved.
  const summary = file?.summary ?? stored;

  async function chooseFile() {
    const chosen = await importWireguardFile();
    // Null means that no file was chosen or that the import failed and was already reported, so
    // the draft stays as it was.
    if (!chosen) return;
    // The imported file replaces pasted text. The file name fills in the profile's name only if
    // that is blank; a name of spaces counts as blank.
    change({
      wireguardImport: chosen,
      wireguardConfig: null,
      name: draft.name.trim() ? draft.name : profileNameFromFile(chosen.fileName),
    });
  }
  // Clears the import in the same change, so a file and a text are never both set. Null withdraws
  // the text again, which is how the stored configuration is brought back.
  const takeText = (wireguardConfig: string | null) => change({ wireguardConfig, wireguardImport: null });
  // Shown only once the check finds no problem. That check requires an endpoint for the first
  // peer, so `wireguardEndpointIn` has one to show here.
  const readNote = text && !checkWireguardConfig(text) && (
    <span role="status" className="text-success">
      {t('network.editor.wireguardReady')} · {wireguardEndpointIn(text)}
    </span>
  );

  return (
    <section className="flex flex-col gap-3 rounded-lg border border-line bg-sunken p-3.5">
      <div>
        <h3 className="font-semibold text-body-sm">{t('network.editor.wireguard')}</h3>
        <p className={hasKeyring ? 'text-caption text-muted' : 'text-caption text-warning'}>
          {t(hasKeyring ? 'network.editor.wireguardBody' : 'network.editor.wireguardUnavailable')}
        </p>
      </div>
      {hasKeyring && !isPasting && (
        <>
          <p className="font-medium text-body-sm">
            {file ? t('network.editor.wireguardFrom', { file: file.fileName }) : t('network.editor.wireguardStored')}
          </p>
          {summary && <Summary {...summary} />}
        </>
      )}
      <div className="flex flex-wrap gap-2">
        <Button size="sm" variant={isPasting ? 'primary' : 'secondary'} disabled={!hasKeyring} onClick={chooseFile}>
          <FileUp aria-hidden />
          {t('network.editor.wireguardImport')}
        </Button>
        {hasKeyring && !isPasting && (
          <Button size="sm" variant="ghost" onClick={() => takeText('')}>
            {t('network.editor.wireguardPaste')}
          </Button>
        )}
        {draft.hasStoredWireguard && !isStoredInUse && (
          <Button size="sm" variant="ghost" onClick={() => takeText(null)}>
            {t('network.editor.wireguardKeep')}
          </Button>
        )}
      </div>
      {isPasting && (
        <FormField label={t('network.editor.wireguardPaste')} {...field('wireguard')} help={readNote}>
          {(control) => (
            <TextArea
              {...control}
              placeholder={t('network.editor.wireguardPastePlaceholder')}
              value={text ?? ''}
              onChange={({ target }) => takeText(target.value)}
            />
          )}
        </FormField>
      )}
      {hasKeyring && <p className="text-caption text-muted">{t('network.editor.wireguardKeysHidden')}</p>}
    </section>
  );
}
