// Keeps the pages of a public site away from this computer and its neighbourhood. The browser does that by itself only
// where it sees the address that it connects to, and behind the router it never does.
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page, RequestFacts, Unsubscribe } from '../api';
import { waitAtMost } from '../wait-at-most';
import { targetOf, type WayTarget } from './proxy/proxy-rules';
import { RouteError } from './route-error';

export type LocalNetworkGuardDeps = {
  /** Empty where a proxy looks the name up: this computer must not ask for it. */
  addressesOf: (target: WayTarget) => Promise<readonly string[]>;
  /**
   * The host of a home that was once found on a public address. It outlasts this run: else a site could make its name
   * lead here at the next start, and count as living here.
   */
  publicHome?: { read: () => string | null; write: (host: string) => void };
  /** `judgedPatterns` has another answer now. */
  onJudgedChanged?: () => void;
  /** `closedToWorker` has another answer now. The window waits until the workers know it. */
  tellWorkers?: () => Promise<void>;
};
type Home = { target: WayTarget; isPrivate: Promise<boolean> | null; isKnownPrivate: boolean; isNotedPublic?: boolean };
export type LocalNetworkGuard = ReturnType<typeof createLocalNetworkGuard>;

const PRIVATE = new BlockList(); // it also knows these where they are written as IPv6
for (const range of [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12', '192.168.0.0/16'],
  ...['::/127', 'fc00::/7', 'fe80::/10', 'fec0::/10'],
]) {
  const [network = '', prefix] = range.split('/');
  PRIVATE.addSubnet(network, Number(prefix), isIP(network) === 6 ? 'ipv6' : 'ipv4');
}

/** A name server that does not answer keeps no window from its way. */
const LOOKUP_MS = 1_000;
/** After a refusal, others that were asked for at the same time may still wait in the browser. */
const QUIET_MS = 500;
const QUIET_AT_MOST_MS = 10_000;
/** Some public addresses fit too. */
const MAYBE_PRIVATE = ['0.', '10.', '100.', '127.', '169.254.', '172.', '192.168.', '[', 'localhost', '*.localhost'];

export const isLoopbackName = (host: string) => /(?:^|\.)localhost\.?$/i.test(host);

/** As far as the text itself tells: any other name may still lead there. */
export function isPrivateHost(host: string): boolean {
  const family = isIP(host);
  return family === 0 ? isLoopbackName(host) : PRIVATE.check(host, family === 6 ? 'ipv6' : 'ipv4');
}

/** Judges the very addresses that the connection gets: a second question could have another answer. */
export const guardLookup =
  (lookup: LookupFunction, mayBePrivate: () => Promise<boolean>): LookupFunction =>
  (name, wanted, answer) =>
    lookup(name, { ...wanted, all: true }, async (error, found) => {
      if (error || typeof found === 'string') return answer(error, '');
      const open = found.filter(({ address }) => !isPrivateHost(address));
      const allowed = open.length === found.length || (await mayBePrivate()) ? found : open;
      const [first] = allowed;
      if (!first) return answer(new RouteError('ERR_NETWORK_ACCESS_DENIED') as never, '');
      return wanted.all ? answer(null, allowed) : answer(null, first.address, first.family);
    });

const keyOf = ({ host, port }: WayTarget) => `${host}:${port}`;
const keyOfAddress = (address: string) => (URL.canParse(address) ? keyOf(targetOf(address)) : '');

/**
 * The router learns only whose partition a connection is for. So everything is open to a service that lives on a
 * private address itself; to any other only the host and port that one of its windows is going to, or stands on.
 */
