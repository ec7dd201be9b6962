// The cookies of one partition. The browser announces no changes, so lists are compared after whatever may change them.
import { randomUUID } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Cookie, CookieDetails, Cookies } from '../api';
import { attempt } from '../attempt';
import { MARKER_COOKIE, type Target } from '../browser/target';
import { createEventSource, type ReportError } from '../events';
import {
  type CookieChange,
  compareCookies,
  cookieKey,
  type ProtocolCookie,
  parseCookie,
  toProtocolCookie,
} from './cookie-changes';
import type { LivePage } from './live-page';

export type CookieJarDeps = { livePage: LivePage; storagePath: string | null; report: ReportError };

const LOOK_SOON_MS = 1_000;
const LOOK_AGAIN_MS = 3_000;
const LOOK_ANYWAY_MS = 30_000;
/** Pages sign in by requests that nobody hears of, but only while somebody uses them. */
const USED_FOR_MS = 15_000;
/** After a removal, until what may come in its place has had its time. */
const WATCHED_FOR_MS = 3_000;
/** All partitions look together, so that an application at rest wakes up once for all of them. */
const untilNextRound = () => LOOK_ANYWAY_MS - (Date.now() % LOOK_ANYWAY_MS);
const FLUSH_DOMAIN = /^cookie-flush-\d\.invalid$/;
const FLUSH_COUNT = 512; // so many waiting changes make the browser write its cookie file at once
const FLUSH_WAIT_MS = 1_000;
const PATIENT_FLUSH_WAIT_MS = 20_000; // no end of the application is waiting for that one

