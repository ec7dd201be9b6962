// Where the account is signed in: whole computers, and those that only chat with it.
import { useEffect, useState } from 'react';
import type { LoginView, Visitor } from '../../contract';
import { Section } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { RemovableRow } from '../parts/removable-row';
import { ask } from '../server';
import { formatTime, texts } from '../texts/texts';
import { useAction } from '../use-action';

export function SignIns({ hasPassword }: Pick<Visitor, 'hasPassword'>) {
  const [logins, setLogins] = useState<LoginView[]>([]);
  const { run, refused } = useAction();
  const reload = async () => setLogins(await ask('logins'));
  useEffect(() => void run(async () => setLogins(await ask('logins'))), [run]);
  if (logins.length === 0) return <RefusalNote refused={refused} />;

  const words = texts.signIns;
  return (
    <Section title={words.title} body={hasPassword ? words.body : `${words.body} ${words.noPassword}`}>
      <ul className="-my-3 divide-y divide-line">
        {logins.map(({ id, name, since, isForChat }) => (
          <RemovableRow
            key={id}
            name={name}
            label={words.end}
            confirmLabel={words.reallyEnd}
            onRemove={() => ask(`logins/${id}/end`, {}).then(reload)}
          >
            {isForChat ? words.chatOnly(formatTime(since)) : texts.devices.signedIn(formatTime(since))}
          </RemovableRow>
        ))}
      </ul>
    </Section>
  );
}
