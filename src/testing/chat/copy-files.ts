// A device's files as a backup or a snapshot of the machine keeps them. Later the device goes on with that old copy.
import { cpSync, rmSync } from 'node:fs';
import type { ChatDevice } from './chat-device';

let copies = 0;

/** Answers how to bring them back. */
export function copyFiles(device: ChatDevice) {
  const copy = `${device.folder}-copy-${copies++}`;
  // Nothing is written meanwhile: a snapshot shows one moment.
  process.kill(device.engine.pid, 'SIGSTOP');
  cpSync(device.folder, copy, { recursive: true });
  process.kill(device.engine.pid, 'SIGCONT');
  return async () => {
    await device.engine.kill();
    rmSync(device.folder, { recursive: true });
    cpSync(copy, device.folder, { recursive: true });
    await device.start();
  };
}
