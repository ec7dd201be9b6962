// The process that can stop the desktop's keyboard. It lets the keys go in time, also while the core hangs or has been
// stopped, and ends with it.
import type { HeldKeys } from '../../api';
import { createKeyHold } from './key-hold';
import type { HoldNews, HoldRequest } from './key-hold-process';
import { X11Input } from './x11-input';
import { X11Keys } from './x11-keys';

const tell = (news: HoldNews) => void process.send?.(news, undefined, undefined, () => {}); // the core may have ended
const report = (error: unknown) => tell({ error: error instanceof Error ? error.stack : String(error) });
const { env: environment } = process;
const keyHold = createKeyHold({
  keys: new X11Keys({ environment }),
  input: new X11Input({ environment }),
  onHidingKey: (hidingKey) => tell({ hidingKey }),
  report,
});
const holds = new Map<number, HeldKeys>();

function hear(request: HoldRequest) {
  switch (request.type) {
    case 'watch':
      return void keyHold.watch(request.window).catch(report);
    case 'hold':
      return void holds.set(request.id, keyHold.hold());
    case 'holdInput': {
      const held = keyHold.holdInput();
      holds.set(request.id, held);
      return void held.ready.then(() => tell(request.id), report);
    }
    case 'letGo':
      holds.get(request.id)?.letGo();
      return void holds.delete(request.id);
    case 'dragRegions':
      return keyHold.setDragRegions(request.regions);
    case 'key':
      return keyHold.keyTold(request.key);
    case 'hidingKeys':
      return keyHold.setHidingKeys(request.rules);
    case 'dialogs':
      return keyHold.setDialogs(request.open);
    case 'click':
      return keyHold.clickTold();
    case 'dropEarlierKeys':
      return keyHold.dropEarlierKeys();
    default:
      return request satisfies never;
  }
}

process.on('message', hear);
process.on('uncaughtException', report);
process.on('disconnect', async () => {
  await keyHold.end();
  process.exit(); // the display lets everything go that it held for us
});
