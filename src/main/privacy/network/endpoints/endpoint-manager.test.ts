/*
 * Drives the endpoint manager with a hand-moved clock and a fake tunnel starter, so that idle
 * stops, crashes and restarts can be checked to the millisecond. `setup` builds a fresh manager
 * and a `world` that records the starts, the tunnels still running and the changes announced. A
 * test acquires an endpoint, makes the fake tunnel speak through `world.say`, moves the clock and
 * compares those records. The port of a fake tunnel is the number of its start, which is how the
 * expectations tell a first tunnel from its successor.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createEvent } from '../../../../shared/base/event';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../../base/logging/logger';
import { type SidecarFailureKind, SidecarStartError } from '../errors/network-error';
import { createEndpointManager } from './endpoint-manager';
import { type EndpointSpec, specFrom } from './endpoint-spec';
import { LOCAL_HOST, makeLocalLogin } from './local-proxy';
import type { SidecarEvent } from './sidecar';

const ID = 'net-000001';
const FIELDS = { host: 'proxy.example', port: 1080, username: 'sari', bypass: [] };
/**
 * One text serves as password and as tunnel configuration, so another `secret` gives another
 * fingerprint for each type.
 */
const spec = (type: 'http' | 'socks5' | 'wireguard', secret: string | null = 'secret') =>
  specFrom({ ...FIELDS, type }, { password: secret, wireguardConfig: secret }, true, true);
const EXIT: SidecarEvent = { type: 'exit', code: 1, signal: null };
const figures = (handshakeAt: string) => ({ handshakeAt, rx: 0, tx: 0, lastError: null });

function setup() {
  const timers = createManualTimers();
  const world = {
    /** When each start was asked for. */
    starts: [] as number[],
    running: new Set<number>(),
    changes: [] as string[],
    failure: null as SidecarFailureKind | null,
    // Each start puts its own emitter here. A test that wants to speak for an earlier tunnel has
    // to keep the old function first.
    say(_event: SidecarEvent) {},
  };
  async function begin() {
    // `push` returns the new length, so the first start gets port 1 and the second port 2.
    const port = world.starts.push(timers.monotonicMs());
    // This pause leaves a start under way for a moment, so that a second `acquire` or a shutdown
    // can come in between. The failure is read after it.
    await new Promise(setImmediate);
    if (world.failure) throw new SidecarStartError(world.failure, '');
    world.running.add(port);
    const stop = async () => void world.running.delete(port);
    return { host: LOCAL_HOST, port, ...makeLocalLogin(), stop } as const;
  }
  const manager = createEndpointManager({
    log: nullLogger,
    timers,
    starters: {
      async sidecar() {
        const events = createEvent<SidecarEvent>(assert.ifError);
        world.say = events.emit;
        return { ...(await begin()), pid: 1, alive: () => true, status: () => figures('2025-01'), onEvent: events.on };
      },
    },
  });
  // A restart is noted with its port, as in "restarted 2"; changes without an active endpoint are
  // noted by their reason alone.
  manager.onChange(({ reason, active }) => world.changes.push(active ? `${reason} ${active.proxy.port}` : reason));
  const acquire = (wanted: EndpointSpec, holder = 'a') => manager.acquire(ID, holder, () => wanted);
  // An error key hides the state, so "ready" from here also means that no error is set.
  const state = () => manager.info(ID).error?.key ?? manager.info(ID).state;
  return { manager, timers, world, acquire, state };
}

test('a profile without its secret or its program has no endpoint', () => {
  assert.throws(() => spec('socks5', null), { message: 'net.secretsUnreadable' });
  assert.throws(() => spec('wireguard', null), { message: 'net.wireguardMissing' });
  const secrets = { password: null, wireguardConfig: 'text' };
  assert.throws(() => specFrom({ ...FIELDS, type: 'wireguard' }, secrets, false, false), {
    message: 'net.tunnelMissing',
  });
});

test.each(['http', 'socks5'] as const)('a proxy of the kind %s starts nothing', async (type) => {
  const { manager, world, acquire, state } = setup();
  assert.deepEqual((await acquire(spec(type))).auth, { username: 'sari', password: 'secret' });
  // The port matches, but the proxy belongs to the profile and is no tunnel of our own, so it
  // isn't found.
  assert.equal(manager.findLocal(1080), null);
  // Without a tunnel there is nothing to keep warm: the state is idle at once, with no timer to
  // wait for.
  manager.release(ID, 'a');
  assert.deepEqual([state(), manager.current(ID), world.starts], ['idle', null, []]);
});

