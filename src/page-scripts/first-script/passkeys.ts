// Only the core knows whether a person has just used the page that asks for a passkey.
import type { Core } from './core';
import type { Guards } from './guards';

export function answerPasskeys(guards: Pick<Guards, 'answer'>, core: Pick<Core, 'ask'>) {
  guards.answer('mayUsePasskey', () => core.ask('svc:webauthn-allowed', []) === true);
}
