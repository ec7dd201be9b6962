// The core's side of the hidden window that encodes the pictures of all sessions. It lives only while it is needed.
import * as v from 'valibot';
import type { Host, Page, PageMessage, Window } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { ipcChannel } from '../../../../shared/bridge/ui-messages';
import {
  type EncoderEventChannel,
  type EncoderSendChannel,
  LIVE_VIEW_ENC_SEND_CHANNELS,
} from '../../../../shared/sharing/live-view-encoder-channels';
import {
  type EncoderEvents,
  type EncoderReport,
  LIVE_VIEW_ENC_SEND_SCHEMAS,
} from '../../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { LIVE_VIEW_PAGE_URL } from '../../../desktop/app-pages/page-sites';
import { type CaptureGrants, LIVE_VIEW_PARTITION, lockEncoderPartition } from './encoder-partition';

export type EncoderHostDeps = CaptureGrants & {
  host: Pick<Host, 'createWindow' | 'session'>;
  /** The folder of the built pages. */
  pagesDir: string;
  timers: Timers;
  log: Logger;
  onMessage: (...report: EncoderReport) => void;
  /** The page is lost, and every session with it. */
  onGone: () => void;
};
export type EncoderHost = ReturnType<typeof createEncoderHost>;

const READY_TIMEOUT_MS = 15_000;
/**
 * When the queue is full, later messages are dropped and those already waiting keep their place.
 */
const PENDING_MAX = 512;
const LOAD_REPLACED = -3;
/** A session says goodbye also after it was released. */
const ALWAYS_SENT: readonly EncoderEventChannel[] = ['liveViewEnc:end', 'liveViewEnc:dcSend'];

/**
 * Sessions are owned from `acquire` to `release`. The first `acquire` or `probe` opens the window;
 * messages wait in `pending` until the page's first valid caps report and go out directly from
 * then on. `close` resets the state for the next window, whatever the cause, and `onGone` follows
 * only when the page was lost, not after an idle close or `dispose`.
 */
