// One session from the viewer's side: from the wish, through the PIN, to its end.
import * as v from 'valibot';
import { createEvent } from '../../../../../shared/base/event';
import { LiveViewDesktopMessageSchema } from '../../../../../shared/sharing/live-view-desktop-message';
import { LIVE_VIEW_V2 } from '../../../../../shared/sharing/live-view-limits';
import type { IceServer } from '../../../../../shared/sharing/live-view-signalling';
import {
  type LiveViewDecodeHint,
  type LiveViewViewerMessage,
  liveViewRateCategory,
} from '../../../../../shared/sharing/live-view-viewer-message';
import { copyToClipboard } from '../../../../../ui/kit/controls/clipboard';
import type { ViewerNews, Wish } from '../../../contract';
import { Refused } from '../../server';
import { createHubLine } from './hub-line';
import { createOutbox } from './outbox';
import { createPeer, type Peer } from './peer';
import { askDecoders, preferencesOf, type StageSize, viewportOf } from './preferences';
import { addNotice, decideChange, FIRST_STATE, type Look, type ViewerState } from './viewer-state';

export type ViewerSession = ReturnType<typeof createViewerSession>;

const LAST_WORDS_MS = 2_000;
const DesktopText = v.pipe(v.string(), v.parseJson(), LiveViewDesktopMessageSchema);

export function createViewerSession(wish: Wish) {
  const hub = createHubLine(wish);
  const changed = createEvent<void>(reportError);
  const outbox = createOutbox((channel, text) => peer?.send(channel, text));
  let state = FIRST_STATE;
  let peer: Peer | null = null;
  let iceServers: IceServer[] = [];
  let decoders: LiveViewDecodeHint[] = [];
  let stage: StageSize = { width: innerWidth, height: innerHeight, scale: devicePixelRatio };
  let lookTimer: ReturnType<typeof setTimeout> | undefined;

  function change(changes: Partial<ViewerState>) {
    state = { ...state, ...changes };
    changed.emit();
  }

  /** The hub's stream stays: closing it would be taken for the reason. */
  function finish(reason: string) {
    if (state.end) return;
    document.removeEventListener('visibilitychange', sendVisibility);
    clearTimeout(lookTimer);
    outbox.stop();
    peer?.close();
    change({ end: reason, picture: null });
  }

  function giveUp(reason: string) {
    if (state.end) return;
    finish(reason);
    hub.leave();
  }

  function send(message: LiveViewViewerMessage) {
    if (state.isAuthorized && !state.end) outbox.send(message);
  }
  const sendVisibility = () => send({ t: 'visibility', hidden: document.hidden });
  const sendLook = () => send(preferencesOf(state, decoders));

  function use(message: LiveViewViewerMessage) {
    // While it is somebody else's turn, a click would choose by a picture that is about to change.
    if (liveViewRateCategory(message) !== 'control' && state.status?.input !== 'on') return;
    if (state.idleSeconds !== null) change({ idleSeconds: null });
    send(message);
  }

  async function takeCopy(text: string) {
    change({ unclaimedText: (await copyToClipboard(text)) ? null : text });
  }

  function onMessage(data: unknown) {
    const { success, output: message } = v.safeParse(DesktopText, data);
    if (!success || state.end) return;
    if (message.t === 'status' && message.sas !== state.code) return giveUp('code_mismatch');
    change(decideChange(state, message, Date.now()));
    if (message.t === 'auth_ok') {
      // In this order, or the first picture is a classic one.
      send(viewportOf(stage));
      sendLook();
      sendVisibility();
    }
    if (message.t === 'ice') peer?.addCandidates(message.candidates);
    if (message.t === 'copy_result' && 's' in message) void takeCopy(message.s);
    if (message.t === 'ended') finish(message.reason);
  }

  function connect() {
    peer = createPeer({
      iceServers,
      signal: hub.signal,
      onCode: (code) => change({ code }),
      onMessage,
      onConnection: (now) => change({ isInterrupted: now === 'disconnected' || now === 'failed' }),
      onFault: giveUp,
    });
    change({ picture: peer.picture });
    return peer.offer();
  }

  async function onNews(news: ViewerNews) {
    if (news.op === 'session') {
      iceServers = news.iceServers;
      change({ worksThere: news.worksThere });
    }
    if (news.op === 'state' && news.state === 'ready' && !peer) await connect();
    if (news.op === 'answer') await peer?.takeAnswer(news.sdp);
    if (news.op === 'candidates') peer?.addCandidates(news.candidates);
    if (news.op === 'restart_request') {
      if (news.reason === 'authorized' || news.reason === 'policy') peer?.allowDirectPaths();
      await peer?.offer();
    }
    if (news.op !== 'end') return;
    // The hub's word can overtake the desktop's own, which tells until when.
    if (news.reason === 'pin_locked') await new Promise((resolve) => setTimeout(resolve, LAST_WORDS_MS));
    finish(news.reason);
  }

  return Object.freeze({
    state: () => state,
    onChange: changed.on,
    async start() {
      document.addEventListener('visibilitychange', sendVisibility);
      void askDecoders().then((hints) => (decoders = hints));
      try {
        for await (const news of hub.listen()) {
          if (!state.end) await onNews(news).catch(() => giveUp('error'));
        }
      } catch (error) {
        if (error instanceof Refused) finish(error.code);
      }
      finish('server_restarted');
    },
    /** By the person's wish. */
    end() {
      finish('ended_from_web');
      void hub.end();
    },
    leave() {
      finish('viewer_left');
      hub.leave();
    },
    givePin(pin: string) {
      if (!state.pin || state.pin.isChecking) return;
      change({ pin: { ...state.pin, isChecking: true } });
      outbox.send({ t: 'pin', pin });
    },
    /** Something that the person did, which ends the idle time. */
    use,
    isBehind: outbox.isBehind,
    setStage(size: StageSize) {
      stage = size;
      send(viewportOf(size));
    },
    setLook(look: Partial<Look>) {
      change({ look: { ...state.look, ...look } });
      clearTimeout(lookTimer);
      lookTimer = setTimeout(sendLook, LIVE_VIEW_V2.prefsMinIntervalMs);
    },
    closeAddress(id: string) {
      change({ addresses: state.addresses.filter((address) => address.id !== id) });
      use({ t: 'open_ack', id });
    },
    takeCopy,
    notify: (kind: string) => change({ notices: addNotice(state.notices, { kind }, Date.now()) }),
  });
}
