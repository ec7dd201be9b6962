// For tests whose browsers announce themselves on every interface: a network that has nothing but loopback.
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { basename, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const ROOT = resolve(import.meta.dirname, '../../..');
const IS_INSIDE = 'HV_TEST_OWN_NETWORK';
const USUAL_LIMIT_MS = 15 * 60_000;

const NAMESPACES = ['--net', '--mount', ...(process.getuid?.() === 0 ? [] : ['--map-root-user'])];
// A screen in here does not see those outside, and would take the number and the socket of one of them.
const PREPARE = 'ip link set lo up && mkdir -p /tmp/.X11-unix && mount -t tmpfs none /tmp/.X11-unix';

/** In there: an address beside loopback, which browsers need to call each other. Its cable ends in there, too. */
export function plugInCable() {
  const words = 'link add near type veth peer far, addr add 10.9.8.7/24 dev near, link set near up, link set far up';
  for (const command of words.split(', ')) execFileSync('ip', command.split(' '));
  execFileSync('ip', ['route', 'add', 'default', 'via', '10.9.8.1']);
}

/**
 * A process cannot move, so the file runs once more in there, and counts as one test out here.
 * Skipped where a container allows no namespaces.
 */
export function inOwnNetwork(file: string, defineTests: () => void, timeout = USUAL_LIMIT_MS) {
  if (process.env[IS_INSIDE]) return defineTests();
  const isAllowed = spawnSync('unshare', [...NAMESPACES, 'sh', '-c', PREPARE]).status === 0;

  test.skipIf(!isAllowed)(`${basename(file)}, in a network of its own`, { timeout }, async () => {
    const vitest = [process.execPath, 'node_modules/vitest/vitest.mjs', 'run', '--reporter=verbose', file];
    const inside = spawn('unshare', [...NAMESPACES, 'sh', '-c', `${PREPARE} && exec "$@"`, 'sh', ...vitest], {
      cwd: ROOT,
      env: { ...process.env, [IS_INSIDE]: '1' },
      stdio: ['ignore', 'inherit', 'inherit'],
    });
    onTestFinished(() => void inside.kill());
    expect((await once(inside, 'exit'))[0], 'its tests are listed above').toBe(0);
  });
}