export function createLocalNetworkGuard({
  addressesOf,
  publicHome,
  onJudgedChanged,
  tellWorkers,
}: LocalNetworkGuardDeps) {
  let home: Home | null = null;
  const goingTo = new Map<number, string>(); // by page
  const standingOn = new Map<number, string>();
  const reachedPrivately = new Set<string>();
  /** When the router last refused somebody the way there. */
  const refusedAt = new Map<string, number>();
  /** The encrypted private sites to which windows have gone from a public one. */
  const visited = new Set<string>();

  function judgeAnew() {
    onJudgedChanged?.();
    if (visited.size > 0) tellWorkers?.();
  }

  function noteHome(known: Home, isPrivate: boolean) {
    if (known.isKnownPrivate === isPrivate) return;
    known.isKnownPrivate = isPrivate;
    judgeAnew();
  }

  function notePublicHome(known: Home) {
    if (known.isNotedPublic) return; // each connection tells of it
    known.isNotedPublic = true;
    const { host } = known.target;
    if (publicHome && publicHome.read() !== host) publicHome.write(host);
  }

  function isHomePrivate(known: Home): Promise<boolean> {
    known.isPrivate ??= addressesOf(known.target).then(
      (addresses) => {
        const isPrivate = addresses.length > 0 && addresses.every(isPrivateHost);
        if (!isPrivate && addresses.length > 0) notePublicHome(known);
        noteHome(known, isPrivate);
        return isPrivate;
      },
      () => {
        known.isPrivate = null; // the network may be back for the next request
        return false;
      },
    );
    return known.isPrivate;
  }

  /** `isFromElsewhere`: the request itself shows that a page of another site makes it, and is no navigation. */
  async function mayBePrivate(target: WayTarget, isFromElsewhere: boolean): Promise<boolean> {
    if (!home) return true;
    const isVisited = [...goingTo.values(), ...standingOn.values()].includes(keyOf(target));
    return (isVisited && !isFromElsewhere) || isHomePrivate(home);
  }

  function noteReachedPrivately(target: WayTarget) {
    const key = keyOf(target);
    if (reachedPrivately.has(key)) return;
    reachedPrivately.add(key);
    if (!isPrivateHost(target.host)) onJudgedChanged?.();
  }

  const isKnownPrivate = (target: WayTarget) => isPrivateHost(target.host) || reachedPrivately.has(keyOf(target));

  function judgedPatterns(): string[] {
    if (!home || home.isKnownPrivate) return [];
    const ownKey = keyOf(home.target);
    const names = [...reachedPrivately].filter((key) => key !== ownKey);
    return [...MAYBE_PRIVATE, ...names.map((key) => key.replace(/:443$/, '/'))].map((start) => `https://${start}*`);
  }

  /** `origin`: whose page or worker asks. */
  async function mayAsk(address: string, origin: string | null): Promise<boolean> {
    const target = targetOf(address);
    return !isKnownPrivate(target) || mayBePrivate(target, keyOfAddress(origin ?? '') !== keyOf(target));
  }

  async function learnWhereItLeads(target: WayTarget) {
    const addresses = await addressesOf(target).catch(() => []); // the router will say so too
    if (addresses.some(isPrivateHost)) noteReachedPrivately(target);
  }

  async function prepareVisit(from: Home, address: string) {
    const target = targetOf(address);
    if (from.isKnownPrivate || from.target.host === target.host) return;
    if (!isKnownPrivate(target)) await waitAtMost(LOOKUP_MS, learnWhereItLeads(target));
    if (!isKnownPrivate(target)) return;
    visited.add(new URL(address).origin);
    await tellWorkers?.();
    await waitUntilQuiet(target);
  }

  /** Nobody could judge what was asked for before it was known that the name leads here. */
  async function waitUntilQuiet(target: WayTarget) {
    const last = performance.now() + QUIET_AT_MOST_MS;
    for (;;) {
      const until = Math.min((refusedAt.get(keyOf(target)) ?? Number.NEGATIVE_INFINITY) + QUIET_MS, last);
      if (until <= performance.now()) return;
      await pause(until - performance.now(), undefined, { ref: false });
    }
  }

  return Object.freeze({
    /** A partition without a home is no service's, and may reach everything. */
    setHome(address: string) {
      if (!URL.canParse(address)) return; // no page is opened for it
      const target = targetOf(address);
      const isSettled = isPrivateHost(target.host) || publicHome?.read() === target.host;
      const isKnownPrivate = isPrivateHost(target.host);
      home = { target, isPrivate: isSettled ? Promise.resolve(isKnownPrivate) : null, isKnownPrivate };
      judgeAnew();
    },
    mayBePrivate,
    noteRefused(target: WayTarget) {
      const now = performance.now();
      for (const [key, at] of refusedAt) if (at + QUIET_MS < now) refusedAt.delete(key);
      refusedAt.set(keyOf(target), now);
    },
    /** Whether only a window that visits the private site opens the way to it: then it is the site's own alone. */
    isOpenToVisitor: async (target: WayTarget) => isKnownPrivate(target) && !(await mayBePrivate(target, true)),
    /** The router sees only a tunnel of it, which cannot tell a visited site's own sockets from those of others. */
    mayOpenSocket: mayAsk,
    /** For the same reason the browser holds back the encrypted requests that fit `judgedPatterns`, and asks here. */
    mayRequest: async ({ url, type, initiator, frame }: Pick<RequestFacts, 'url' | 'type' | 'initiator' | 'frame'>) =>
      type === 'mainFrame' || !url.startsWith('https:') || mayAsk(url, initiator ?? frame?.parent?.origin ?? null),
    judgedPatterns,
    /** What a worker of that address must refuse by itself. The router keeps all from where no window has gone. */
    closedToWorker: (address: string): string[] =>
      home && !home.isKnownPrivate ? [...visited].filter((origin) => origin !== new URL(address).origin) : [],
    noteConnected(target: WayTarget, address: string) {
      if (isPrivateHost(address)) return noteReachedPrivately(target);
      reachedPrivately.delete(keyOf(target));
      if (home?.target.host !== target.host) return;
      home.isPrivate = Promise.resolve(false);
      noteHome(home, false);
      notePublicHome(home);
    },
    /** The window waits for it: the way must not be open before the browser holds back what others send there. */
    async noteNavigation(page: number, address: string) {
      if (home && address.startsWith('https:')) await prepareVisit(home, address);
      goingTo.set(page, keyOfAddress(address));
    },
    /** A page that came from a public address gains nothing when its name is made to lead elsewhere later. */
    noteArrival(page: number, address: string) {
      const key = keyOfAddress(address);
      standingOn.set(page, key !== '' && isKnownPrivate(targetOf(address)) ? key : '');
      if (goingTo.get(page) === key) goingTo.delete(page);
    },
    noteStop(page: number) {
      // Of a new popup it is the empty first document that stops, just before the one arrives to which it is going.
      if (standingOn.has(page)) goingTo.delete(page);
    },
    forget(page: number) {
      goingTo.delete(page);
      standingOn.delete(page);
    },
  });
}

/** Tells the guard where a page stands. Where it goes is told by its requests, once the core has agreed to them. */
export function followPage(guard: LocalNetworkGuard, page: Page): Unsubscribe {
  const stops = [
    page.onCommitted(({ url }) => guard.noteArrival(page.id, url)),
    page.onLoadingStopped(() => guard.noteStop(page.id)),
  ];
  return () => {
    for (const stop of stops) stop();
    guard.forget(page.id);
  };
}