test('holders share one tunnel, which stops a minute after the last has left', async () => {
  const { manager, timers, world, acquire, state } = setup();
  const [first, second] = await Promise.all([acquire(spec('wireguard')), acquire(spec('wireguard'), 'b')]);
  assert.equal(first, second);
  assert.deepEqual(manager.findLocal(1), { profileId: ID, auth: first.auth });
  manager.release(ID, 'a');
  // The minute passes without effect because "b" still holds the tunnel; the idle time starts when
  // "b" leaves.
  await timers.advanceAsync(60_000);
  manager.release(ID, 'b');
  await timers.advanceAsync(59_999);
  assert.equal(state(), 'ready');
  await timers.advanceAsync(1);
  assert.deepEqual([state(), world.running.size, manager.findLocal(1)], ['idle', 0, null]);
  await acquire(spec('wireguard'));
  // The first start is not announced. The second is, because a stop was announced before it.
  assert.deepEqual(world.changes, ['stopped', 'restarted 2']);
});

test('a new configuration replaces the tunnel for all holders, and the old one is no longer heard', async () => {
  const { manager, world, acquire, state } = setup();
  await acquire(spec('wireguard'));
  const old = world.say;
  await acquire(spec('wireguard', 'new'), 'b');
  // The replaced endpoint has unsubscribed from its tunnel, so this exit must not count as a crash
  // of the new one.
  old(EXIT);
  assert.deepEqual([state(), [...world.running], world.changes], ['ready', [2], ['restarted 2']]);
  assert.deepEqual(manager.info(ID).holders, ['a', 'b']);
});

test('a tunnel that keeps dying comes back later each time, and then only when resumed', async () => {
  const { manager, timers, world, acquire, state } = setup();
  await acquire(spec('wireguard'));
  // Each wait is exactly the next restart delay, so the tunnel is up again when the loop sends the
  // following exit.
  for (const waitMs of [1_000, 2_000, 5_000, 10_000]) {
    world.say(EXIT);
    assert.deepEqual([state(), manager.current(ID)], ['net.tunnelCrashed', null]);
    await timers.advanceAsync(waitMs);
  }
  world.say(EXIT);
  await timers.advanceAsync(600_000);
  // The starts add up the delays: 0, then 1,000, 3,000, 8,000 and 18,000. The fifth crash halts
  // the endpoint, so the long wait adds none.
  assert.deepEqual(world.starts, [0, 1_000, 3_000, 8_000, 18_000]);
  assert.deepEqual(world.changes.slice(0, 2), ['crashed', 'restarted 2']);
  await assert.rejects(acquire(spec('wireguard')), { message: 'net.tunnelUnstable' });
  manager.resume(ID);
  await acquire(spec('wireguard'));
  assert.equal(state(), 'ready');
});

test('a minute of work forgives earlier crashes', async () => {
  const { timers, world, acquire, state } = setup();
  await acquire(spec('wireguard'));
  for (let crashes = 0; crashes < 6; crashes++) {
    world.say(EXIT);
    // The restart takes 1,000 ms and leaves 60,000 ms of work, just enough to clear the count.
    // Otherwise the fifth of the six crashes would halt it.
    await timers.advanceAsync(61_000);
    assert.equal(state(), 'ready');
  }
});

// A start that ended early is tried again with growing delays, the next being due at 18,000, after
// the test has ended. A bad configuration or a missing program is tried once and then left alone.
test.each<[SidecarFailureKind, number[]]>([
  ['exited', [0, 1_000, 3_000, 8_000]],
  ['config', [0, 1_000]],
  ['missing', [0, 1_000]],
])('restarts that fail with "%s"', async (failure, starts) => {
  const { timers, world, acquire } = setup();
  await acquire(spec('wireguard'));
  world.failure = failure;
  world.say(EXIT);
  await timers.advanceAsync(10_000);
  assert.deepEqual(world.starts, starts);
});

test('only a later handshake ends a handshake error', async () => {
  const { world, acquire, state } = setup();
  await acquire(spec('wireguard'));
  world.say({ type: 'error', code: 'handshake' });
  // This repeats the handshake time known when the error came, so it proves nothing new and the
  // error stays.
  world.say({ type: 'status', status: figures('2025-01') });
  assert.equal(state(), 'net.tunnelHandshake');
  world.say({ type: 'status', status: figures('2025-02') });
  assert.equal(state(), 'ready');
});

test('a failed start holds nobody, and one that is overtaken by the end leaves nothing running', async () => {
  const { manager, world, acquire } = setup();
  world.failure = 'timeout';
  await assert.rejects(acquire(spec('wireguard')), { name: 'EndpointStartError', message: 'net.tunnelNotReady' });
  assert.deepEqual(manager.info(ID).holders, []);
  world.failure = null;
  // The expectation is attached before the shutdown, so the rejection that comes during it already
  // has a handler.
  const late = assert.rejects(acquire(spec('wireguard')), { message: 'net.unknown' });
  await manager.shutdown();
  // Two starts were asked for, the failed one and the overtaken one, and the shutdown has waited
  // until the latter was stopped.
  assert.deepEqual([world.starts.length, world.running.size], [2, 0]);
  await late;
  await assert.rejects(acquire(spec('http')), { message: 'net.unknown' });
});
