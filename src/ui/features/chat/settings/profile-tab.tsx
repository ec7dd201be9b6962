// How others see and find the user.
import { type FormEvent, useEffect, useState } from 'react';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { Button } from '../../../kit/controls/button';
import { TextInput } from '../../../kit/controls/text-input';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { hueOf } from '../format/chat-names';
import { normalizeUsername, usernameProblem } from '../format/typed-names';
import { Avatar } from '../pieces/avatar';
import { DialogFailure, Hint, SwitchRow } from '../pieces/form-rows';
import { SecurityPageButton } from '../pieces/security-page-button';
import { UsernameInput } from '../pieces/username-input';
import { loadProfile, setDiscoverable } from '../store/account-data';
import { useSlotInvoke, useStillCurrent } from '../store/account-slot';
import { setChatState, useHvChatClientStore } from '../store/chat-store';

function DisplayNameEditor({ current }: { current: string }) {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const isStillCurrent = useStillCurrent();
  // One value is both the draft and the open state. An emptied field is '' and keeps the form open
  // with saving disabled; a check for any falsy value would close it while the user is still
  // typing.
  const [name, setName] = useState<string | null>(null); // null: closed
  const [failure, setFailure] = useState<HvChatFailure | null>(null);

  if (name === null) {
    return (
      <Button variant="link" className="self-start" onClick={() => setName(current)}>
        {t('settings.editName')}
      </Button>
    );
  }

  async function save(event: FormEvent) {
    event.preventDefault();
    // The form exists only while `name` is a string, but the compiler does not carry that into a
    // hoisted function, hence the `??`. "  Ann " is sent as "Ann".
    const answer = await invoke('setDisplayName', (name ?? '').trim());
    // An answer that comes too late is dropped whole, before it can write a profile into the store
    // that is no longer the current one.
    if (!isStillCurrent()) return;
    setFailure(answer.ok ? null : answer);
    if (!answer.ok) return;
    // The answer carries the whole profile, so the heading and `current` show the new name without
    // another load. Then null closes the form.
    setChatState({ profile: answer.value });
    setName(null);
  }

  return (
    <form onSubmit={save} className="flex flex-col gap-1.5">
      <div className="flex gap-2">
        <TextInput
          autoFocus
          dir="auto"
          aria-label={t('onboard.name.label')}
          maxLength={HVCHAT_LIMITS.titleMax}
          value={name}
          onChange={({ target }) => {
            setName(target.value);
            setFailure(null);
          }}
        />
        <Button type="submit" variant="primary" disabled={name.trim() === ''}>
          {t('common.save')}
        </Button>
        <Button onClick={() => setName(null)}>{t('common.cancel')}</Button>
      </div>
      <DialogFailure failure={failure} />
    </form>
  );
}

function ClaimUsername() {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const isStillCurrent = useStillCurrent();
  const [username, setUsername] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  // Worked out anew on each draw, null when the name will do. The button is disabled from the
  // first problem on, but the reason appears only from two characters, so an empty field does not
  // complain.
  const problem = usernameProblem(username);

  async function claim(event: FormEvent) {
    event.preventDefault();
    // The same conditions disable the button; here they also stop a submit that does not come from
    // it, so no second claim starts while one is under way.
    if (problem || isBusy) return;
    setIsBusy(true);
    setFailure(null);
    const answer = await invoke('claimUsername', username);
    if (!isStillCurrent()) return;
    setIsBusy(false);
    // With a username in the profile, `ProfileTab` draws the other branch and this form
    // disappears. That is why success needs no clearing of the field.
    if (answer.ok) setChatState({ profile: answer.value });
    else setFailure(answer);
  }

  return (
    <form onSubmit={claim} className="flex flex-col gap-1.5">
      <Hint>{t('settings.claimHint')}</Hint>
      <div className="flex gap-2">
        <UsernameInput
          aria-label={t('onboard.username.label')}
          value={username}
          onChange={({ target }) => {
            // Normalized before it is stored, so the text that is shown, checked and sent is one
            // and the same.
            setUsername(normalizeUsername(target.value));
            setFailure(null);
          }}
        />
        <Button type="submit" variant="primary" disabled={problem !== null || isBusy}>
          {t('settings.claim')}
        </Button>
      </div>
      {username.length >= 2 && problem && <Hint>{t(`username.${problem}`)}</Hint>}
      <DialogFailure failure={failure} />
    </form>
  );
}

export function ProfileTab() {
  const { t } = useHvChatTranslator();
  const profile = useHvChatClientStore((state) => state.profile);
  // `void` keeps the promise from being returned, as React would take an effect's return value for
  // a clean-up function.
  useEffect(() => void loadProfile(), []);
  // Nothing below is mounted before the profile is there, so the name editor cannot open with a
  // draft made from missing data.
  if (!profile) return <p className="text-body-sm text-muted">{t('starting')}</p>;
  // Name, username and account id may each be missing. Without a name the avatar gets "?" and the
  // editor starts from an empty text; without an id the ring takes its hue from "me".
  const { account_id, username, display_name: name, discoverable } = profile;
  return (
    <>
      <div className="flex items-center gap-4">
        <Avatar name={name ?? '?'} ring={hueOf(account_id ?? 'me')} size={56} />
        <div className="min-w-0">
          <p className="truncate font-semibold text-subtitle">
            <bdi>{name ?? t('list.unknownPerson')}</bdi>
          </p>
          {username && <p className="text-body-sm text-muted">@{username}</p>}
        </div>
      </div>
      <DisplayNameEditor current={name ?? ''} />
      {username ? (
        <>
          <Hint>{t('settings.usernameWeb')}</Hint>
          <SecurityPageButton />
        </>
      ) : (
        <ClaimUsername />
      )}
      <SwitchRow
        label={t('settings.discoverable')}
        hint={t('settings.discoverableHint')}
        checked={discoverable}
        onChange={(next) => void setDiscoverable(next)}
      />
    </>
  );
}
