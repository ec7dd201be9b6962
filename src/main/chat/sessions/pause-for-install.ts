// Before an update replaces the program's files, no engine may run.
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';

export type PausingChat = { stop(options: { pause: true }): Promise<void>; forceKill(): void };

export async function pauseHvChatForInstall(chat: PausingChat, limitMs: number, timers: Pick<Timers, 'after'>) {
  await withTimeLimit(timers, limitMs, chat.stop({ pause: true }), () => {});
  chat.forceKill();
}
