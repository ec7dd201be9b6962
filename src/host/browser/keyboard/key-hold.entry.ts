// The thread that can stop the desktop's keyboard. It lets the keys go in time, also while the core hangs.
import { parentPort, workerData } from 'node:worker_threads';
import type { HeldKeys } from '../../api';
import type { X11LinkDeps } from '../../x11-link';
import { createKeyHold } from './key-hold';
import type { HoldNews, HoldRequest } from './key-hold-thread';
import { X11Keys } from './x11-keys';

const tell = (news: HoldNews) => parentPort?.postMessage(news);
const report = (error: unknown) => tell({ error });
const display = new X11Keys({ environment: workerData as X11LinkDeps['environment'] });
const keyHold = createKeyHold({ display, report });
const holds = new Map<number, HeldKeys>();

parentPort?.on('message', (request: HoldRequest) => {
  switch (request.type) {
    case 'watch':
      return void keyHold.watch(request.window).catch(report);
    case 'hold':
      holds.set(request.id, keyHold.hold());
      return tell(request.id);
    case 'letCommandsPass':
      return holds.get(request.id)?.letCommandsPass();
    case 'letGo':
      holds.get(request.id)?.letGo();
      return void holds.delete(request.id);
    case 'dragRegions':
      return keyHold.setDragRegions(request.regions);
    case 'key':
      return keyHold.keyTold(request.key);
    case 'click':
      return keyHold.clickTold();
    default:
      return request satisfies never;
  }
});
