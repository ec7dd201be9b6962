// The door for what a viewer sends: each message is checked and counted, and before the PIN almost none has an effect.
import {
  type LiveViewPrefsMessage,
  type LiveViewViewerMessage,
  liveViewRateCategory,
  parseViewerMessage,
} from '../../../../shared/sharing/live-view-viewer-message';
import type { Control } from './control';
import type { EncoderPrefsSender } from './encoder-prefs';
import { createInputRateLimiter } from './input-rate-limiter';
import type { Picture } from './picture';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type LiveViewSession, noteActivity, type SessionLife } from './session-record';
import type { TellViewer } from './viewer-channel';
import type { ViewerUpdates } from './viewer-updates';

type Parts = {
  life: SessionLife;
  tell: TellViewer;
  control: Control;
  picture: Picture;
  prefs: EncoderPrefsSender;
  updates: ViewerUpdates;
  onPin: (pin: string) => void;
  onSwitch: (serviceId: string) => void;
};

export function createViewerMessages(deps: LiveViewSessionDeps, session: LiveViewSession, parts: Parts) {
  const { encoder, now, timers, log } = deps;
  const { life, tell, control, picture, prefs, updates } = parts;
  const { sid } = session;
  const limiter = createInputRateLimiter();

  function checkFlood() {
    if (!limiter.flooding(timers.monotonicMs())) return;
    log.warn('banjir input Tampilan Langsung', { sid, dropped: limiter.dropped() });
    life.end('input_flood');
  }

  function refuse() {
    limiter.noteInvalid(timers.monotonicMs());
    checkFlood();
  }

  function setHidden(isHidden: boolean) {
    const wasHidden = session.hiddenSince !== null;
    session.hiddenSince = isHidden ? (session.hiddenSince ?? now()) : null;
    if (wasHidden && !isHidden) life.evaluate();
  }

  function onPrefs(message: LiveViewPrefsMessage) {
    const isFirst = session.prefs === null;
    if (isFirst) log.info('prefs Tampilan Langsung 2.0 diterima', { sid });
    session.prefs = message;
    life.evaluate();
    if (isFirst) updates.sendCaps(0); // those after the PIN knew nothing of the viewer's wishes
  }

  /** What only a proven viewer may ask. All of it shows that somebody is there. */
  function onUse(message: LiveViewViewerMessage) {
    noteActivity(session, now());
    switch (message.t) {
      case 'quality':
        prefs.hintClassic();
        return encoder.send('liveViewEnc:quality', { sid, mode: message.mode });
      case 'switch':
        return parts.onSwitch(message.account);
      case 'm':
      case 'w':
      case 'k':
      case 'text':
      case 'cmd':
        if (!control.onInput(message)) refuse();
    }
  }

  return function receive(channel: string, data: string) {
    const read = parseViewerMessage(channel, data);
    if (!read.ok) return refuse();
    const message = read.msg;
    const isProven = isAuthorized(session);
    if (!limiter.take(isProven ? liveViewRateCategory(message) : 'control', timers.monotonicMs())) return checkFlood();
    switch (message.t) {
      case 'ping':
        return void tell({ t: 'pong', ts: message.ts });
      case 'pin':
        return isProven ? undefined : parts.onPin(message.pin);
      case 'prefs':
        return isProven ? onPrefs(message) : undefined;
      case 'visibility':
        if (isProven) prefs.hintClassic();
        return setHidden(message.hidden);
      case 'viewport':
        session.viewport = { w: message.w, h: message.h, dpr: message.dpr };
        return picture.sendTarget();
      default:
        return isProven ? onUse(message) : refuse();
    }
  };
}
