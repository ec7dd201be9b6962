// The thread that can stop the desktop's keyboard. It lets the keys go in time, also while the core hangs.
import { parentPort, workerData } from 'node:worker_threads';
import { X11, type X11Deps } from '../window/x11';
import { createKeyHold } from './key-hold';
import type { HoldRequest } from './key-hold-thread';

const report = (error: unknown) => parentPort?.postMessage(error);
const display = new X11({ environment: workerData as X11Deps['environment'] });
const keyHold = createKeyHold({ display, report });
const holds = new Map<number, () => void>();

parentPort?.on('message', (request: HoldRequest) => {
  switch (request.type) {
    case 'watch':
      return void keyHold.watch(request.window).catch(report);
    case 'hold':
      return void holds.set(request.id, keyHold.hold());
    case 'end':
      holds.get(request.id)?.();
      return void holds.delete(request.id);
    case 'key':
      return keyHold.keyTold(request.key);
    case 'click':
      return keyHold.clickTold();
    default:
      return request satisfies never;
  }
});
