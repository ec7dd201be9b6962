// Live chat lists. While somebody looks at one, the hub holds a lease on it and keeps a copy, in memory only.
import { createEvent, type Unsubscribe } from '../../shared/base/event';
import { isoTime, MINUTE_MS, SECOND_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { applyInboxFrame, type InboxCopy, type InboxFrame, InboxFrameRule } from './inbox-copy';
import type { Inventories } from './inventories';
import type { Link } from './link';
import type { Links } from './links';

export type InboxesDeps = { links: Links; inventories: Pick<Inventories, 'handles' | 'onHandles'> };

/**
 * `copy` is null until a snapshot arrives and again once the link is down. `isBehind` is set when
 * a frame did not fit, and makes the next renewal ask for a snapshot.
 */
type Watched = { watchers: number; copy: InboxCopy | null; isBehind: boolean };
/**
 * One per device. The map keeps the order in which accounts were first watched, which `renew`
 * relies on.
 */
type Lease = { accounts: Map<string, Watched>; cancelRenewal?: Unsubscribe; frameTimes: number[] };

const LEASE_MS = 2 * MINUTE_MS;
const MAX_WATCHED = 8;
/** A desktop keeps to 10; the rest is for frames that were held up and arrive together. */
const MAX_FRAMES_PER_SECOND = 40;

export function createInboxes({ clock, onError }: Frame, { links, inventories }: InboxesDeps) {
  const leases = new Map<string, Lease>();
  const changed = createEvent<{ deviceId: string; account: string }>(onError);

  // Sends the whole list of watched accounts each time, also an empty one, which ends the lease.
  // Without a link that handles 'inbox' it sends nothing and sets no timer; the `onHandles`
  // listener below starts it again.
  function renew(deviceId: string) {
    const [lease, link] = [leases.get(deviceId), links.of(deviceId)];
    if (!lease) return;
    lease.cancelRenewal?.();
    if (lease.accounts.size === 0) leases.delete(deviceId);
    if (!link || !inventories.handles(link, 'inbox')) return;

    // With nine accounts watched, the one watched longest is left out until another is released.
    const newest = [...lease.accounts].slice(-MAX_WATCHED);
    const watch = newest.map(([account, { copy, isBehind }]) => ({ account, snapshot: !copy || isBehind }));
    link.send({ type: 'inbox_watch', watch, until: isoTime(clock.now() + LEASE_MS) });
    if (watch.length > 0) lease.cancelRenewal = clock.after(LEASE_MS / 2, () => renew(deviceId));
  }

  // Counts over a sliding second of real time. `push` returns the new length, never 0, so a frame
  // that is let through is recorded in the same step; a refused one is not.
  function isTooFast(lease: Lease) {
    const nowMs = performance.now();
    lease.frameTimes = lease.frameTimes.filter((atMs) => atMs > nowMs - SECOND_MS);
    return lease.frameTimes.length >= MAX_FRAMES_PER_SECOND || !lease.frameTimes.push(nowMs);
  }

  function take(link: Link, frame: InboxFrame) {
    const { account, epoch, seq } = frame;
    const object = (status: string, more = {}) =>
      link.send({ type: 'inbox_ack', account, epoch, seq, status, ...more });
    const lease = leases.get(link.device.id);
    const watched = lease?.accounts.get(account);
    if (!lease || !watched) return object('no_watch');
    // Taking content away is never held up.
    if (frame.state === 'ok' && isTooFast(lease)) return object('rate_limited', { retry_after_ms: SECOND_MS });

    const copy = applyInboxFrame(watched.copy, frame);
    // On a gap the old copy stays and is still shown. For a copy at 2, a delta numbered 4 gets
    // 'resync', and a snapshot brings it up to date.
    watched.isBehind = !copy;
    if (!copy) return object('resync');
    watched.copy = copy;
    changed.emit({ deviceId: link.device.id, account });
  }

  links.announce('inbox');
  links.serve({ type: 'inbox', rule: InboxFrameRule, maxBytes: 65_536, take });
  inventories.onHandles('inbox', ({ device }) => renew(device.id));
  links.onDown(({ device }) => {
    for (const [account, watched] of leases.get(device.id)?.accounts ?? []) {
      // Dropped with the link, while the watchers stay, so the next link is asked for a fresh
      // snapshot.
      watched.copy = null;
      changed.emit({ deviceId: device.id, account });
    }
  });

  return Object.freeze({
    /** Holds the lease, also across links, until the answer is called. `account` is a service's id. */
    watch(deviceId: string, account: string): Unsubscribe {
      const lease: Lease = leases.get(deviceId) ?? { accounts: new Map(), frameTimes: [] };
      const watched = lease.accounts.get(account) ?? { watchers: 0, copy: null, isBehind: false };
      leases.set(deviceId, lease);
      lease.accounts.set(account, watched);
      // Later watchers share the same copy and cause no frame.
      if (++watched.watchers === 1) renew(deviceId);

      let isWatching = true;
      return () => {
        // Without this guard a second call would take away another watcher's count.
        if (!isWatching) return;
        isWatching = false;
        if (--watched.watchers > 0) return;
        // Must come before `renew`, which drops the lease once no account is left.
        lease.accounts.delete(account);
        renew(deviceId);
      };
    },
    copyOf: (deviceId: string, account: string) => leases.get(deviceId)?.accounts.get(account)?.copy ?? null,
    onChange: changed.on,
  });
}
