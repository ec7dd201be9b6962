/*
 * Lays each partial form over an empty, unsubmitted PIN form and checks which errors show, in the
 * order current, secret, repeat.
 */
import { expect, test } from 'vitest';
import { resolveFormErrors, type SecretForm } from './secret-form';

test.each<[Partial<SecretForm>, string[]]>([
  [{ secret: '204' }, []],
  [{ secret: '2048' }, ['pinLength']],
  [{ secret: '890123' }, ['pinWeak']],
  [{ secret: '204816', repeat: '999' }, []],
  [{ secret: '204816', repeat: '204817' }, ['mismatch']],
  [{ secret: '204816', repeat: '204', current: '1', isSubmitted: true }, ['mismatch']],
  [{ method: 'password', secret: 'abc', isSubmitted: true }, ['empty', 'passwordLength', 'empty']],
])('%o shows %o', (form, errors) => {
  const shown = resolveFormErrors({ method: 'pin', current: '', secret: '', repeat: '', isSubmitted: false, ...form });
  // Fields without an error vanish through `?? []`, and 'privacy.lock.dialog.mismatch' is compared
  // as 'mismatch'.
  expect(Object.values(shown).flatMap((key) => key?.split('.').at(-1) ?? [])).toEqual(errors);
});
