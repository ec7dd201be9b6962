// The sessions of live view. One viewer at a time works here, and a newcomer takes their place only with a right PIN:
// until then there may be two.
import { liveViewEncErrorClass } from '../../../../shared/sharing/live-view-encoder-errors';
import type { EncoderReport, EncoderReports } from '../../../../shared/sharing/live-view-encoder-messages';
import type { LiveViewHubFrame, LiveViewStartFrame } from '../../../../shared/sharing/live-view-frames';
import type { LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import { admit } from './admission';
import { hubFrame } from './hub-reports';
import { createSession, type Session } from './session';
import type { LiveViewSessionDeps } from './session-deps';

/**
 * At the 33rd end the oldest entry drops out, and a start repeated for that sid is no longer
 * recognised.
 */
const ENDED_MEMORY = 32;
const ENDED_TTL_MS = 10 * 60_000;

export type LiveViewSessions = ReturnType<typeof createLiveViewSessions>;

/**
 * Routes hub frames and encoder reports to the session with the same sid, and keeps the list of
 * sessions that this depends on. A start for an unknown sid goes through onStart, every other
 * frame for one is only logged. A session leaves the list through its own onEnded, so callers here
 * just call end and never touch the list.
 */
export function createLiveViewSessions(deps: LiveViewSessionDeps) {
  const { sendHub, tickets, effects, now, log } = deps;
  // Each change puts a new array in place. A session that ends while forAll walks the list
  // therefore can't make forEach skip its neighbour.
  let sessions: readonly Session[] = [];
  /** The hub may not have heard of an end, and send the start again. The newest comes first. */
  let ended: ReadonlyArray<{ sid: string; reason: LiveViewEndReason; at: number }> = [];
  let capabilities: EncoderReports['liveViewEnc:caps'] = { codecs: [] };

  const find = (sid: string | null) => sessions.find((session) => session.sid === sid);
  const forAll = (act: (session: Session) => void) => sessions.forEach(act); // the list is never changed in place

  function remember(sid: string, reason: LiveViewEndReason) {
    ended = [{ sid, reason, at: now() }, ...ended].slice(0, ENDED_MEMORY);
  }

  function turnAway(sid: string, state: 'rejected' | 'ended', reason: LiveViewEndReason) {
    log.info('sesi Tampilan Langsung ditolak', { sid, reason });
    remember(sid, reason);
    sendHub(hubFrame(sid, { op: 'state', state, reason }));
  }

  function onStart(frame: LiveViewStartFrame) {
    const { sid } = frame;
    // Asked before anything else, so a repeated start can't disturb the sessions that run. An end
    // 9 minutes old is answered again with its own reason; after 11 minutes the entry no longer
    // counts, even if it is still in the list.
    const over = ended.find((entry) => entry.sid === sid && now() - entry.at <= ENDED_TTL_MS);
    if (over) return void sendHub(hubFrame(sid, { op: 'state', state: 'ended', reason: over.reason }));
    // Such a start speaks of a session that had begun, yet neither the list nor the memory knows
    // the sid, so it can't be carried on.
    if (frame.redeliver || frame.resume) return turnAway(sid, 'ended', 'desktop_restarted');

    // Runs before admission: a session still without its PIN ends even if the newcomer is then
    // refused. A proven one stays until onProven below.
    forAll((one) => one.isProven() || one.end('replaced'));
    const admitted = admit(deps, frame);
    if ('refusal' in admitted) return turnAway(sid, 'rejected', admitted.refusal);
    const session = createSession(deps, admitted, {
      // A function, not a value, so that a session also sees encoders reported after it was
      // created.
      encoders: () => capabilities.encoders ?? [],
      onProven: () => forAll((one) => one === session || one.end('replaced')),
      onEnded(reason) {
        // Compares the object and not the sid, so exactly this session goes.
        sessions = sessions.filter((one) => one !== session);
        remember(sid, reason);
      },
    });
    // Must come before start: if the session ends during start, onEnded has to find it in the
    // list. The other way round, an ended session would be added and stay.
    sessions = [...sessions, session];
    session.start();
  }

  return Object.freeze({
    handleHubFrame(frame: LiveViewHubFrame) {
      const { op, sid } = frame;
      try {
        const session = find(sid);
        if (session) session.handleHubFrame(frame);
        else if (frame.op === 'start') onStart(frame);
        else log.debug('frame live_view untuk sesi tak dikenal diabaikan', { op, sid });
      } catch (err) {
        log.error('frame live_view gagal ditangani', { op, err });
      }
    },

    onEncoder(...report: EncoderReport) {
      const [channel, payload] = report;
      if (channel === 'liveViewEnc:caps') {
        // Stored before the sessions hear of it, because they read the encoders from here.
        capabilities = payload;
        effects.changed();
        return forAll((session) => session.onEncoder(...report));
      }
      if (channel === 'liveViewEnc:error') {
        log.info('galat encoder Tampilan Langsung', { sid: payload.sid, errCode: payload.code });
        // An error without a sid concerns the whole encoder. A fatal one ends all sessions; a
        // lesser one is only logged, since find has no session for null.
        if (payload.sid === null && liveViewEncErrorClass(payload.code) === 'fatal')
          forAll((session) => session.end('error'));
      }
      find(payload.sid)?.onEncoder(...report);
    },

    /** Uses the ticket up, whatever the answer. */
    takeCaptureGrant(): { sid: string; instanceId: string } | null {
      // Taken before the session is asked. The caller gets the ticket only if its session is still
      // in the list and grants the capture for that instance.
      const ticket = tickets.take();
      return ticket && find(ticket.sid)?.grantCapture(ticket.instanceId) ? ticket : null;
    },

    onDialog: (serviceId: string, text: string) => forAll((session) => session.onDialog(serviceId, text)),
    pauseRemote: (sid: string, isPaused: boolean) => find(sid)?.pauseRemote(isPaused),
    reevaluate: () => forAll((session) => session.evaluate()),
    /** Without an id: all. */
    stop: (sid?: string) => forAll((session) => (sid ?? session.sid) === session.sid && session.end('user_stopped')),
    endAll: (reason: LiveViewEndReason) => forAll((session) => session.end(reason)),
    infos: () => sessions.map((session) => session.info()),
    // Sessions that still wait for a PIN count as well.
    isActive: () => sessions.length > 0,
    caps: () => capabilities.codecs,
  });
}
