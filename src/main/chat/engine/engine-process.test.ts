import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { systemTimers } from '../../base/timing/timers';
import { spawnEngineProcess } from './engine-process';

const child = vi.hoisted(() => ({ current: null as unknown }));
vi.mock('node:child_process', () => ({ spawn: () => child.current }));

test('with too many files open an engine has no pipes, and its error harms nobody', () => {
  const pipeless = new EventEmitter();
  child.current = pipeless;
  const warn = vi.fn();
  const log = { debug: warn, info: warn, warn, error: warn, child: () => log };
  expect(spawnEngineProcess('/engine', { log, timers: systemTimers })).toBeNull();
  pipeless.emit('error', Object.assign(new Error('spawn EMFILE'), { code: 'EMFILE' })); // throws without a listener
  expect(warn).toHaveBeenCalledWith('engine HV Chat gagal dijalankan', { errorCode: 'EMFILE' });
});
