// Asks the desktop's portal, which shows its own windows and answers when the user is done.
import type { Unsubscribe } from '../api';
import type { Bus } from './bus';

export const PORTAL = { service: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' };
export type PortalOptions = ReadonlyArray<readonly [name: string, value: readonly [type: string, value: unknown]]>;
export type PortalAnswer = { isCancelled: boolean; results: Readonly<Record<string, unknown>> };
export type PortalQuestion = {
  interface: string;
  member: string;
  signature: string;
  /** The arguments; the options go to their place in it. */
  args: (options: PortalOptions) => readonly unknown[];
  options: PortalOptions;
  /** Gives up: the portal's window goes, and the answer is that the user cancelled. */
  signal?: AbortSignal;
};

let lastToken = 0;

/** The portal's answer may take minutes. It fails when the portal has no such part. */
export async function askPortal(bus: Bus, question: PortalQuestion): Promise<PortalAnswer> {
  const token = `halvana_${process.pid}_${++lastToken}`;
  const sender = bus.name.slice(1).replaceAll('.', '_');
  const request = `${PORTAL.path}/request/${sender}/${token}`;
  const source = { service: PORTAL.service, interface: 'org.freedesktop.portal.Request', path: request };
  let stop: Unsubscribe = () => {};
  const answer = new Promise<PortalAnswer>((resolve) => {
    // Listen before the question is put: an answer without a window can come at once.
    stop = bus.follow({ ...source, member: 'Response' }, ({ args: [code, results] }) =>
      resolve({ isCancelled: code !== 0, results: Object.fromEntries(results as [string, unknown][]) }),
    );
  });
  const { interface: interfaceName, member, signature, args, options, signal } = question;
  try {
    const all: PortalOptions = [['handle_token', ['s', token]], ...options];
    await bus.call({ ...PORTAL, interface: interfaceName, member, signature, args: args(all) });
    return await (signal ? Promise.race([answer, givenUp(signal)]) : answer);
  } finally {
    stop();
    if (signal?.aborted) bus.call({ ...source, member: 'Close' }).catch(() => {}); // it was just answered
  }
}

function givenUp(signal: AbortSignal): Promise<PortalAnswer> {
  const cancelled = { isCancelled: true, results: {} };
  if (signal.aborted) return Promise.resolve(cancelled);
  return new Promise((resolve) => signal.addEventListener('abort', () => resolve(cancelled), { once: true }));
}

/** 0: this desktop's portal has no such part. */
export async function readPortalVersion(bus: Bus, interfaceName: string, timeoutMs = 2_000): Promise<number> {
  if (!bus.hasService(PORTAL.service)) return 0;
  const properties = { interface: 'org.freedesktop.DBus.Properties', member: 'Get', signature: 'ss' };
  const [version] = await bus
    .call({ ...PORTAL, ...properties, args: [interfaceName, 'version'], timeoutMs })
    .catch(() => [0]);
  return Number(version);
}
