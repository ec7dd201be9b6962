// The proxy's password. One that is stored can only be kept, replaced or removed: it never reaches the page.
import { LockKeyhole } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { SecretInput } from '../../../../kit/controls/secret-input';
import { TextInput } from '../../../../kit/controls/text-input';
import { TONE_BOX } from '../../../../kit/controls/tone';
import { useTranslator } from '../../../../texts/ui-translator';
import { useHasKeyring } from '../keyring-note';
import { type DraftForm, FormField } from './form-field';
import type { ProfileDraft } from './profile-draft';

const BOX = 'flex min-h-9 items-center gap-1.5 rounded-md border py-0.5 pr-1 pl-3 text-body-sm';

export function ProfilePasswordField({ draft, change, field }: DraftForm) {
  const { t } = useTranslator();
  const hasKeyring = useHasKeyring();
  const label = t('network.editor.password');
  const choice = (passwordAction: ProfileDraft['passwordAction'], text: string) => (
    <Button variant="ghost" size="xs" onClick={() => change({ passwordAction, password: '' })}>
      {text}
    </Button>
  );

  if (!hasKeyring) {
    return (
      <FormField label={label} help={<span className="text-warning">{t('network.editor.passwordUnavailable')}</span>}>
        {(control) => (
          <TextInput
            {...control}
            type="password"
            disabled
            readOnly
            placeholder={t('network.editor.passwordUnavailableShort')}
          />
        )}
      </FormField>
    );
  }
  if (draft.passwordAction === 'keep') {
    return (
      <FormField label={label}>
        {() => (
          <div className={cn(BOX, TONE_BOX.neutral)}>
            <LockKeyhole aria-hidden className="size-3.5 text-muted" />
            <span className="flex-1" title={t('network.editor.passwordStored')}>
              {t('network.editor.passwordStoredShort')}
            </span>
            {choice('set', t('network.editor.passwordChange'))}
            {choice('clear', t('network.editor.passwordRemove'))}
          </div>
        )}
      </FormField>
    );
  }
  if (draft.passwordAction === 'clear') {
    return (
      <FormField label={label}>
        {() => (
          <div className={cn(BOX, TONE_BOX.danger)}>
            <span className="flex-1 text-caption">{t('network.editor.passwordWillRemove')}</span>
            {choice('keep', t('network.editor.passwordUndo'))}
          </div>
        )}
      </FormField>
    );
  }
  return (
    <FormField
      label={label}
      {...field('password')}
      help={draft.hasStoredPassword && choice('keep', t('network.editor.passwordCancel'))}
    >
      {(control) => (
        <SecretInput
          {...control}
          autoFocus={draft.hasStoredPassword} // its button has opened it
          maxLength={1_100}
          placeholder={draft.hasStoredPassword ? t('network.editor.passwordNewPlaceholder') : undefined}
          value={draft.password}
          onChange={({ target }) => change({ password: target.value })}
        />
      )}
    </FormField>
  );
}
