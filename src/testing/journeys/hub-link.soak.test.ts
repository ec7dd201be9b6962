// A hub that talks nonsense, and one that never stays.
import { expect, onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { startTestHubClient } from '../fixtures/test-hub-client';

const FRAMES = 100_000;
const RECONNECTIONS = 1_000;

const ID = '0a1b2c3d-0000-4000-8000-000000000000';
const TIME = '2020-01-01T00:00:00Z';
const ACCOUNT = 'whatsapp-a1b2c3';
const WHOLE_FRAMES: readonly object[] = [
  {
    type: 'hello',
    device_id: 'd',
    server_time: TIME,
    limits: { max_frame_bytes: 4_096 },
    features: ['inbox', 'live_view', 'config_changed'],
    config: {},
  },
  {
    type: 'command',
    command: {
      command_id: ID,
      type: 'message.send',
      account: ACCOUNT,
      expires_at: TIME,
      payload: { to: 'a' },
      actor: {},
    },
  },
  { type: 'result_ack', command_id: ID, applied: true },
  {
    type: 'inventory_ack',
    accepted: 1,
    rejected: [{ index: 0, reason: 'no' }],
    status: 'rate_limited',
    retry_after_s: 1,
  },
  { type: 'event_ack', event_id: ID, status: 'invalid', message: 'no' },
  { type: 'live_view', op: 'offer', sid: ID, seq: 1, sdp: 'v=0\r\no=- 1 1', restart: false },
  { type: 'update_available', announce_id: ID, version: '9.9.9', jitter_s: 0, refresh_me: false },
  { type: 'automation_policy', version: 1, whatsapp: { new_contacts_per_day: 1e6 }, kill: [] },
  { type: 'inbox_watch', watch: [{ account: ACCOUNT, snapshot: true }], until: TIME },
  { type: 'inbox_ack', account: ACCOUNT, epoch: ID, seq: 1, status: 'invalid', retry_after_ms: 1, message: 'no' },
  { type: 'config_changed', scope: 'global', topics: { features: 1 }, spread_ms: 1 },
  { type: 'sync_changed' },
  { type: 'account_changed' },
];
const ODD_VALUES = [
  ...['null', 'true', '-1', '0.5', '1e999', '""', '"1.5"', '"\\ud800\\u0000"', '"constructor"', '[]', '{}', '[[null]]'],
  ...['{"toString":1,"valueOf":1}', '{"constructor":null}', '{"__proto__":{"v":1}}', `"${'x'.repeat(5_000)}"`],
  '['.repeat(10_000) + ']'.repeat(10_000),
];

/** The same frames at every run: a whole one with one value replaced, or cut short, or as bytes. */
function createHostileFrames() {
  let seed = 1;
  function below(limit: number) {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % limit;
  }
  return (): string | Buffer => {
    const frame = { v: 1, ...WHOLE_FRAMES[below(WHOLE_FRAMES.length)] };
    let left = below(JSON.stringify(frame).split(/[:[]/).length);
    const marked = JSON.stringify(frame, (_, value) => (left-- === 0 ? '<odd>' : value));
    const text = marked.replace('"<odd>"', ODD_VALUES[below(ODD_VALUES.length)]!);
    const fate = below(20);
    return fate === 0 ? Buffer.from(text) : fate === 1 ? text.slice(0, below(text.length)) : text;
  };
}

test('hostile frames throw nothing, end no link and do not fill the log', async () => {
  const app = await startApplication({ server: 'own' });
  onTestFinished(app.stop);
  const { code } = app.server.server.hub.pairing.makeCode(app.server.account().id);
  await app.ui.evaluate(`hv.invoke('hub:pair', '${code}')`);
  const link = await app.server.link();
  const answers = async () => expect(await app.server.command('service.list')).toHaveProperty('ok');
  await answers();

  const logged = app.log().length;
  const next = createHostileFrames();
  for (let sent = 1; sent <= FRAMES; sent++) {
    link.sendRaw(next());
    if (sent % 5_000 === 0) await answers();
  }
  const lines = app.log().slice(logged).trim().split('\n');
  console.log(`${FRAMES} frames, ${lines.length} lines in the log`);
  expect(link.isOpen()).toBe(true);
  expect(lines.filter((line) => /tak terduga|melempar error/.test(line))).toEqual([]);
  expect(lines.length, lines.slice(-20).join('\n')).toBeLessThan(500);
});

test('reconnections leave no socket, timer or listener behind', async () => {
  const warnings: Error[] = [];
  const noteWarning = (warning: Error) => warnings.push(warning);
  process.on('warning', noteWarning);
  onTestFinished(() => void process.off('warning', noteWarning));
  const t = await startTestHubClient({ resolveProxy: async () => 'DIRECT' });
  await t.connect();
  const sockets = () => process.getActiveResourcesInfo().filter((kind) => kind === 'TCPSocketWrap').length;
  const [socketsBefore, timersBefore] = [sockets(), t.timers.pending()];

  for (let round = 0; round < RECONNECTIONS; round++) {
    const link = await t.rig.link();
    const ends = [link.cut, () => link.close(1_001), () => t.system.suspend.emit('suspend'), t.hub.reconnect];
    const end = ends[round % ends.length]!;
    end();
    if (end !== t.hub.reconnect) {
      await t.reaches('disconnected');
      t.waitForRetry();
    }
    await t.reaches('connected');
  }
  await expect.poll(sockets).toBeLessThanOrEqual(socketsBefore);
  await expect.poll(t.timers.pending).toBeLessThanOrEqual(timersBefore);
  await t.stop();
  expect([t.timers.pending(), warnings, t.rig.faults]).toEqual([0, [], []]);
  // A listener that had stayed would answer this.
  const lineCount = t.lines.length;
  t.system.suspend.emit('suspend');
  t.system.online.emit();
  expect(t.lines).toHaveLength(lineCount);
});
