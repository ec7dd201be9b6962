// One session from its start to its end. What happens is written into the session's record; an evaluation then decides
// what follows from it, and each part brings what it does in line with the record.
import { attempt } from '../../../../shared/base/attempt';
import type { LiveViewEncoderInfo } from '../../../../shared/sharing/live-view-desktop-message';
import { liveViewEncErrorClass } from '../../../../shared/sharing/live-view-encoder-errors';
import type { EncoderReport, EncoderReports } from '../../../../shared/sharing/live-view-encoder-messages';
import type { LiveViewHubFrame } from '../../../../shared/sharing/live-view-frames';
import {
  effectiveLiveViewMode,
  LIVE_VIEW_V2_VERSION,
  type LiveViewEndReason,
  liveViewSessionFeatures,
} from '../../../../shared/sharing/live-view-vocabulary';
import type { Admitted } from './admission';
import { createConnection } from './connection';
import { createControl } from './control';
import { localDeadlines } from './deadlines';
import { createEncoderPrefs } from './encoder-prefs';
import { decideNow, isSwitchOver } from './evaluation';
import { createHubReports } from './hub-reports';
import { createLanCandidates } from './lan-candidates';
import { createNegotiation } from './negotiation';
import { createPicture } from './picture';
import { createPinCheck } from './pin-check';
import type { LiveViewSessionDeps } from './session-deps';
import { describeSession } from './session-descriptions';
import { isAuthorized, newSessionRecord, noteActivity } from './session-record';
import { serviceEnd } from './session-rules';
import { createStatistics } from './statistics';
import { createViewerChannel } from './viewer-channel';
import { createViewerMessages } from './viewer-messages';
import { isLanDirectAllowed, serviceFactsFor } from './viewer-rights';
import { createViewerUpdates } from './viewer-updates';

const TICK_MS = 500;

export type Session = ReturnType<typeof createSession>;
type Surroundings = {
  encoders: () => readonly LiveViewEncoderInfo[];
  /** The viewer's PIN was right. Whoever worked here until now has to go before this one begins. */
  onProven: () => void;
  onEnded: (reason: LiveViewEndReason) => void;
};

