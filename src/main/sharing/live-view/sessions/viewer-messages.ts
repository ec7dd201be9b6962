// The door for what a viewer sends: each message is checked and counted, and before the PIN almost none has an effect.
import {
  type LiveViewViewerMessage,
  liveViewRateCategory,
  parseViewerMessage,
} from '../../../../shared/sharing/live-view-viewer-message';
import type { LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { RemoteInputMessage } from '../input/contract';
import { createInputRateLimiter } from './input-rate-limiter';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, noteActivity, type Writes } from './session-record';
import type { TellViewer } from './viewer-channel';

type Deps = Pick<LiveViewSessionDeps, 'encoder' | 'now' | 'timers' | 'log'>;
type Actions = {
  tell: TellViewer;
  evaluate: () => void;
  end: (reason: LiveViewEndReason) => void;
  /** The viewer has had the time to send wishes for the picture. */
  settlePrefs: () => void;
  takePin: (pin: string) => void;
  switchTo: (serviceId: string) => void;
  /** False: more input waits than the page can take. */
  takeInput: (message: RemoteInputMessage) => boolean;
};

/**
 * Everything from the viewer goes through receive: parse, take from the rate limit, then act.
 * Messages that fail to parse or come too early end in refuse, those over the limit in checkFlood,
 * and both can end the session.
 */
export function createViewerMessages(
  { encoder, now, timers, log }: Deps,
  session: Writes<'prefs' | 'hiddenSince' | 'viewport' | 'lastViewerInputAt' | 'idleWarnedAt'>,
  { tell, evaluate, end, settlePrefs, takePin, switchTo, takeInput }: Actions,
) {
  const { sid } = session;
  const limiter = createInputRateLimiter();

  // The limiter is given monotonic time throughout, so setting the computer's clock neither hides
  // a flood nor makes one up.
  function checkFlood() {
    if (!limiter.flooding(timers.monotonicMs())) return;
    log.warn('banjir input Tampilan Langsung', { sid, dropped: limiter.dropped() });
    end('input_flood');
  }

  function refuse() {
    limiter.noteInvalid(timers.monotonicMs());
    checkFlood();
  }

  /** What only a proven viewer may ask. All of it shows that somebody is there. */
  function onUse(message: LiveViewViewerMessage) {
    // Stands before the switch, so input that takeInput turns down still counts as use. Ping,
    // prefs, visibility and viewport never come here: a page that is merely open doesn't count as
    // used.
    noteActivity(session, now());
    switch (message.t) {
      case 'quality':
        // Choosing a quality shows that the viewer is past sending its first wishes, so there is
        // no more waiting for them.
        settlePrefs();
        return encoder.send('liveViewEnc:quality', { sid, mode: message.mode });
      case 'switch':
        return switchTo(message.account);
      case 'm':
      case 'w':
      case 'k':
      case 'text':
      case 'cmd':
        // Input that finds no room counts as invalid, so a viewer that keeps sending too much can
        // end its own session.
        if (!takeInput(message)) refuse();
    }
  }

  return function receive(channel: string, data: string) {
    const read = parseViewerMessage(channel, data);
    if (!read.ok) return refuse();
    const message = read.msg;
    const isProven = isAuthorized(session);
    // Before the PIN all messages share the "control" allowance, PIN attempts included, whatever
    // category they would have later.
    if (!limiter.take(isProven ? liveViewRateCategory(message) : 'control', timers.monotonicMs())) return checkFlood();
    switch (message.t) {
      case 'ping':
        return void tell({ t: 'pong', ts: message.ts });
      case 'pin':
        return takePin(message.pin);
      case 'prefs':
        // Prefs that come too early are dropped without refuse: they have used some of the
        // allowance but don't count as invalid.
        if (!isProven) return;
        if (!session.prefs) log.info('prefs Tampilan Langsung 2.0 diterima', { sid });
        session.prefs = message;
        return evaluate();
      case 'visibility':
        if (isProven) settlePrefs();
        // Keeps the first moment of hiding: hidden at 1000 and reported again at 5000 still gives
        // 1000. Showing the page clears it, so the next hiding counts from its own start. This is
        // recorded even before the PIN.
        session.hiddenSince = message.hidden ? (session.hiddenSince ?? now()) : null;
        return evaluate();
      case 'viewport':
        session.viewport = { w: message.w, h: message.h, dpr: message.dpr };
        return evaluate();
      default:
        // Whatever has no case above needs a proven viewer; from anybody else it counts as
        // invalid.
        return isProven ? onUse(message) : refuse();
    }
  };
}
