import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createEncoderRouter } from './router';

const sid = crypto.randomUUID();
const SDP = 'v=0\r\ns=-\r\n';

function playTrack(id: string) {
  const track = Object.assign(new EventTarget(), {
    id,
    readyState: 'live',
    widths: [] as unknown[],
    getSettings: () => ({ width: 1920, height: 1200 }),
    applyConstraints: async ({ width }: { width: { max: number } }) => void track.widths.push(width.max),
    stop: () => void Object.assign(track, { readyState: 'ended' }),
  });
  return track;
}

/** One session whose offer is answered, in a browser that is played. */
async function setup(profile = 'classic') {
  const timers = createManualTimers();
  const listeners = new Map<string, (payload: unknown) => void>();
  const sent: Array<[string, Record<string, unknown>]> = [];
  const grants: Array<(stream: unknown) => void> = [];
  const sender = {
    track: null as { id: string } | null,
    refuses: '',
    parameters: { encodings: [{} as Record<string, unknown>], codecs: [] },
    getParameters: () => structuredClone(sender.parameters),
    setParameters: async (parameters: never) => void Object.assign(sender, { parameters }),
    async replaceTrack(track: { id: string } | null) {
      if (track?.id === sender.refuses) throw new Error('refused');
      sender.track = track;
    },
  };
  const transceiver = { sender, receiver: { track: { kind: 'video' } }, setCodecPreferences() {} };
  const nothing = async () => {};
  const pc = {
    getTransceivers: () => [transceiver],
    localDescription: { sdp: SDP },
    setRemoteDescription: nothing,
    createAnswer: nothing,
    setLocalDescription: nothing,
    getStats: async () => new Map(),
    close() {},
    ondatachannel(_event: object) {},
  };
  createEncoderRouter(
    {
      on(channel, listener) {
        listeners.set(channel, listener);
        return nothing;
      },
      send: (...[channel, payload]) => void sent.push([channel, payload]),
    },
    {
      timers,
      encodingInfo: null,
      sendCodecs: () => [{ mimeType: 'video/VP8', clockRate: 90_000 }],
      createPeerConnection: () => pc as never,
      getDisplayMedia: () => new Promise((resolve) => grants.push(resolve as never)),
      createNeutral: () => ({ show: (reason) => playTrack(reason) as never, refresh() {}, stop() {} }),
    },
  ).start();
  async function order(name: string, fields: object = {}) {
    listeners.get(`liveViewEnc:${name}`)!({ sid, ...fields });
    await timers.advanceAsync(0);
  }
  await order('start', { iceServers: [], iceTransportPolicy: 'all', quality: 'auto', profile });
  await order('offer', { sdp: `${SDP}m=video 9 RTP/AVP 96\r\na=rtpmap:96 VP8/90000\r\n` });
  const reported = (name: string, field: string) =>
    sent.flatMap(([channel, payload]) => (channel === `liveViewEnc:${name}` ? [payload[field]] : []));
  return {
    timers,
    pc,
    sender,
    order,
    reported,
    errors: () => reported('error', 'code'),
    async grant() {
      const track = playTrack('service');
      grants.shift()!({ getTracks: () => [track], getVideoTracks: () => [track] });
      await timers.advanceAsync(0);
      return track;
    },
  };
}
const CAPTURE = { ticketId: 'ticket-1' };

test('a capture that arrives after the neutral screen is never sent', async () => {
  const { order, grant, sender, errors } = await setup();
  await order('capture', CAPTURE);
  await order('neutral', { reason: 'app_locked' });
  const late = await grant();
  assert.deepEqual([sender.track?.id, late.readyState, errors()], ['app_locked', 'ended', []]);
});

test('the service stops being sent also when the neutral screen cannot be', async () => {
  const { order, grant, sender, errors } = await setup();
  await order('capture', CAPTURE);
  const track = await grant();
  sender.refuses = 'app_locked';
  await order('neutral', { reason: 'app_locked' });
  assert.deepEqual([sender.track, track.readyState, errors()], [null, 'ended', ['replace_track_failed']]);
});

test('a capture that takes too long fails, and is stopped when it comes', async () => {
  const { order, grant, timers, errors } = await setup();
  await order('capture', CAPTURE);
  await timers.advanceAsync(10_000);
  assert.deepEqual([(await grant()).readyState, errors()], ['ended', ['capture_failed']]);
});

test('quality and pause reach the sender', async () => {
  const { order, grant, sender } = await setup();
  await order('capture', CAPTURE);
  await grant();
  await order('quality', { mode: 'hemat' });
  await order('pause', { paused: true });
  assert.deepEqual(sender.parameters.encodings, [
    { active: false, maxBitrate: 300_000, maxFramerate: 10, scaleResolutionDownBy: 1.5 },
  ]);
});

test('the first picture waits for the wishes of the viewer, and its size changes twice a second at most', async () => {
  const { order, grant, sender, timers } = await setup('v2');
  await order('capture', { ...CAPTURE, target: { w: 1000, h: 600, fps: 30 } });
  const track = await grant();
  assert.equal(sender.track, null);
  await order('prefs', {
    quality: 'auto',
    fit: 'pas',
    maxFps: 30,
    relayCapKbps: 6000,
    fastStart: false,
    statsMs: 2000,
    decode: [],
  });
  assert.equal(sender.track, track);
  for (const w of [900, 800]) await order('target', { w, h: 600, fps: 30 });
  await timers.advanceAsync(500);
  assert.deepEqual(track.widths, [1000, 800]);
});

test('takes one channel of each kind, and no flood from it', async () => {
  const { pc, reported, errors } = await setup();
  const open = (label: string, ordered = true) => {
    const channel = {
      label,
      ordered,
      maxRetransmits: null,
      maxPacketLifeTime: null,
      readyState: 'open',
      close: () => Object.assign(channel, { readyState: 'closed' }),
      onmessage(_event: object) {},
    };
    pc.ondatachannel({ channel });
    return channel;
  };
  const channels = [open('input', false), open('input'), open('input'), open('chat'), open('move', false)];
  assert.deepEqual(
    channels.map(({ readyState }) => readyState),
    ['closed', 'open', 'closed', 'closed', 'open'],
  );
  assert.deepEqual(errors(), ['datachannel_rejected']);
  for (const data of [new ArrayBuffer(1), 'я'.repeat(40_000), ...Array(1_200).fill('x')])
    channels[1]!.onmessage({ data });
  assert.deepEqual(reported('dc', 'data'), ['', '', ...Array(998).fill('x')]);
});

test('tells what is wrong with an order', async () => {
  const { order, errors } = await setup();
  await order('offer', { sid: 'nobody' });
  await order('target', { w: 4000, h: 2000, fps: 30 });
  await order('end');
  await order('pause', { paused: true });
  for (let count = 0; count < 5; count++)
    await order('start', { sid: crypto.randomUUID(), iceServers: [], iceTransportPolicy: 'all', quality: 'auto' });
  assert.deepEqual(errors(), ['bad_event', 'target_invalid', 'unknown_session', 'too_many_sessions']);
});