export function createCookieJar({ livePage, storagePath, report }: CookieJarDeps) {
  const changed = createEventSource<CookieChange>(report);
  /** What the last comparison saw; null before the first. */
  let known: Map<string, Cookie> | null = null;
  /** While no page runs, only the core can change cookies. */
  let isKnownExact = false;
  let lastLookAt = 0;
  let usedUntil = 0;
  let lastActivityAt = 0;
  let watchedUntil = 0;
  let nextLook: { timer: NodeJS.Timeout; at: number } | null = null;
  let ownRemoval: (cookie: Cookie) => boolean = () => false;

  const isVisible = ({ domain }: ProtocolCookie) => domain !== MARKER_COOKIE.domain && !FLUSH_DOMAIN.test(domain);

  async function read(page: Target, url?: string): Promise<Cookie[]> {
    const { cookies } = await (url === undefined
      ? page.send('Network.getAllCookies')
      : page.send('Network.getCookies', { urls: [url] }));
    const isWanted = (cookie: ProtocolCookie) => url === undefined || cookie.partitionKey === undefined;
    return cookies.filter((cookie) => isVisible(cookie) && isWanted(cookie)).map(parseCookie);
  }

  async function look(): Promise<readonly Cookie[]> {
    const wasInUse = livePage.isInUse();
    lastLookAt = performance.now();
    const cookies = await livePage.use((page) => read(page));
    const before = known;
    known = new Map(cookies.map((cookie) => [cookieKey(cookie), cookie]));
    isKnownExact = !wasInUse && !livePage.isInUse();
    if (before) {
      const facts = { nowMs: Date.now(), isOwnRemoval: ownRemoval };
      const changes = compareCookies(before, known, facts);
      if (changes.some(({ cause }) => cause === 'expired-overwrite')) {
        watchedUntil = performance.now() + WATCHED_FOR_MS;
        lookLater(LOOK_SOON_MS);
      }
      for (const change of changes) changed.emit(change);
    }
    return cookies;
  }

  function pauseMs(): number {
    if (performance.now() < watchedUntil) return LOOK_SOON_MS;
    // A look just after a request may have come before its answer.
    const isEarly = lastActivityAt > lastLookAt - LOOK_SOON_MS;
    return isEarly || performance.now() < usedUntil ? LOOK_AGAIN_MS : untilNextRound();
  }

  function lookLater(delayMs: number) {
    const at = performance.now() + delayMs;
    if (nextLook && nextLook.at <= at) return;
    clearTimeout(nextLook?.timer);
    const timer = setTimeout(() => {
      nextLook = null;
      if (!livePage.isInUse()) return;
      look()
        .catch(() => {}) // the page closed; the next one compares again
        .finally(() => lookLater(pauseMs()));
    }, delayMs);
    nextLook = { timer: timer.unref(), at };
  }

  /** Runs a removal of the core's own, so that what disappears is reported as such. */
  async function removing(isRemoved: (cookie: Cookie) => boolean, work: (page: Target) => Promise<unknown>) {
    if (!known) await look();
    await livePage.use(work);
    ownRemoval = isRemoved;
    try {
      await look();
    } finally {
      ownRemoval = () => false;
    }
  }

  const cookies: Cookies = Object.freeze({
    async list({ isSession, url, name }: { isSession?: boolean; url?: string; name?: string } = {}) {
      const isAsleep = isKnownExact && !livePage.isInUse();
      const found =
        url !== undefined
          ? await livePage.use((page) => read(page, url))
          : isAsleep && known
            ? [...known.values()].filter(
                ({ expirationDate = Number.POSITIVE_INFINITY }) => expirationDate * 1000 > Date.now(),
              )
            : await look();
      return found.filter(
        (cookie) =>
          (isSession === undefined || cookie.session === isSession) && (name === undefined || cookie.name === name),
      );
    },
    async set(details: CookieDetails) {
      if (!known) await look(); // so that this one counts as a change
      isKnownExact = false;
      const { success } = await livePage.use((page) => {
        return page.send('Network.setCookie', toProtocolCookie(details));
      });
      if (!success) throw new Error('the browser did not take the cookie');
      if (livePage.isInUse()) lookLater(50);
      else await look();
    },
    remove: (url: string, name: string) =>
      removing(
        (cookie) => cookie.name === name,
        (page) => page.send('Network.deleteCookies', { url, name }),
      ),
    async flush({ always } = { always: false }) {
      // Without a page the browser has closed the file, with everything in it.
      if (storagePath === null || !(always || livePage.isInUse())) return;
      const file = join(storagePath, 'Cookies');
      const expires = Date.now() / 1000 + 5;
      const names = [randomUUID(), ...Array(FLUSH_COUNT - 1).keys()].map(String);
      const fillers = names.map((name, index) => {
        return { url: `https://cookie-flush-${index % 4}.invalid/`, name, value: '', expires };
      });
      // While the journal holds anything, the file is half written, and an end of the browser would undo that.
      const isWritten = () => readFileSync(file).includes(names[0]!) && statSync(`${file}-journal`).size === 0;
      await livePage.use((page) => page.send('Network.setCookies', { cookies: fillers }));
      const end = performance.now() + (always ? PATIENT_FLUSH_WAIT_MS : FLUSH_WAIT_MS);
      while (!attempt(isWritten, () => false)) {
        if (performance.now() > end) throw new Error('the browser did not write its cookies');
        await new Promise((resolve) => setTimeout(resolve, 20));
      }
    },
    onChanged: changed.listen,
    replacedWithinMs: 2 * LOOK_SOON_MS, // a look on a busy computer takes a while itself
  });
  /** Busy pages make hundreds of requests. */
  function lookSoon() {
    lastActivityAt = performance.now();
    lookLater(Math.max(LOOK_SOON_MS, lastLookAt + LOOK_AGAIN_MS - lastActivityAt));
  }

  return Object.freeze({
    cookies,
    /** Before the first document of a page: what comes later is a change. */
    async begin() {
      isKnownExact = false;
      if (!known) await look();
      lookLater(untilNextRound());
    },
    /** A request was made, which may bring cookies. */
    noteActivity: lookSoon,
    /** Somebody uses a page. */
    noteUse() {
      usedUntil = performance.now() + USED_FOR_MS;
      lookSoon();
    },
    clear: (work: (page: Target) => Promise<unknown>) =>
      removing(
        () => true,
        async (page) => {
          const marker = await page.send('Network.getCookies', {
            urls: [MARKER_COOKIE.url],
          });
          await work(page);
          for (const { name, value } of marker.cookies) {
            await page.send('Network.setCookie', { url: MARKER_COOKIE.url, name, value });
          }
        },
      ),
    stop() {
      clearTimeout(nextLook?.timer);
      nextLook = null;
    },
  });
}
