// The ways in: a password, a new account, or a link that works once.
import { useEffect } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import { Spinner } from '../../../../ui/kit/controls/spinner';
import { Field, Form, NewPasswordField } from '../parts/form';
import { LoneCard } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { enter } from '../server';
import { lang, texts } from '../texts/texts';
import { useAction } from '../use-action';

const Link = ({ to, children }: { to: string; children: string }) => (
  <Button asChild variant="link">
    <a href={to}>{children}</a>
  </Button>
);
const EmailField = () => <Field label={texts.common.email} name="email" type="email" autoComplete="username" />;

/** Stands in place of the page that was asked for, which follows. A device code is carried through a sign-up. */
export const SignIn = () => (
  <LoneCard title={texts.signIn.title}>
    <Form
      submitLabel={texts.signIn.title}
      onSubmit={(values) => enter('sign-in', values)}
      aside={<Link to={`/daftar${location.search}`}>{texts.signIn.toSignUp}</Link>}
    >
      <EmailField />
      <Field label={texts.common.password} name="password" type="password" autoComplete="current-password" />
    </Form>
    <p className="text-caption text-muted">{texts.signIn.noPassword}</p>
  </LoneCard>
);

export function SignUp() {
  const next = new URLSearchParams(location.search).has('code') ? `/device${location.search}` : '/';
  return (
    <LoneCard title={texts.signUp.title}>
      <Form
        submitLabel={texts.signUp.submit}
        onSubmit={(values) => enter('sign-up', { ...values, locale: lang }, next)}
        aside={<Link to={next}>{texts.signUp.toSignIn}</Link>}
      >
        <Field label={texts.common.name} name="name" autoComplete="name" maxLength={100} />
        <EmailField />
        <NewPasswordField label={texts.common.password} />
      </Form>
    </LoneCard>
  );
}

export function Handoff() {
  const { run, refused } = useAction();
  useEffect(() => {
    const secret = location.hash.slice('#c='.length);
    history.replaceState(null, '', location.pathname);
    void run(() => enter('handoff', { secret }));
  }, [run]);

  return (
    <LoneCard title={texts.handoff.title}>
      {refused ? <RefusalNote refused={refused} /> : <Spinner />}
      {refused && <Link to="/">{texts.signIn.title}</Link>}
    </LoneCard>
  );
}
