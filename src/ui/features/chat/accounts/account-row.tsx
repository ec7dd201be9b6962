// One chat account of this computer: its label, its notifications, and what can be done with it.
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { deviceLabelProblem } from '../../../../shared/chat/chat-labels';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatAccountEntry } from '../../../../shared/chat/hvchat-state';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { TextInput } from '../../../kit/controls/text-input';
import { setHvChatDialog } from '../../../state/chat/accounts-extension';
import { openHvChat } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { sanitizeLabelInput } from '../format/typed-names';
import { AccountMonogram } from '../pieces/account-marks';
import { CheckedName } from '../pieces/checked-name';
import { Hint, SwitchRow } from '../pieces/form-rows';
import { LabelRiskNotice } from '../pieces/label-risk-notice';
import { AccountErrorLine } from './account-error-line';
import { accountErrorText, invokeAccountRequest } from './account-requests';

type Prefs = { label: string | null } | { notify: boolean };

function LabelForm({
  account,
  onSave,
  onTyped,
  onClose,
}: {
  account: HvChatAccountEntry;
  onSave: (label: string | null) => Promise<boolean>;
  onTyped: () => void;
  onClose: () => void;
}) {
  const { t } = useHvChatTranslator();
  const [value, setValue] = useState(account.customLabel ?? '');
  const [isBusy, setIsBusy] = useState(false);
  const problem = value.trim() === '' ? null : deviceLabelProblem(value);
  const id = `label-${account.slot}`;

  async function save(event: FormEvent) {
    event.preventDefault();
    if (problem || isBusy) return;
    setIsBusy(true);
    const isDone = await onSave(value.trim() || null);
    setIsBusy(false);
    if (isDone) onClose();
  }

  return (
    <form onSubmit={save} className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {t('accounts.label')}
      </label>
      <div className="flex gap-2">
        <TextInput
          id={id}
          autoFocus
          dir="auto"
          autoComplete="off"
          placeholder={account.username ? `@${account.username}` : undefined}
          aria-describedby={`${id}-hint`}
          value={value}
          onChange={({ target }) => {
            setValue(sanitizeLabelInput(target.value));
            onTyped();
          }}
        />
        <Button type="submit" variant="primary" disabled={problem !== null || isBusy}>
          {t('common.save')}
        </Button>
        <Button onClick={onClose}>{t('common.cancel')}</Button>
      </div>
      <Hint id={`${id}-hint`}>
        {problem === 'too_long' && t('accounts.labelTooLong')}
        {problem === 'forbidden_chars' && t('accounts.labelInvalid')}
        {!problem && t('accounts.labelHint')}
      </Hint>
    </form>
  );
}

export type AccountRowProps = { account: HvChatAccountEntry; isActive: boolean; isFocus: boolean };

export function AccountRow({ account, isActive, isFocus }: AccountRowProps) {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const { slot, role, label, username, emailHint, login, notify } = account;
  const row = useRef<HTMLLIElement>(null);
  const [isEditing, setIsEditing] = useState(false);
  const [hasEdited, setHasEdited] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  useEffect(() => {
    if (isFocus) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isFocus]);

  async function change(prefs: Prefs) {
    setFailure(null);
    const answer = await invokeAccountRequest('hvchat:setAccountPrefs', slot, prefs);
    if (!answer.ok) setFailure(answer);
    return answer.ok;
  }

  const state = login !== 'active' ? t(`accounts.state.${login}`) : isActive && t('accounts.active');
  return (
    <li
      ref={row}
      className={cn('flex flex-col gap-3 rounded-lg border bg-surface p-4', isFocus ? 'border-accent' : 'border-line')}
    >
      <div className="flex items-center gap-3">
        <AccountMonogram account={account} size={36} />
        <div className="min-w-0 flex-1">
          <p className="flex items-center font-medium text-body">
            <CheckedName name={label} badge="text" className="truncate" />
          </p>
          <p className="text-caption text-muted">
            {[t(`accounts.role.${role}`), username && `@${username}`].filter(Boolean).join(' · ')}
          </p>
          {emailHint && <p className="text-caption text-muted">{t('accounts.email', { email: emailHint })}</p>}
        </div>
        {state && (
          <span className={cn('shrink-0 text-caption', login === 'active' ? 'text-muted' : 'font-medium text-warning')}>
            {state}
          </span>
        )}
      </div>
      <LabelRiskNotice name={label} kind="account" />
      {isEditing && (
        <LabelForm
          account={account}
          onSave={(next) => change({ label: next })}
          onTyped={() => setFailure(null)}
          onClose={() => {
            setIsEditing(false);
            setHasEdited(true);
          }}
        />
      )}
      <SwitchRow
        label={t('accounts.notify')}
        hint={t('accounts.notifyHint')}
        checked={notify}
        onChange={(next) => void change({ notify: next })}
      />
      <AccountErrorLine text={failure && accountErrorText(translator, failure, { max: 0, label })} />
      <div className="flex flex-wrap gap-2">
        {!isEditing && (
          <Button size="sm" autoFocus={hasEdited} onClick={() => setIsEditing(true)}>
            {t('accounts.labelEdit')}
          </Button>
        )}
        {!isActive && login === 'active' && (
          <Button size="sm" onClick={() => openHvChat(slot)}>
            {t('accounts.open')}
          </Button>
        )}
        {login === 'ended' && (
          <Button size="sm" variant="primary" onClick={() => setHvChatDialog({ type: 'add', relogin: slot })}>
            {t('accounts.relogin')}
          </Button>
        )}
        {role === 'extra' && (
          <Button size="sm" variant="danger-soft" onClick={() => setHvChatDialog({ type: 'remove', slot })}>
            {t('accounts.remove')}
          </Button>
        )}
      </div>
    </li>
  );
}
