// Sees to it that a draft comes back over which a message could not be typed to its end: at once, or when its service
// is ready again. What is never ready in this run is tried at the next start.

import { createEndings } from '../../../shared/base/endings';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import { createTimerSlot, type TimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';
import type { ServiceRuntime } from '../../services/registry/runtime';
import type { HeldDraft } from '../automation/composer/draft-safe';

export type LeftDraftsDeps = {
  runtime: Pick<ServiceRuntime, 'all' | 'onChange'>;
  /** Answers whether it is back. */
  giveBack: (draft: HeldDraft) => Promise<boolean>;
  timers: Pick<Timers, 'after'>;
};

/** A page can be signed out and in again so quickly that no change of its service tells when to try anew. */
const TRY_AGAIN_MS = [5_000, 20_000, 60_000];

const isReady = ({ status, loggedIn }: ServiceRuntimeState) => status === 'ready' && loggedIn !== false;

export function createLeftDrafts({ runtime, giveBack, timers }: LeftDraftsDeps) {
  const left = new Map<string, { draft: HeldDraft; retry: TimerSlot }>();
  /** True: its service became ready while a try went on, which may have begun too early. */
  const underWay = new Map<string, boolean>();
  let ready = new Set<string>();

  async function tryToGiveBack(draft: HeldDraft, waits = TRY_AGAIN_MS) {
    const { commandId, serviceId } = draft;
    if (underWay.has(commandId)) {
      underWay.set(commandId, true);
      return;
    }
    do {
      underWay.set(commandId, false);
      if (await giveBack(draft).catch(() => false)) forget(commandId);
    } while (underWay.get(commandId) && left.has(commandId));
    underWay.delete(commandId);

    const [waitMs, ...later] = waits;
    if (waitMs !== undefined)
      left.get(commandId)?.retry.set(waitMs, () => ready.has(serviceId) && tryToGiveBack(draft, later));
  }

  function forget(commandId: string) {
    left.get(commandId)?.retry.cancel();
    left.delete(commandId);
  }
  const clear = () => [...left.keys()].forEach(forget);

  function follow() {
    const before = ready;
    ready = new Set(
      Object.values(runtime.all())
        .filter(isReady)
        .map(({ id }) => id),
    );
    for (const { draft } of left.values()) {
      if (ready.has(draft.serviceId) && !before.has(draft.serviceId)) void tryToGiveBack(draft);
    }
  }

  return Object.freeze({
    add(draft: HeldDraft) {
      left.set(draft.commandId, { draft, retry: createTimerSlot(timers) });
      void tryToGiveBack(draft);
    },
    clear,
    /** Answers how to end it. */
    start() {
      follow();
      return createEndings([runtime.onChange(follow), clear]).endAll;
    },
  });
}
