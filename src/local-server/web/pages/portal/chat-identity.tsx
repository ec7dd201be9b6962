// The chat's part of the Security page: the username, and starting over after every device is lost.
import { useEffect, useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import { Callout } from '../../../../ui/kit/controls/callout';
import type { ChatSecurity } from '../../contract';
import { CopyField } from '../parts/copy-field';
import { Field, Form } from '../parts/form';
import { Section } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { ask } from '../server';
import { formatTime, texts } from '../texts/texts';
import { useAction } from '../use-action';

export function ChatIdentity() {
  const [chat, setChat] = useState<ChatSecurity>(null);
  const { run, refused } = useAction();
  const reload = async () => setChat(await ask('chat'));
  useEffect(() => void run(async () => setChat(await ask('chat'))), [run]);
  if (!chat) return <RefusalNote refused={refused} />;

  const words = texts.chat;
  return (
    <>
      <Section title={words.username} body={words.usernameBody}>
        {chat.username && chat.renameAvailableAt ? (
          <>
            <Callout live tone="info" title={words.usernameFixed(chat.username, formatTime(chat.renameAvailableAt))} />
            {chat.formerUsername && <GoBack username={chat.formerUsername} reload={reload} />}
          </>
        ) : (
          <Form
            variant="secondary"
            submitLabel={words.saveUsername}
            onSubmit={(values) => ask('chat/username', values).then(reload)}
          >
            <Field
              label={words.usernameLabel}
              hint={words.usernameHint}
              name="username"
              defaultValue={chat.username ?? ''}
              maxLength={31}
              spellCheck={false}
              autoComplete="off"
            />
          </Form>
        )}
      </Section>
      <Section title={words.reset} body={words.resetBody(chat.resetWaitHours)}>
        <Reset reset={chat.reset} reload={reload} />
      </Section>
    </>
  );
}

function GoBack({ username, reload }: { username: string; reload: () => Promise<void> }) {
  const { run, refused, isBusy } = useAction();
  return (
    <>
      <RefusalNote refused={refused} />
      <Button
        className="self-start"
        disabled={isBusy}
        onClick={() => run(() => ask('chat/username', { username }).then(reload))}
      >
        {texts.chat.goBack(username)}
      </Button>
    </>
  );
}

function Reset({ reset, reload }: { reset: NonNullable<ChatSecurity>['reset']; reload: () => Promise<void> }) {
  const [code, setCode] = useState<string | null>(null);
  const { run, refused } = useAction();
  const { status } = reset;
  const words = texts.chat;
  const isReady = status === 'ready' || status === 'code_issued';
  const act = (path: string) => () =>
    run(async () => {
      const answer = await ask<{ code?: string }>(path, {});
      await reload();
      setCode(answer.code ?? null);
    });

  return (
    <>
      {status === 'pending' && <Callout live tone="warning" title={words.pending(formatTime(reset.available_at!))} />}
      {isReady && !code && <Callout tone="warning" title={words.ready(formatTime(reset.expires_at!))} />}
      {status === 'issued' && <Callout tone="warning" title={words.issued(formatTime(reset.issued_at!))} />}
      {isReady && code && (
        <CopyField label={words.code} value={code} hint={words.codeUntil(formatTime(reset.code_expires_at!))} />
      )}
      <RefusalNote refused={refused} />
      <div className="flex items-center gap-3">
        {isReady && !code && <Button onClick={act('chat/reset/code')}>{words.getCode}</Button>}
        {isReady || status === 'pending' ? (
          // At the far side, so that a double click on the button before it does not take the request back.
          <Button key="cancel" className="ml-auto" onClick={act('chat/reset/cancel')}>
            {words.cancelReset}
          </Button>
        ) : (
          <Button key="request" variant="danger-soft" onClick={act('chat/reset')}>
            {words.requestReset}
          </Button>
        )}
      </div>
    </>
  );
}