export function createSession(deps: LiveViewSessionDeps, admitted: Admitted, surroundings: Surroundings) {
  const { encoders, onEnded } = surroundings;
  const { encoder, tickets, views, policy, effects, now, timers, log } = deps;
  const session = newSessionRecord(admitted, policy.options().compat, now());
  const { sid, member } = session;
  let { releaseHold } = admitted;
  let stopTicking = () => {};
  let isInputOpen = false;

  const tell = createViewerChannel(deps, session);
  const hub = createHubReports(deps, session);
  const connection = createConnection(deps, session, hub, admitted.frame.ice_servers);
  const lan = createLanCandidates(tell, () => isLanDirectAllowed(deps, session));
  const negotiation = createNegotiation(deps, session, { hub, lan, onSessionCode, onBroken: () => end('error') });
  const pinCheck = createPinCheck(deps, session, { tell, end, onProven });
  const picture = createPicture(deps, session);
  const prefs = createEncoderPrefs(deps, session);
  const control = createControl(deps, session, { tell, onPlanChange: announce });
  const updates = createViewerUpdates(deps, session, tell, encoders);
  const statistics = createStatistics(session, tell);
  const described = describeSession(deps, session, statistics);
  const receive = createViewerMessages(deps, session, {
    tell,
    evaluate,
    end,
    settlePrefs: prefs.settle,
    takePin: pinCheck.onPin,
    switchTo,
    takeInput: control.onInput,
  });
  const followers = [control, picture, connection, hub, prefs, updates, lan];

  function evaluate() {
    if (session.ended) return;
    try {
      const decision = decideNow(deps, session, {
        ...control.facts(),
        lacksRelay: connection.lacksRelay(),
        captured: picture.isCaptured(),
        captureFailed: picture.hasFailed(),
      });
      // The viewer whose PIN has caused the lock hears of it first.
      if (decision.end === 'pin_locked' && session.pin?.isChecking) return;
      if (decision.end !== null) return end(decision.end);
      if (decision.mode !== session.mode) log.info('mode Tampilan Langsung berubah', { sid, mode: decision.mode });
      session.mode = decision.mode;
      session.videoPlan = decision.video;
      session.inputPlan = decision.input;
      if (isSwitchOver(session, now())) session.switchingSince = null;
      for (const part of followers) part.follow();
      effects.changed();
    } catch (err) {
      log.error('evaluasi kebijakan Tampilan Langsung gagal; sesi diakhiri', { sid, err });
      end('error');
    }
  }

  function announce() {
    updates.sendStatus();
    effects.changed();
  }

  function onSessionCode() {
    if (isInputOpen) greet();
    effects.changed();
  }

  /** The viewer's channel has opened, perhaps anew, or its PIN was right. */
  function greet() {
    session.features = liveViewSessionFeatures(policy.options());
    if (isAuthorized(session)) tell({ t: 'auth_ok', v: LIVE_VIEW_V2_VERSION, features: session.features });
    else pinCheck.ask();
  }

  function onProven() {
    surroundings.onProven();
    session.state = 'authorized';
    noteActivity(session, now());
    log.info('PIN Tampilan Langsung benar; sesi terbukti', { sid });
    greet();
    connection.onProven();
    evaluate();
  }

  function switchTo(id: string) {
    if (id === session.account) return;
    const facts = serviceFactsFor(deps, member, id);
    const service = policy.info(id);
    if (!service || serviceEnd(facts) !== null) {
      log.info(member ? 'ganti layanan sesi anggota tim ditolak' : 'ganti layanan Tampilan Langsung ditolak', { sid });
      if (member) updates.sendAll(); // the member's list may have come from the hub, and be out of date
      return;
    }
    const releaseNew = attempt(
      () => views.holdLive(id),
      () => null,
    );
    if (!releaseNew) return;
    if (session.ended) return releaseNew();
    log.info('layanan Tampilan Langsung diganti', { sid, from: session.account, to: id });
    control.unguard();
    picture.reset();
    session.account = id;
    session.serviceType = service.type;
    session.mode = effectiveLiveViewMode(session.requestedMode, facts.permission) ?? 'view';
    session.switchingSince = now();
    const releaseOld = releaseHold;
    releaseHold = releaseNew;
    releaseOld();
    evaluate();
  }

  function onEncoderState(report: EncoderReports['liveViewEnc:state']) {
    connection.onEncoderState(report);
    const wasOpen = isInputOpen;
    isInputOpen = report.channels.input === 'open';
    if (report.connection === 'closed') return end('error');
    if (wasOpen || !isInputOpen) return;
    greet();
    updates.sendAll();
    lan.sendAgain();
  }

  function onEncoderError(code: string) {
    const kind = liveViewEncErrorClass(code);
    if (code === 'capture_mismatch') statistics.noteMismatch();
    if (kind === 'fatal') end('error');
    if (kind === 'capture' || code === 'replace_track_failed') onCaptureLost('ended');
  }

  function onCaptureLost(cause: 'ended' | 'muted') {
    picture.onCaptureLost(cause);
    evaluate();
  }

  function end(reason: LiveViewEndReason, isKnownToHub = reason === 'replaced') {
    if (session.ended) return;
    session.ended = true;
    onEnded(reason);
    const durationMs = now() - session.startedAt;
    log.info('sesi Tampilan Langsung berakhir', { sid, reason, durationS: Math.round(durationMs / 1_000) });
    stopTicking();
    hub.stop();
    control.stop();
    tickets.revoke(sid);
    tell({ t: 'ended', reason });
    encoder.send('liveViewEnc:end', { sid, reason });
    encoder.release(sid);
    if (!isKnownToHub) hub.send({ op: 'state', state: 'ended', reason });
    attempt(releaseHold, (err) => log.warn('pegangan view gagal dilepas', { sid, err }));
    effects.history(described.historyEntry(reason));
    effects.ended(described.notice(), reason, durationMs);
    effects.changed();
  }

  return Object.freeze({
    sid,
    end,
    evaluate,
    info: described.info,
    isProven: () => isAuthorized(session),
    onDialog: control.onDialog,

    start() {
      const { account, mode, deadlines } = session;
      if (deadlines.skewMs !== 0)
        log.warn('jam PC berbeda dari jam server; batas sesi dikoreksi', {
          sid,
          skewS: Math.round(deadlines.skewMs / 1_000),
        });
      log.info('sesi Tampilan Langsung dimulai', {
        sid,
        account,
        mode,
        relayFirst: connection.icePolicy() === 'relay',
        member: member?.id,
      });
      stopTicking = timers.every(TICK_MS, evaluate);
      connection.start();
      hub.sendState();
      effects.started(described.notice());
      effects.changed();
    },

    handleHubFrame(frame: LiveViewHubFrame) {
      switch (frame.op) {
        case 'start': // again, after the link was down
          log.info('start live_view diterima ulang', { sid, redeliver: frame.redeliver, resume: frame.resume });
          session.deadlines = localDeadlines(frame, now());
          return hub.resend();
        case 'lease':
          session.deadlines = localDeadlines(frame, now());
          if (frame.ice_servers) connection.replaceServers(frame.ice_servers);
          return effects.changed();
        case 'offer':
          return negotiation.onOffer(frame);
        case 'candidates':
          return negotiation.onRemoteCandidates(frame);
        case 'end':
          return end(frame.reason, true);
      }
    },

    onEncoder(...[channel, report]: EncoderReport) {
      switch (channel) {
        case 'liveViewEnc:dc':
          return receive(report.channel, report.data);
        case 'liveViewEnc:caps':
          return updates.sendCaps();
        case 'liveViewEnc:answer':
          return negotiation.onAnswer(report);
        case 'liveViewEnc:candidates':
          return negotiation.onLocalCandidates(report);
        case 'liveViewEnc:trackEnded':
          return onCaptureLost(report.cause);
        case 'liveViewEnc:error':
          return onEncoderError(report.code);
        case 'liveViewEnc:state':
          onEncoderState(report);
          return effects.changed();
        case 'liveViewEnc:stats':
          connection.notePath(report);
          statistics.note(report, picture.isRunning());
          return effects.changed();
      }
    },

    /** Whether the encoder may capture that service now. */
    grantCapture(serviceId: string): boolean {
      const { kind } = session.videoPlan;
      if (serviceId !== session.account || !isAuthorized(session) || (kind !== 'live' && kind !== 'paused'))
        return false;
      session.switchingSince = null;
      announce();
      return true;
    },

    pauseRemote(isPaused: boolean) {
      if (isPaused === session.remotePaused) return;
      session.remotePaused = isPaused;
      log.info(isPaused ? 'kendali web dijeda dari PC' : 'kendali web dilanjutkan dari PC', { sid });
      evaluate();
    },
  });
}
