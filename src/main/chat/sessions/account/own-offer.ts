// Offers this computer to the account's other devices, one of which must let it in.
import { attemptAsync } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { DETAIL_PATTERN, type HvChatResult } from '../../../../shared/chat/chat-result';
import type { EngineEventParams, EngineResult } from '../../../../shared/chat/engine-protocol';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { LINK_REGISTERING, UNAVAILABLE } from '../refusals';
import type { SlotState } from '../slot/slot-state';
import type { AccountCore } from './account-core';
import type { ChatIdentity } from './chat-identity';
import type { EngineStatus } from './engine-status';
import { isAccountMismatch } from './enrolment';

/** The life of an offer whose end nobody knows. */
const LINK_OFFER_WINDOW_MS = 10 * 60_000;
/**
 * Added to the end of the offer, as registering may begin just before the offer runs out and still
 * needs time.
 */
const LINK_REGISTERING_GRACE_MS = 2 * 60_000;

export type OwnOffer = ReturnType<typeof createOwnOffer>;
export type OwnOfferDeps = {
  core: AccountCore;
  state: Pick<SlotState, 'read' | 'patch'>;
  identity: Pick<ChatIdentity, 'afterAccountMismatch'>;
  status: Pick<EngineStatus, 'refreshStatus' | 'becomeEnrolled'>;
  timers: Timers;
  now: () => number;
  log: Logger;
};

/**
 * Three things drive the link shown on screen: the user's start and cancel, the engine's events,
 * and a timer for when no event comes. The marker and isRegistering decide which events belong to
 * the present offer.
 */
