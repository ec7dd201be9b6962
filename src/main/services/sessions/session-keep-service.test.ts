/*
 * Runs the session keep service on hand-made dependencies: one known service, a set that decides
 * which ids are locked, a cookie store that is not secure, and a manual clock. One test compares
 * the whole answer of `info` before and after locking; the other counts what `noteNetworkBack`
 * passes on to `forensics.record` while twenty minutes go by.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceInstance } from '../../../shared/services/service';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import type { NewSessionEvent, SessionEvent } from './session-events';
import { createSessionKeepService } from './session-keep-service';

const CHAT = 'telegram-00000a';
const signedIn: SessionEvent = { at: 1, kind: 'logged_in', svc: CHAT };

function setup() {
  const timers = createManualTimers();
  const recorded: NewSessionEvent[] = [];
  const locked = new Set<string>();
  const service = createSessionKeepService({
    services: { get: (id) => (id === CHAT ? ({ id, type: 'telegram' } as ServiceInstance) : undefined) },
    getDefinition: () => undefined,
    isServiceLocked: (id) => locked.has(id),
    storeVerdict: () => ({ secure: false, reason: 'linux_basic_text' }),
    keeper: { persistence: () => 'insecure_store' },
    forensics: {
      infoFor: () => ({ counters: null, events: [signedIn] }),
      record: (event) => void recorded.push(event),
      summaryByType: () => ({}),
      clear() {},
    },
    snapshots: { clear() {} },
    timers,
  });
  return { service, timers, recorded, locked };
}

test('tells whether a sign-in is kept, and nothing of the history while the service is locked', () => {
  const { service, locked } = setup();
  const info = {
    keepSignedIn: true,
    cookiePersistence: 'insecure_store',
    insecureReason: 'linux_basic_text',
    pageVisibility: 'always',
    locked: false,
    counters: null,
    events: [signedIn],
  };
  assert.deepEqual(service.info(CHAT), info);
  locked.add(CHAT);
  // How the sign-in is kept stays visible under a lock. The fixture's counters are null either
  // way, so the emptied `events` is what shows the difference.
  assert.deepEqual(service.info(CHAT), { ...info, locked: true, events: [] });
  assert.equal(service.info('gone-00000b'), null);
});

test('a network that comes and goes is noted every ten minutes at most', () => {
  const { service, timers, recorded } = setup();
  for (let minute = 0; minute < 20; minute++) {
    service.noteNetworkBack();
    timers.advance(60_000);
  }
  // The calls fall on minutes 0 to 19. Minute 0 passes because nothing was noted before, 1 to 9
  // come too early, 10 is exactly at the limit and passes, and 11 to 19 are too early again.
  assert.equal(recorded.length, 2);
});
