// Where a proxy is and how to log in there, typed field by field or pasted in one piece.
import { useState } from 'react';
import { Button } from '../../../../kit/controls/button';
import { TextInput } from '../../../../kit/controls/text-input';
import { useTranslator } from '../../../../texts/ui-translator';
import { useHasKeyring } from '../keyring-note';
import { type DraftForm, FormField, Optional } from './form-field';
import { ProfilePasswordField } from './password-field';
import { parseProxyUrl } from './proxy-address';

const NOTE_LOOKS = {
  pasteHelp: '',
  pasteApplied: 'text-success',
  pasteNoPassword: 'text-warning',
  pasteInvalid: 'text-danger',
};
const USUAL_PORTS: Record<string, string> = { http: '8080', https: '443', socks5: '1080' };

function PasteBox({ change }: Pick<DraftForm, 'change'>) {
  const { t } = useTranslator();
  const hasKeyring = useHasKeyring();
  const [text, setText] = useState('');
  const [note, setNote] = useState<keyof typeof NOTE_LOOKS>('pasteHelp');

  function fillIn(address: string) {
    const proxy = parseProxyUrl(address);
    if (!proxy) return setNote('pasteInvalid');
    const { port, password, ...place } = proxy;
    const hasPassword = password !== undefined;
    change({ ...place, port: String(port), ...(hasPassword && hasKeyring && { password, passwordAction: 'set' }) });
    setText('');
    setNote(hasPassword && !hasKeyring ? 'pasteNoPassword' : 'pasteApplied');
  }

  return (
    <div className="rounded-lg border border-line bg-sunken p-3">
      <FormField
        label={t('network.editor.paste')}
        help={
          <span role="status" className={NOTE_LOOKS[note]}>
            {t(`network.editor.${note}`)}
          </span>
        }
      >
        {(control) => (
          <div className="flex gap-2">
            <TextInput
              {...control}
              autoComplete="off"
              placeholder={t('network.editor.pastePlaceholder')}
              value={text}
              onChange={({ target }) => {
                setText(target.value);
                setNote('pasteHelp');
              }}
              onPaste={(event) => {
                const pasted = event.clipboardData.getData('text');
                if (!parseProxyUrl(pasted)) return;
                event.preventDefault();
                fillIn(pasted);
              }}
              onKeyDown={(event) => {
                if (event.key !== 'Enter') return;
                event.preventDefault();
                fillIn(text);
              }}
            />
            <Button disabled={text.trim() === ''} onClick={() => fillIn(text)}>
              {t('network.editor.pasteApply')}
            </Button>
          </div>
        )}
      </FormField>
    </div>
  );
}

export function ProxyFields({ draft, change, field }: DraftForm) {
  const { t } = useTranslator();
  return (
    <>
      <PasteBox change={change} />
      <div className="grid grid-cols-[1fr_8rem] gap-3">
        <FormField label={t('network.editor.host')} {...field('host')}>
          {(control) => (
            <TextInput
              {...control}
              placeholder={t('network.editor.hostPlaceholder')}
              value={draft.host}
              onChange={({ target }) => change({ host: target.value })}
            />
          )}
        </FormField>
        <FormField label={t('network.editor.port')} {...field('port')}>
          {(control) => (
            <TextInput
              {...control}
              inputMode="numeric"
              maxLength={5}
              placeholder={USUAL_PORTS[draft.type]}
              value={draft.port}
              onChange={({ target }) => change({ port: target.value.replace(/\D/g, '') })}
            />
          )}
        </FormField>
      </div>
      <fieldset>
        <legend className="font-semibold text-body-sm">
          {t('network.editor.auth')}
          <Optional />
        </legend>
        <p className="text-caption text-muted">{t('network.editor.authBody')}</p>
        <div className="mt-2.5 grid grid-cols-2 gap-3">
          <FormField label={t('network.editor.username')} {...field('username')}>
            {(control) => (
              <TextInput
                {...control}
                autoComplete="off"
                value={draft.username}
                onChange={({ target }) => change({ username: target.value })}
              />
            )}
          </FormField>
          <ProfilePasswordField draft={draft} change={change} field={field} />
        </div>
      </fieldset>
    </>
  );
}