export function createOwnOffer({ core, state, identity, status, timers, now, log }: OwnOfferDeps) {
  const stallTimer = createTimerSlot(timers);
  /** The end of the present offer, by which its events are known. */
  let marker: number | null = null;
  /** The engine registers this computer for an offer that we know nothing of. */
  let isRegistering = false;

  // Asked again after each wait on the engine in start, confirm and giveUpStalled, since the
  // device may have been enrolled or the account cancelled meanwhile.
  const isOpen = () => !core.isCancelled && state.read().phase === 'needs_enroll';

  // Leaves the link in the state alone; callers set or clear that themselves.
  function forget() {
    marker = null;
    isRegistering = false;
    stallTimer.cancel();
  }

  function showRegistering(offerEnds: number | null) {
    state.patch({ link: { state: 'waiting', class: 'link_registering' } });
    // With an unknown end the limit is 10 + 2 = 12 minutes from now. With an offer that ends in 3
    // minutes it is 5, and for one that ended 5 minutes ago the negative rest becomes 0.
    const deadline = (offerEnds ?? now() + LINK_OFFER_WINDOW_MS) + LINK_REGISTERING_GRACE_MS;
    stallTimer.set(Math.max(0, deadline - now()), () =>
      attemptAsync(giveUpStalled, (error) => log.warn('pemeriksaan taut HV Chat gagal', { err: errName(error) })),
    );
  }

  // The completed event may have been missed, so the engine's status is read before giving up. If
  // that read finds the device enrolled, the phase leaves needs_enroll, the second check fails and
  // no failure is shown.
  async function giveUpStalled() {
    const isStuck = () => isOpen() && state.read().link?.class === 'link_registering';
    if (!isStuck()) return;
    await status.refreshStatus();
    if (!isStuck()) return;
    log.warn('taut perangkat tanpa kemajuan sampai batas tampilan; layar menawarkan mulai lagi');
    // Without this, a late waiting or failed event for the old offer could overwrite the stalled
    // message.
    forget();
    state.patch({ link: { state: 'failed', class: 'link_stalled' } });
  }

  // The event alone does not enrol the device: the engine's own status decides, and gives
  // holds_aik as well.
  async function confirm() {
    const { host } = core;
    if (!host || core.isCancelled) return;
    const read = await host.call('status.read', {});
    if (!read.ok || !core.runs(host) || !isOpen()) return;
    if (!read.value.enrolled) {
      log.warn('event.link completed tetapi engine belum terdaftar; diabaikan');
      return;
    }
    log.info('taut perangkat selesai; perangkat ini terdaftar');
    await status.becomeEnrolled(host, null, read.value.holds_aik);
  }

  return Object.freeze({
    async start(label: string): Promise<HvChatResult<Omit<EngineResult<'link.startNew'>, 'sig_pub'>>> {
      if (!isOpen()) return UNAVAILABLE;
      const offered = await core.ask('link.startNew', { label });
      // The user may have been enrolled or signed out while the engine made the offer; its code is
      // then not shown.
      if (!isOpen()) return UNAVAILABLE;
      if (offered.ok) {
        const { qr, code, expires_at_ms } = offered.value;
        // Must come before the marker is set, as it clears it. From here on, events with the
        // earlier offer's end no longer match.
        forget();
        marker = expires_at_ms;
        state.patch({ link: { state: 'waiting', class: null } });
        // The fields are named one by one so that sig_pub stays out of the result.
        return { ok: true, value: { qr, code, expires_at_ms } };
      }
      // The engine is already registering this computer, but its end is not told here.
      // isRegistering therefore accepts events whatever their end, and the limit is counted from
      // now.
      if (offered.error === 'busy' && offered.detail === 'link_registering') {
        marker = null;
        isRegistering = true;
        showRegistering(null);
      }
      // The callback is empty because linking uses no special token that would have to be
      // forgotten.
      return isAccountMismatch(offered) ? identity.afterAccountMismatch(() => {}) : offered;
    },

    async cancel(): Promise<HvChatResult> {
      if (!core.host || core.isCancelled) return UNAVAILABLE;
      // Kept because forget clears both, and a cancel that comes too late must restore them.
      const before = { marker, isRegistering };
      // Done before the engine answers, so the screen clears at once and non-completed events
      // arriving meanwhile are ignored.
      forget();
      if (state.read().link !== null) state.patch({ link: null });
      const answer = await core.ask('link.cancel', {});
      if (core.isCancelled) return UNAVAILABLE;
      if (!answer.ok) return answer;
      if (answer.value.cancelled) return { ok: true, value: null };

      log.info('batal taut terlambat; perangkat sedang didaftarkan');
      marker = before.marker;
      // With no marker there is no end to compare, so isRegistering has to be true or the outcome
      // would be ignored.
      isRegistering = before.isRegistering || marker === null;
      if (isOpen()) showRegistering(marker);
      // Registration may already be over with its event gone by, which a status read would show.
      // It is not awaited, so the user's answer does not wait for it.
      void status.refreshStatus().catch(() => {});
      return LINK_REGISTERING;
    },

    onLinkEvent({ state: progress, class: given, expires_at_ms }: EngineEventParams<'event.link'>) {
      if (!isOpen()) return;
      // With marker 5000, an event ending at 5000 is current and one ending at 4000 is not, unless
      // isRegistering is true. The null check keeps a missing marker from matching an event
      // without an end.
      const isCurrent = isRegistering || (marker !== null && marker === expires_at_ms);
      // Progress other than waiting means the engine is not stuck, so the stall limit no longer
      // applies.
      if (isCurrent && progress !== 'waiting') {
        isRegistering = false;
        stallTimer.cancel();
      }
      // Confirmed even when the event is not current, since the engine's status settles whether
      // the device is enrolled. The completed state is shown only for the present offer.
      if (progress === 'completed') {
        if (isCurrent) state.patch({ link: { state: 'completed', class: null } });
        void attemptAsync(confirm, (error) =>
          log.warn('HV Chat gagal memuat sesudah taut perangkat', { err: errName(error) }),
        );
        return;
      }
      if (!isCurrent || progress === 'cancelled') return;
      // The engine's text reaches the state and the log only if it fits the pattern; otherwise the
      // failure is shown without a class.
      const named = progress === 'failed' && given !== undefined && DETAIL_PATTERN.test(given) ? given : null;
      if (progress === 'failed') log.warn('taut perangkat gagal', { class: named ?? 'lain' });
      state.patch({ link: { state: progress, class: named } });
    },

    forget,
    /** The next engine knows nothing of the offer. */
    forgetOffer() {
      // Unlike forget, this keeps isRegistering and the stall timer as they are.
      marker = null;
    },
  });
}
