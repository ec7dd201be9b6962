// What an assistant needs to get in, and the code that pairs a device.
import { useEffect, useState } from 'react';
import type { AssistantToken } from '../../contract';
import { CopyField } from '../parts/copy-field';
import { Field, Form } from '../parts/form';
import { Column, Section } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { RemovableRow } from '../parts/removable-row';
import { ask, USUAL_ORIGIN } from '../server';
import { formatTime, texts } from '../texts/texts';
import { useAction } from '../use-action';

const TOKENS = 'assistant-tokens';

/** What many assistants read from a file, in the form that most of them share. */
const configurationWith = (token: string) =>
  JSON.stringify({
    mcpServers: {
      halvana: { type: 'http', url: `${USUAL_ORIGIN}/mcp`, headers: { Authorization: `Bearer ${token}` } },
    },
  });

export function Assistant() {
  const [tokens, setTokens] = useState<AssistantToken[]>([]);
  const [made, setMade] = useState<{ id: string; token: string } | null>(null);
  const { run, refused } = useAction();
  const list = async () => setTokens(await ask(TOKENS));
  useEffect(() => void run(async () => setTokens(await ask(TOKENS))), [run]);

  return (
    <Column title={texts.nav.ai} intro={texts.ai.intro}>
      <RefusalNote refused={refused} />
      <Section title={texts.ai.connect}>
        <CopyField label={texts.ai.address} value={`${USUAL_ORIGIN}/mcp`} />
        {made && tokens.some(({ id }) => id === made.id) ? (
          <>
            <CopyField label={texts.ai.token} value={made.token} hint={texts.ai.shownOnce} />
            <CopyField label={texts.ai.configuration} value={configurationWith(made.token)} />
          </>
        ) : (
          <Form
            submitLabel={texts.ai.make}
            onSubmit={(values) => ask<typeof made>(TOKENS, values).then(setMade).then(list)}
          >
            <Field label={texts.ai.tokenName} name="name" defaultValue={texts.ai.defaultName} maxLength={100} />
          </Form>
        )}
      </Section>
      {tokens.length > 0 && (
        <Section title={texts.ai.tokens}>
          <ul className="-my-3 divide-y divide-line">
            {tokens.map(({ id, name, createdAt, usedAt }) => (
              <RemovableRow
                key={id}
                name={name}
                label={texts.ai.revoke}
                confirmLabel={texts.ai.reallyRevoke}
                onRemove={() => ask(`${TOKENS}/${id}/revoke`, {}).then(list)}
              >
                {usedAt ? texts.ai.used(formatTime(usedAt)) : texts.ai.unused(formatTime(createdAt))}
              </RemovableRow>
            ))}
          </ul>
        </Section>
      )}
      <PairByCode />
    </Column>
  );
}

function PairByCode() {
  const [pairing, setPairing] = useState<{ code: string; expires_at: string } | null>(null);
  return (
    <Section title={texts.ai.pair} body={texts.ai.pairBody}>
      <Form
        variant="secondary"
        submitLabel={texts.ai.addDevice}
        onSubmit={async (values) => setPairing(await ask('pairing-codes', values))}
      >
        <Field label={texts.ai.deviceName} name="name" defaultValue="Desktop" maxLength={100} />
      </Form>
      {pairing && (
        <CopyField
          label={texts.ai.code}
          value={pairing.code}
          hint={texts.ai.codeUntil(formatTime(pairing.expires_at))}
        />
      )}
    </Section>
  );
}
