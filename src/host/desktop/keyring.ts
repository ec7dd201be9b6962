// Keeps one key of the application in the desktop's keyring (org.freedesktop.secrets).
import type { Bus, BusCall } from './bus';

const SERVICE = 'org.freedesktop.secrets';
const ROOT = '/org/freedesktop/secrets';
const INTERFACE = 'org.freedesktop.Secret';
/** KDE's wallet is a keyring, too, but only from its start on, and no login without a password starts it. */
const WALLETS = ['6', '5'].map((version) => ({
  service: `org.kde.kwalletd${version}`,
  path: `/modules/kwalletd${version}`,
  interface: 'org.kde.KWallet',
}));
const NOTHING = '/'; // the service's word for "no object"
/** The user may have to type the keyring's password first. */
const PROMPT_TIMEOUT_MS = 10 * 60_000;

export type KeyringDeps = {
  bus: Bus;
  appName: string;
  attributes: Readonly<Record<string, string>>;
  /** Whether the keyring may show its own window. */
  mayAsk: boolean;
  /** It waits for the user. */
  onQuestion?: () => void;
};

export const hasKeyring = (bus: Bus) => bus.hasService(SERVICE);
export const onKeyringStarted = (bus: Bus, listener: () => void) =>
  bus.followService(SERVICE, (isRunning) => isRunning && listener());

/** Starts the keyring of a desktop that has it, but does not run it yet. */
export async function wakeKeyring(bus: Bus): Promise<void> {
  if (hasKeyring(bus)) return;
  const wallet = WALLETS.find(({ service }) => bus.hasService(service));
  // It answers once it is ready; one that the person has switched off ends without a word.
  if (wallet) await bus.call({ ...wallet, member: 'isEnabled' }).catch(() => {});
}

/** The kept key; a new one from `makeKey` when there is none yet. Fails when the user refuses to open the keyring. */
export async function fetchKey(
  { bus, appName, attributes, mayAsk, onQuestion = () => {} }: KeyringDeps,
  makeKey: () => Buffer,
): Promise<Buffer> {
  const call = async (path: string, name: string, rest: Partial<BusCall> = {}) => {
    const dot = name.lastIndexOf('.');
    const method = { interface: INTERFACE + name.slice(0, dot), member: name.slice(dot + 1) };
    return bus.call({ service: SERVICE, path, ...method, ...rest });
  };

  /** Some steps need the user: the keyring shows its own window and tells the result at the end. */
  async function finish(result: unknown, prompt: unknown): Promise<unknown> {
    if (prompt === NOTHING) return result;
    if (!mayAsk) throw new Error('The keyring is locked');
    const source = { service: SERVICE, path: String(prompt), interface: `${INTERFACE}.Prompt`, member: 'Completed' };
    onQuestion();
    let stop = () => {};
    let timer: NodeJS.Timeout | undefined;
    try {
      return await new Promise((resolve, reject) => {
        stop = bus.follow(source, ({ args: [isDismissed, answer] }) =>
          isDismissed ? reject(new Error('The keyring stays locked')) : resolve(answer),
        );
        timer = setTimeout(() => reject(new Error('Nobody opened the keyring')), PROMPT_TIMEOUT_MS).unref();
        call(String(prompt), '.Prompt.Prompt', { signature: 's', args: [''] }).catch(reject);
      });
    } finally {
      stop();
      clearTimeout(timer);
    }
  }

  async function unlock(path: string) {
    const [unlocked, prompt] = await call(ROOT, '.Service.Unlock', { signature: 'ao', args: [[path]] });
    await finish(unlocked, prompt);
  }

  async function findItem(): Promise<string | undefined> {
    const search = { signature: 'a{ss}', args: [Object.entries(attributes)] };
    const [unlocked, locked] = (await call(ROOT, '.Service.SearchItems', search)) as [string[], string[]];
    // Two first starts at the same time may each have stored a key: all must then choose the same one.
    const first = [...unlocked, ...locked].sort((a, b) => a.localeCompare(b, 'en', { numeric: true }))[0];
    if (first !== undefined && locked.includes(first)) await unlock(first);
    return first;
  }

  async function openCollection(): Promise<string> {
    const [existing] = await call(ROOT, '.Service.ReadAlias', { signature: 's', args: ['default'] });
    if (existing !== NOTHING) {
      await unlock(String(existing));
      return String(existing);
    }
    const properties = [[`${INTERFACE}.Collection.Label`, ['s', 'Login']]];
    const create = { signature: 'a{sv}s', args: [properties, 'default'] };
    const [made, prompt] = await call(ROOT, '.Service.CreateCollection', create);
    return String(await finish(made, prompt));
  }

  async function storeKey(session: string) {
    const collection = await openCollection();
    const properties = [
      [`${INTERFACE}.Item.Label`, ['s', `${appName} storage key`]],
      [`${INTERFACE}.Item.Attributes`, ['a{ss}', Object.entries(attributes)]],
    ];
    const secret = [session, Buffer.alloc(0), makeKey(), 'application/octet-stream'];
    const create = { signature: 'a{sv}(oayays)b', args: [properties, secret, false] };
    const [item, prompt] = await call(collection, '.Collection.CreateItem', create);
    await finish(item, prompt);
  }

  const [, session] = await call(ROOT, '.Service.OpenSession', { signature: 'sv', args: ['plain', ['s', '']] });
  try {
    let item = await findItem();
    if (item === undefined) {
      await storeKey(String(session));
      item = await findItem();
    }
    if (item === undefined) throw new Error('The keyring did not keep the key');
    const [secret] = await call(item, '.Item.GetSecret', { signature: 'o', args: [session] });
    return (secret as [string, Buffer, Buffer, string])[2];
  } finally {
    call(String(session), '.Session.Close').catch(() => {}); // the keyring forgets it by itself when we are gone
  }
}
