// The settings as the assistant must see them: its switch reads off while the lock or the privacy screen holds it
// back. What is saved is never changed by that.
import type { Settings, SettingsPatch } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { SettingsService } from '../../base/settings/settings-service';

export type AiLock = {
  isLocked(): boolean;
  onChange(listener: () => void): Unsubscribe;
  isServiceLocked(id: string): boolean;
  /** Something other than the lock keeps the assistant off. */
  aiHeld(): boolean;
  onAiHoldChange(listener: () => void): Unsubscribe;
};

export type AiLockGate = ReturnType<typeof createAiLockGate>;

const closed = () => true;

export function createAiLockGate(settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>, lock: AiLock) {
  const blockedViews = new WeakMap<Settings, Settings>();

  function viewOf(saved: Settings): Settings {
    const isHeldBack = (lock.isLocked() && !saved.lock.allowAiWhileLocked) || attempt(lock.aiHeld, closed);
    if (!saved.ai.enabled || !isHeldBack) return saved;
    if (!blockedViews.has(saved)) {
      blockedViews.set(saved, Object.freeze({ ...saved, ai: Object.freeze({ ...saved.ai, enabled: false }) }));
    }
    return blockedViews.get(saved)!;
  }
  const get = () => viewOf(settings.get());

  return Object.freeze({
    get,
    update: (patch: SettingsPatch) => viewOf(settings.update(patch)),

    /** Tells of every change of the settings, and of a change of the lock when it turns the switch. */
    onChange(listener: (next: Settings, previous: Settings) => void): Unsubscribe {
      let last = get();
      function look(tellsAlways: boolean) {
        const previous = last;
        last = get();
        if (tellsAlways || last.ai.enabled !== previous.ai.enabled) listener(last, previous);
      }
      return createEndings([
        settings.onChange(() => look(true)),
        lock.onChange(() => look(false)),
        lock.onAiHoldChange(() => look(false)),
      ]).endAll;
    },

    /** The assistant's switch is on, but the lock or the privacy screen holds it back. */
    isHeldBack: () => settings.get().ai.enabled && !get().ai.enabled,

    /** Whether the service's own lock closes it to the assistant. */
    aiBlockedService: (id: string): boolean =>
      attempt(() => lock.isServiceLocked(id) && !settings.get().lock.allowAiWhileLocked, closed),

    onAiServiceChange(listener: () => void): Unsubscribe {
      const tell = () => attempt(listener, () => {});
      return createEndings([
        lock.onChange(tell),
        settings.onChange((next, previous) => {
          if (next.lock.allowAiWhileLocked !== previous.lock.allowAiWhileLocked) tell();
        }),
      ]).endAll;
    },
  });
}
