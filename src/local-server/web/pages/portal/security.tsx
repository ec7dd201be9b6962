// The password, where the account is signed in, the chat identity, and the account's end.
import { useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import type { Visitor } from '../../contract';
import { Field, Form, NewPasswordField } from '../parts/form';
import { Column, Section } from '../parts/page';
import { ask } from '../server';
import { texts } from '../texts/texts';
import { ChatIdentity } from './chat-identity';
import { SignIns } from './sign-ins';

export function Security({ visitor }: { visitor: Visitor }) {
  const [hasPassword, setHasPassword] = useState(visitor.hasPassword);
  const [isDeleting, setIsDeleting] = useState(false);
  const words = texts.security;
  const passwordField = (label: string) =>
    hasPassword && <Field label={label} name="current" type="password" autoComplete="current-password" />;

  return (
    <Column title={texts.nav.security}>
      <Section
        title={hasPassword ? words.changePassword : words.setPassword}
        body={words.passwordBody(visitor.account.email)}
      >
        <Form
          submitLabel={words.savePassword}
          doneText={words.saved}
          onSubmit={(values) => ask('account/password', values).then(() => setHasPassword(true))}
        >
          <input type="email" autoComplete="username" value={visitor.account.email} readOnly hidden />
          {passwordField(words.current)}
          <NewPasswordField label={words.next} />
        </Form>
      </Section>
      <SignIns hasPassword={hasPassword} />
      <ChatIdentity />
      <Section title={words.delete} body={words.deleteBody}>
        {isDeleting ? (
          <Form
            variant="danger"
            submitLabel={words.reallyDelete}
            onSubmit={(values) => ask('account/delete', values).then(() => location.assign('/'))}
            aside={
              <Button variant="ghost" onClick={() => setIsDeleting(false)}>
                {texts.common.cancel}
              </Button>
            }
          >
            {passwordField(texts.common.password)}
          </Form>
        ) : (
          // At the far side, so that a double click does not reach the button that follows.
          <Button variant="danger-soft" className="self-end" onClick={() => setIsDeleting(true)}>
            {words.delete}
          </Button>
        )}
      </Section>
    </Column>
  );
}