export function createEncoderHost(deps: EncoderHostDeps) {
  const { host, pagesDir, timers, log } = deps;
  const { warn } = createQuietLog(log, timers.monotonicMs);
  const readyTimer = createTimerSlot(timers);
  const closeTimer = createTimerSlot(timers);
  const owned = new Set<string>();
  const pending: Array<[EncoderEventChannel, unknown]> = [];
  let window: Window | null = null;
  let isReady = false;
  let isPartitionLocked = false;
  let isDisposed = false;

  // Looked up at each call, so the partition's handlers, which are set once, always compare with
  // the present window.
  const encoderPage = () => window?.page ?? null;

  function open() {
    if (window || isDisposed) return;
    // Done once, before the first page loads; windows opened later use the same partition and
    // handlers.
    if (!isPartitionLocked) {
      lockEncoderPartition({
        session: host.session(LIVE_VIEW_PARTITION),
        encoderPage,
        grants: deps,
        pagesDir,
        log,
        warn,
      });
      isPartitionLocked = true;
    }
    const opened = host.createWindow({
      kind: 'encoder',
      title: 'Halvana',
      contentSize: { width: 320, height: 240 },
      isHidden: true,
      isInTaskbar: false,
      canFocus: false,
      page: {
        partition: LIVE_VIEW_PARTITION,
        firstScript: 'encoder',
      },
    });
    // Set before the page loads, because the request, permission and message handlers recognise
    // the page through this variable.
    window = opened;
    const page = opened.page!;
    // One loss can show itself in several ways, such as a crash and then a failed load. After the
    // first, `window` is null or a newer window, so the rest is ignored.
    const lose = (reason: string) => window === opened && noteLoss(reason);
    page.setRtcAddressPolicy('default_public_and_private_interfaces');
    page.mayNavigate(({ prevent }) => prevent());
    page.mayRedirect(({ prevent }) => prevent());
    page.onProcessGone(({ reason }) => lose(`render-process-gone:${reason}`));
    // Failures in subframes, or with the code `LOAD_REPLACED`, do not count as a loss.
    page.onLoadFailed(
      ({ code, isMainFrame }) => isMainFrame && code !== LOAD_REPLACED && lose(`did-fail-load:${code}`),
    );
    for (const channel of LIVE_VIEW_ENC_SEND_CHANNELS)
      page.onMessage(ipcChannel(channel), (message) => receive(channel, message));
    // Hears a close from outside. `close` has already cleared `window` when it destroys the window
    // itself, so that case returns at once.
    opened.onClosed(() => {
      if (window !== opened) return;
      close('closed');
      if (owned.size > 0) endSessions();
    });
    readyTimer.set(READY_TIMEOUT_MS, () => lose('ready-timeout'));
    log.info('renderer encoder Tampilan Langsung dibuat');
    page.load(LIVE_VIEW_PAGE_URL).catch((error: Error) => lose(`load:${error.message?.slice(0, 60) || 'error'}`));
  }

  function close(reason: string) {
    const closed = window;
    readyTimer.cancel();
    closeTimer.cancel();
    // Cleared before `destroy`, so that the closed event of this window is not taken for a loss.
    window = null;
    isReady = false;
    // Orders for the lost page must not reach the next one.
    pending.length = 0;
    if (!closed || closed.isDestroyed) return;
    log.info('renderer encoder Tampilan Langsung ditutup', { reason });
    closed.destroy();
  }

  function endSessions() {
    // Emptied before the callback, so that a session acquired while `onGone` runs is kept.
    owned.clear();
    deps.onGone();
  }

  function noteLoss(reason: string) {
    log.warn('renderer encoder Tampilan Langsung berhenti', { reason });
    close(reason);
    endSessions();
  }

  function closeWhenIdle() {
    // Waits instead of closing at once, so a session that follows soon finds the page loaded.
    // `acquire` cancels the timer.
    if (window && owned.size === 0) closeTimer.set(LIVE_VIEW_LIMITS.encoderIdleCloseMs, () => close('idle'));
  }

  function deliver(page: Page, channel: EncoderEventChannel, payload: unknown) {
    attempt(
      () => page.send(ipcChannel(channel), payload),
      () => warn(`send:${channel}`, 'perintah ke encoder gagal dikirim', { channel }),
    );
  }

  function noteReady(page: Page) {
    // Set before the queue is sent, so a message sent from now on is not added to a queue that
    // nobody empties again.
    isReady = true;
    readyTimer.cancel();
    log.info('renderer encoder Tampilan Langsung siap');
    for (const [channel, payload] of pending.splice(0)) deliver(page, channel, payload);
    // A page opened by `probe` has no session, so its idle time starts here.
    closeWhenIdle();
  }

  function receive(channel: EncoderSendChannel, { page, isTopFrame, arguments: [raw] }: PageMessage) {
    // A message from an earlier encoder page, or from a subframe, fails here before its content is
    // looked at.
    if (page !== encoderPage() || !isTopFrame)
      return warn(`untrusted:${channel}`, `${channel} dari pengirim selain encoder ditolak`);
    const { success, output: payload } = v.safeParse(LIVE_VIEW_ENC_SEND_SCHEMAS[channel], raw);
    if (!success) return warn(`invalid:${channel}`, `${channel} tidak sah diabaikan`);
    // Reports without a sid, or with null, concern the page as a whole and pass. Those for a
    // session already released are dropped.
    if ('sid' in payload && payload.sid !== null && !owned.has(payload.sid)) {
      return warn(`sid:${channel}`, `${channel} untuk sesi yang bukan milik encoder diabaikan`);
    }
    // Only the first caps report does this, and the waiting orders leave before the report itself
    // is passed on.
    if (channel === 'liveViewEnc:caps' && !isReady) noteReady(page);
    attempt(
      () => deps.onMessage(...([channel, payload] as EncoderReport)),
      (err) => log.error('pesan encoder gagal diproses', { channel, err }),
    );
  }

  return Object.freeze({
    acquire(sid: string) {
      if (isDisposed) return;
      owned.add(sid);
      closeTimer.cancel();
      open();
    },
    release(sid: string) {
      owned.delete(sid);
      closeWhenIdle();
    },
    send<Channel extends EncoderEventChannel>(channel: Channel, payload: EncoderEvents[Channel]) {
      // An end or a data message passes even when its sid is no longer owned, since a session may
      // release first and say goodbye afterwards.
      if (isDisposed || !(owned.has(payload.sid) || ALWAYS_SENT.includes(channel))) return;
      const page = encoderPage();
      if (isReady && page) deliver(page, channel, payload);
      else if (pending.length < PENDING_MAX) pending.push([channel, payload]);
    },
    /** Opens the page without a session, so that it tells what this PC can encode. */
    probe: open,
    dispose() {
      // Final: from here on `acquire`, `send` and `probe` do nothing. The sessions are not told
      // through `onGone`.
      isDisposed = true;
      owned.clear();
      close('dispose');
    },
  });
}
