// Asks the viewer for the PIN, and checks one at a time.
import { LIVE_VIEW_V2_VERSION, type LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, isoTime, type Writes } from './session-record';
import type { TellViewer } from './viewer-channel';

type Deps = Pick<LiveViewSessionDeps, 'pin' | 'team' | 'effects' | 'now' | 'timers' | 'log'>;
type Parts = { tell: TellViewer; onProven: () => void; end: (reason: LiveViewEndReason) => void };
/** What is done about a PIN once its delay is over. */
type Verdict = { delayMs: number; act: () => void };

export function createPinCheck(
  { pin: ownerPin, team, effects, now, timers, log }: Deps,
  session: Writes<'pin'>,
  { tell, onProven, end }: Parts,
) {
  const { sid, member } = session;
  const proven: Verdict = { delayMs: 0, act: () => !session.ended && onProven() };
  const counters = () =>
    member ? team.pin(member.id) : { lockedUntil: ownerPin.lockedUntil(), attemptsLeft: ownerPin.attemptsLeft() };

  // The owner hears of a lock also when the viewer has left during the delay, or guessing could be kept secret.
  function lockOut(until: number, tellOwner: () => void) {
    tell({ t: 'auth_locked', until: isoTime(until) });
    // The owner's notice may switch live view off, which would end the session for another reason.
    end('pin_locked');
    tellOwner();
  }

  async function checkOwner(pin: string): Promise<Verdict> {
    const outcome = await ownerPin.check(pin);
    if (outcome.kind === 'right') return proven;
    log.info('PIN Tampilan Langsung salah', { sid, outcome: outcome.kind });
    const act = () => {
      if (outcome.kind === 'retry') tell({ t: 'auth_failed', attempts_left: outcome.attemptsLeft });
      else if (outcome.kind === 'unchecked') tell({ t: 'auth_locked', until: isoTime(outcome.until) });
      else lockOut(outcome.until, () => effects.pinLocked(outcome.kind === 'disabled'));
    };
    return { delayMs: outcome.delayMs, act };
  }

  async function checkMember(id: string, pin: string): Promise<Verdict> {
    const answer = await team.check(id, pin);
    if (answer.ok) return proven;
    const { reason, until, attemptsLeft, delayMs } = answer;
    log.info('PIN anggota tim salah', { sid, member: id, outcome: reason });
    const act = () => {
      if (reason === 'wrong') return void tell({ t: 'auth_failed', attempts_left: attemptsLeft });
      if (reason === 'locked' && until !== null) return lockOut(until, () => team.notePinOutcome(id, 'locked'));
      if (reason === 'wiped') team.notePinOutcome(id, 'wiped');
      end('access_revoked');
    };
    return { delayMs, act };
  }

  async function check(pin: string) {
    const { delayMs, act } = await (member ? checkMember(member.id, pin) : checkOwner(pin));
    effects.changed();
    if (delayMs > 0) await new Promise<void>((resolve) => timers.after(delayMs, resolve));
    session.pin!.isChecking = false;
    act();
  }

  return Object.freeze({
    /** Not before there is a session code: without one, nobody can tell to whom the PIN goes. */
    ask() {
      if (session.sas === null) return;
      session.pin = { isChecking: false, ...session.pin, askedAt: now() };
      const { attemptsLeft, lockedUntil } = counters();
      tell({
        t: 'auth_required',
        methods: ['pin'],
        attempts_left: attemptsLeft,
        locked_until: lockedUntil === null ? null : isoTime(lockedUntil),
        v: LIVE_VIEW_V2_VERSION,
        features: session.features,
      });
    },

    onPin(pin: string) {
      if (isAuthorized(session) || !session.pin || session.pin.isChecking) return;
      const { lockedUntil } = counters();
      if (lockedUntil !== null) return void tell({ t: 'auth_locked', until: isoTime(lockedUntil) });
      session.pin.isChecking = true;
      check(pin).catch((err) => {
        log.warn('verifikasi PIN gagal dijalankan', { sid, err });
        end(member ? 'access_revoked' : 'error');
      });
    },
  });
}
