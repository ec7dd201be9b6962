// The hub's side of live view: who may watch which computer. One person at a time works there, and stays until the next
// one has proven their PIN.

import { LIVE_VIEW_LIMITS } from '../../shared/sharing/live-view-limits';
import { memberSwitchMode, type ViewerMember } from '../../shared/sharing/live-view-member';
import type { LiveViewEndReason, LiveViewMode } from '../../shared/sharing/live-view-vocabulary';
import type { Accounts } from '../account/accounts';
import { SECOND_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { notFound, Refusal } from '../frame/refusal';
import type { Hub } from '../hub/hub';
import type { HubFrame } from '../hub/link';
import { readBrowserLabels } from './browser-labels';
import { createHubSession, type HubSession } from './hub-session';
import { createPastSessions } from './past-sessions';
import { openRelay, type Relay } from './relay';
import { DesktopSignalRule, type ViewerNews } from './signals';
import { decideWatchable, type Watchable } from './watchable';

/**
 * Decides who may watch a computer and keeps the running sessions, their relays and the ends that
 * absent desktops have yet to hear. `start` checks the wish, opens a relay, checks again and
 * creates the session, which from then on gets the desktop's frames by device and sid. A lost link
 * or a returning desktop is passed on to the sessions of that computer, while account changes and
 * `review` test every viewer anew. A session that ends leaves the list and is recorded as past,
 * and its relay closes shortly after.
 */
export type LiveViewDeps = {
  accounts: Pick<Accounts, 'get' | 'onChange'>;
  hub: Pick<Hub, 'devices' | 'links' | 'inventories'>;
};
/** Somebody else's computer, and what a team lets this person do there. */
export type Share = { deviceId: string; member: ViewerMember };
/**
 * `isSignedIn` is a function because it is asked again at each review, not only at the start.
 */
export type Viewer = { accountId: string; browserId: string; userAgent: string; isSignedIn: () => boolean };
export type Wish = { deviceId: string; account: string; mode: LiveViewMode };
/** `viewer`: who works there now. */
export type WatchableComputer = Watchable & { deviceId: string; name: string; viewer: string | null };
export type LiveViewService = ReturnType<typeof startLiveView>;
type Running = { session: HubSession; deviceId: string; browserId: string; viewerId: string };

/** The desktop's last words to the viewer may still be on their way. */
const RELAY_LINGER_MS = 2 * SECOND_MS;

/** The desktop goes by the record that it got at the start, so nothing in that may be taken away. More does no harm. */
const hasAllOf = (given: ViewerMember, now: ViewerMember | null) =>
  given.services.every(
    ({ account, mode }) => memberSwitchMode(now?.services ?? [], { [account]: mode }, account) === mode,
  );

export function startLiveView(frame: Frame, { accounts, hub: { devices, links, inventories } }: LiveViewDeps) {
  const { clock } = frame;
  const past = createPastSessions(frame);
  let running: Running[] = [];
  const untoldEnds = new Map<string, HubFrame[]>();
  const relays = new Set<Relay>();
  let sharesOf: (accountId: string) => Share[] = () => [];
  let isStopped = false;

  // The person's own computers come first, with `member` null for no team limits. A share whose
  // device no longer exists is left out.
  const accessesOf = (accountId: string) => [
    ...devices.list(accountId).map((device) => ({ device, member: null })),
    ...sharesOf(accountId).flatMap(({ deviceId, member }) => {
      const device = devices.get(deviceId);
      return device ? { device, member } : [];
    }),
  ];
  // The first match counts, so a person's own computer is not narrowed by a share of the same
  // device.
  const accessTo = (accountId: string, deviceId: string) =>
    accessesOf(accountId).find(({ device }) => device.id === deviceId);

  function admit({ accountId }: Viewer, { deviceId, account }: Wish) {
    const access = isStopped ? null : accessTo(accountId, deviceId);
    // A computer that exists but is not shared gets the same answer as one that does not exist.
    // Only those with access learn of an obstacle or of a service that they may not watch.
    if (!access) throw notFound();
    const { obstacle, services } = decideWatchable(inventories.of(deviceId), access.member, clock.now());
    if (obstacle) throw new Refusal(409, obstacle, 'This computer cannot be watched now.');
    const service = services.find((one) => one.account === account);
    if (!service) throw new Refusal(403, 'permission_denied', 'This service may not be watched.');
    return { ...access, service };
  }

  function closeRelay(relay: Relay) {
    relays.delete(relay);
    relay.close();
  }

  const sessionsOn = (deviceId: string) => running.filter((one) => one.deviceId === deviceId);

  function viewerOn(deviceId: string): string | null {
    const proven = sessionsOn(deviceId).find(({ session }) => session.isProven());
    // Null both when nobody has proven a PIN and when the proven viewer's account can no longer be
    // found.
    return (proven && accounts.get(proven.viewerId)?.name) ?? null;
  }

  /** As the desktop does: somebody who has not proven their PIN makes room for whoever comes next. */
  function replace(deviceId: string, isReplaced: (session: HubSession) => boolean) {
    // `sessionsOn` gives a new array, so the loop is not disturbed when an ending session changes
    // `running`.
    for (const { session } of sessionsOn(deviceId)) if (isReplaced(session)) session.end('replaced');
  }

  function begin(viewer: Viewer, wish: Wish, relay: Relay, tellViewer: (news: ViewerNews) => void) {
    // Checked a second time because access, inventory or `isStopped` may have changed while the
    // relay was opening.
    const { device, member, service } = admit(viewer, wish);
    const { accountId: viewerId, browserId } = viewer;
    const { browser, os } = readBrowserLabels(viewer.userAgent);
    const startedAt = clock.now();
    const worksThere = viewerOn(device.id);
    // Say A has proven the PIN and B starts: A keeps watching, and B is told that A works there.
    // If C starts before B has proven it, B is replaced and A stays. Once C is authorized,
    // `onProven` ends A.
    replace(device.id, (one) => !one.isProven());

    function checkViewer(): LiveViewEndReason | null {
      if (!viewer.isSignedIn()) return 'session_revoked';
      // Both accounts have to be active, the viewer's and that of the computer's owner.
      if ([viewerId, device.accountId].some((id) => accounts.get(id)?.status !== 'active')) return 'account_inactive';
      const now = accessTo(viewerId, device.id);
      if (!now) return 'access_revoked';
      // Somebody who started on their own computer has no list of rights to compare. For a share,
      // the rights of the start are held against those of today, so a new right changes nothing
      // and a lost one ends the session.
      return !member || hasAllOf(member, now.member) ? null : 'permission_revoked';
    }

    // The callbacks name `session` before it has its value. That works because `createHubSession`
    // calls none of them until `start`, after the assignment.
    const session: HubSession = createHubSession({
      clock,
      link: links.of(device.id)!,
      wish: {
        account: service.account,
        service: service.service,
        mode: wish.mode,
        viewer: { ua_family: browser, os, country: null, new_browser: past.isNewBrowser(browserId), member },
        ice_servers: [relay.iceServer],
      },
      worksThere,
      tellViewer,
      checkViewer,
      onProven: () => replace(device.id, (one) => one !== session),
      onEnded({ reason, wasAuthorized, untold }) {
        running = running.filter((one) => one.session !== session);
        // Appended, because several sessions on one computer can end while it is away.
        if (untold) untoldEnds.set(device.id, [...(untoldEnds.get(device.id) ?? []), untold]);
        clock.after(RELAY_LINGER_MS, () => closeRelay(relay));
        // A wish to `view` is recorded as such; for any other wish the mode of the service is
        // recorded.
        past.add({
          ...{ sid: session.sid, accountId: device.accountId, viewerId, browserId, browser, os },
          ...{ computer: device.name, service: service.name, mode: wish.mode === 'view' ? 'view' : service.mode },
          ...{ startedAt, endedAt: clock.now(), reason, wasAuthorized },
        });
      },
    });
    // Listed before `start`, so that an answer from the desktop finds the session by its sid.
    running.push({ session, deviceId: device.id, browserId, viewerId });
    session.start();
    return session;
  }

  function review() {
    for (const { session } of [...running]) session.review();
  }

  links.announce('live_view');
  links.serve({
    type: 'live_view',
    rule: DesktopSignalRule,
    maxBytes: LIVE_VIEW_LIMITS.frameMaxBytes,
    take(link, signal) {
      // Searched only among the sessions of the device that sent the frame, so one desktop cannot
      // speak for a session on another. A signal for an unknown or finished session is dropped and
      // the link stays.
      const found = sessionsOn(link.device.id).find(({ session }) => session.sid === signal.sid);
      found?.session.fromDesktop(signal);
    },
  });
  links.onDown(({ device }) => {
    for (const { session } of sessionsOn(device.id)) session.desktopLeft();
  });
  inventories.onHandles('live_view', (link) => {
    const { id } = link.device;
    // The missed ends go out first, in the order in which they happened, and only then are the
    // sessions that still run started again.
    untoldEnds.get(id)?.forEach(link.send);
    untoldEnds.delete(id);
    for (const { session } of sessionsOn(id)) session.desktopReturned(link);
  });
  devices.onForgotten(({ device }) => {
    for (const { session } of sessionsOn(device.id)) session.end('signed_out');
    // Has to follow the loop: a session that ends while its desktop is away adds an untold end,
    // which would otherwise stay for a device that is forgotten.
    untoldEnds.delete(device.id);
  });
  // Goes through all sessions, since the changed account may be the viewer's or the owner's.
  accounts.onChange(review);

  return Object.freeze({
    listComputers: (accountId: string): WatchableComputer[] =>
      accessesOf(accountId).map(({ device: { id, name }, member }) => ({
        deviceId: id,
        name,
        viewer: viewerOn(id),
        ...decideWatchable(inventories.of(id), member, clock.now()),
      })),
    listPast: past.list,
    /** Throws a refusal that says why not. */
    async start(viewer: Viewer, wish: Wish, tellViewer: (news: ViewerNews) => void) {
      // A first check, so that a wish that is refused anyway opens no relay.
      admit(viewer, wish);
      const relay = await openRelay();
      relays.add(relay);
      try {
        return begin(viewer, wish, relay, tellViewer);
      } catch (error) {
        // `begin` can refuse after the relay is open, for example when `stop` ran in the meantime.
        // No session then exists to close the relay at its end.
        closeRelay(relay);
        throw error;
      }
    },
    /** Only the browser that started a session finds it. */
    find: (sid: string, browserId: string) =>
      running.find((one) => one.session.sid === sid && one.browserId === browserId)?.session ?? null,
    /** Names the computers that teams share with a person. Call `review` when that changes. */
    admitMembers(lookUp: typeof sharesOf) {
      // Replaces the former lookup. Running sessions are not checked against the new one until
      // `review` is called.
      sharesOf = lookUp;
    },
    /** Ends the sessions of those who may no longer watch. */
    review,
    stop() {
      // Set first, so that a start still waiting for its relay is refused by the second `admit`.
      isStopped = true;
      for (const { session } of [...running]) session.end('server_restarted');
      // Closes the relays at once, without waiting for the two seconds that an ended session
      // otherwise leaves them.
      relays.forEach(closeRelay);
    },
  });
}
