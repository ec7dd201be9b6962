// A page may ask for a passkey only while a person is using it. It hears of a refusal as browsers tell it when the
// person is elsewhere. Passkeys inside sign-in fields are never offered.
import { GUARD_EVENTS } from './guard-events';
import { apply, getterOf, listen, replaceMethod, setTimer, tellFirstScript, toText } from './natives';
import type { Guard } from './start-guards';

const notFocusedMessage = 'The operation is not allowed at this time because the page does not have focus.';
const notAllowedMessage =
  'The operation either timed out or was not allowed. See: https://www.w3.org/TR/webauthn-2/#sctn-privacy-considerations-client.';

type Options = { publicKey?: unknown; mediation?: unknown; signal?: unknown };
const isObject = (value: unknown) => typeof value === 'object' && value !== null;

export const installWebAuthnGuard: Guard = (secret) => {
  const container = navigator.credentials;
  if (!container) return; // the page came over an insecure connection
  const NativePromise = Promise;
  const NativeException = DOMException;
  const ownDocument = document;
  const { hasFocus } = Document.prototype;
  const { userActivation } = navigator;
  const visibilityState = getterOf(Document.prototype, 'visibilityState');
  const isActive = getterOf(UserActivation.prototype, 'isActive');
  const isAborted = getterOf(AbortSignal.prototype, 'aborted');
  const reasonOf = getterOf(AbortSignal.prototype, 'reason');

  /** Answers what speaks against the request. */
  function findObjection(): string | null {
    if (visibilityState(ownDocument) !== 'visible' || !apply(hasFocus, ownDocument, [])) return notFocusedMessage;
    if (isActive(userActivation) !== true) return notAllowedMessage;
    return tellFirstScript(secret + GUARD_EVENTS.mayUsePasskey) ? null : notFocusedMessage;
  }

  async function refuse(message: string): Promise<never> {
    await new NativePromise<void>((next) => setTimer(next, 0)); // a page that tries again at once would never rest
    throw new NativeException(message, 'NotAllowedError');
  }

  /** Signals that are none, or aborted already: the browser refuses those in its own words. */
  function isPending(signal: unknown): boolean {
    try {
      return signal === undefined || isAborted(signal) === false;
    } catch {
      return false;
    }
  }

  const waitForAbort = (signal: unknown) =>
    new NativePromise<never>((_, reject) => {
      if (signal) listen(signal as AbortSignal, 'abort', () => reject(reasonOf(signal)));
    });

  for (const method of ['get', 'create'] as const) {
    replaceMethod(CredentialsContainer.prototype, method, async (native, receiver, args) => {
      const given = args[0] as Options;
      if (receiver !== container || !isObject(given)) return apply(native, receiver, args);
      // Everything that decides is read once, and the browser gets what was read.
      const { publicKey, signal } = given;
      const mediation = given.mediation === undefined ? undefined : toText(given.mediation);
      const options: object = { ...given, __proto__: null, publicKey, signal, mediation };
      if (isObject(publicKey) && isPending(signal)) {
        if (mediation === 'conditional') return method === 'get' ? waitForAbort(signal) : refuse(notAllowedMessage);
        const objection = findObjection();
        if (objection) return refuse(objection);
      }
      return apply(native, receiver, [options]);
    });
  }

  replaceMethod(PublicKeyCredential, 'isConditionalMediationAvailable', async () => false);
  replaceMethod(PublicKeyCredential, 'getClientCapabilities', async (native, receiver, args) => {
    const capabilities = (await apply(native, receiver, args)) as Record<string, boolean>;
    for (const name of ['conditionalGet', 'conditionalCreate']) {
      if (name in capabilities) capabilities[name] = false;
    }
    return capabilities;
  });
};
