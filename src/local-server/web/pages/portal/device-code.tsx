// A desktop asks to sign in: allow it or deny it.
import { useEffect, useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import { Callout } from '../../../../ui/kit/controls/callout';
import type { CodeView, Visitor } from '../../contract';
import { Field, Form } from '../parts/form';
import { LoneCard } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { ask } from '../server';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';
import { SignIn } from './sign-in';

const PLATFORMS: Record<string, string> = { win32: 'Windows', darwin: 'macOS', linux: 'Linux' };

const tidyCode = (typed: string) =>
  typed
    .toUpperCase()
    .replace(/[^A-Z]/g, '')
    .replace(/^(.{4})(?=.)/, '$1-');

export function DeviceCode({ visitor }: { visitor: Visitor | null }) {
  const code = tidyCode(new URLSearchParams(location.search).get('code') ?? '');
  const [view, setView] = useState<CodeView | null>(null);
  const { run, isBusy, refused } = useAction();
  const decide = (isAllowed: boolean) => run(async () => setView(await ask(`device-codes/${code}`, { isAllowed })));

  useEffect(() => {
    if (code) void run(async () => setView(await ask(`device-codes/${code}`)));
  }, [code, run]);

  if (code && !view && !refused) return null;
  if (!view && !visitor) return <SignIn />;
  return (
    <LoneCard title={texts.code.title}>
      <RefusalNote refused={refused} />
      {!view && (
        <Form
          submitLabel={texts.code.next}
          onSubmit={async (typed) => location.assign(`?code=${tidyCode(typed['code']!)}`)}
        >
          <Field
            label={texts.code.enter}
            name="code"
            defaultValue={code}
            autoComplete="off"
            className="font-mono uppercase"
          />
        </Form>
      )}
      {view?.state === 'approved' && <Callout live tone="success" title={texts.code.approved} />}
      {view?.state === 'denied' && <Callout live tone="neutral" title={texts.code.denied} />}
      {view?.state === 'pending' && (
        <>
          <p className="text-body">
            {texts.code[view.isForChat ? 'chatQuestion' : 'question'](visitor?.account.email ?? '')}
          </p>
          <div className="rounded-lg border border-line bg-sunken p-4 text-center">
            <p className="font-mono font-semibold text-headline tracking-widest">{code}</p>
            <p className="mt-1 break-words text-muted">
              {view.name} · {PLATFORMS[view.platform] ?? view.platform} · Halvana {view.appVersion}
            </p>
          </div>
          <p className="text-muted">{texts.code.warning}</p>
          <div className="grid grid-cols-2 gap-2">
            <Button aria-disabled={isBusy} onClick={() => decide(false)}>
              {texts.code.deny}
            </Button>
            <Button variant="primary" aria-disabled={isBusy} onClick={() => decide(true)}>
              {texts.code.allow}
            </Button>
          </div>
        </>
      )}
    </LoneCard>
  );
}
