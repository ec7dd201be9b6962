// What the rest of the application may ask of the app lock.
import type { LockStatus } from '../../../shared/privacy/lock-status';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type LockService = Omit<Answering<'lock'>, 'status' | 'lockNow'> & {
  status(): LockStatus;
  /** Without a reason: the person at the computer wants it. */
  lockNow(reason?: 'shortcut' | 'tray' | 'system' | 'remote'): void;
  isLocked(): boolean;
  isServiceLocked(id: string): boolean;
  /** Notifications must not tell what they are about. */
  contentHidden(): boolean;
  noteActivity(): void;
  readonly onChange: EventSource<'lock:changed'>;
};
