// The two channels that the viewer opens. What they carry is for the core to judge; here it is only measured.
import { attempt } from '../../../../shared/base/attempt';
import { fitsDataChannel, type LiveViewChannel } from '../../../../shared/sharing/live-view-viewer-message';
import type { SessionContext } from './session-context';

const MAX_MESSAGES_A_SECOND = 1_000;
const MAX_BUFFERED_BYTES = 4 * 1_024 * 1_024;
const DRAIN_LIMIT_MS = 750;
const DRAIN_STEP_MS = 25;

function kindOf({ label, ordered, maxRetransmits, maxPacketLifeTime }: RTCDataChannel): LiveViewChannel | null {
  if (label === 'move') return label;
  return label === 'input' && ordered && maxRetransmits === null && maxPacketLifeTime === null ? label : null;
}

export function createDataChannels(session: SessionContext, onStateChange: () => void) {
  const {
    sid,
    env: { timers },
  } = session;
  const channels: Partial<Record<LiveViewChannel, RTCDataChannel>> = {};
  let second = { startedAt: -Infinity, count: 0 };

  function forward(channel: LiveViewChannel, data: unknown) {
    const now = timers.monotonicMs();
    if (now - second.startedAt >= 1_000) second = { startedAt: now, count: 0 };
    if (++second.count > MAX_MESSAGES_A_SECOND) return;
    // The core counts an empty text as a bad message.
    session.send('liveViewEnc:dc', {
      sid,
      channel,
      data: typeof data === 'string' && fitsDataChannel(data) ? data : '',
    });
  }

  const states = () => ({ input: channels.input?.readyState ?? null, move: channels.move?.readyState ?? null });

  return Object.freeze({
    states,
    accept(channel: RTCDataChannel) {
      const kind = kindOf(channel);
      if (!kind || session.isEnded() || states()[kind] === 'connecting' || states()[kind] === 'open') {
        channel.close();
        return session.error('datachannel_rejected');
      }
      channels[kind] = channel;
      channel.binaryType = 'arraybuffer';
      channel.onopen = onStateChange;
      channel.onclose = onStateChange;
      channel.onmessage = ({ data }) => forward(kind, data);
      onStateChange();
    },
    send(text: string) {
      const { input } = channels;
      if (input?.readyState !== 'open') return session.error('dc_not_open');
      if (!fitsDataChannel(text)) return session.error('dc_message_too_large');
      if (input.bufferedAmount > MAX_BUFFERED_BYTES) return session.error('dc_backpressure');
      attempt(
        () => input.send(text),
        () => session.error('dc_send_failed'),
      );
    },
    /** The core's last word may leave first. */
    async close() {
      const { input, move } = channels;
      for (let waitedMs = 0; waitedMs < DRAIN_LIMIT_MS; waitedMs += DRAIN_STEP_MS) {
        if (input?.readyState !== 'open' || input.bufferedAmount === 0) break;
        await new Promise<void>((resolve) => timers.after(DRAIN_STEP_MS, resolve));
      }
      input?.close();
      move?.close();
    },
  });
}
