// Sees to it that a draft comes back over which a message could not be typed to its end: at once, or when its service
// is ready again. What is never ready in this run is tried at the next start.
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { ServiceRuntime } from '../../services/registry/runtime';
import type { HeldDraft } from '../automation/composer/draft-safe';

export type LeftDraftsDeps = {
  runtime: Pick<ServiceRuntime, 'all' | 'onChange'>;
  /** Answers whether it is back. */
  giveBack: (draft: HeldDraft) => Promise<boolean>;
};

const isReady = ({ status, loggedIn }: ServiceRuntimeState) => status === 'ready' && loggedIn !== false;

export function createLeftDrafts({ runtime, giveBack }: LeftDraftsDeps) {
  const left = new Map<string, HeldDraft>();
  /** True: its service became ready while a try went on, which may have begun too early. */
  const underWay = new Map<string, boolean>();
  let ready = new Set<string>();

  async function tryToGiveBack(draft: HeldDraft) {
    const { commandId } = draft;
    if (underWay.has(commandId)) {
      underWay.set(commandId, true);
      return;
    }
    do {
      underWay.set(commandId, false);
      if (await giveBack(draft).catch(() => false)) left.delete(commandId);
    } while (underWay.get(commandId) && left.has(commandId));
    underWay.delete(commandId);
  }

  function follow() {
    const before = ready;
    ready = new Set(
      Object.values(runtime.all())
        .filter(isReady)
        .map(({ id }) => id),
    );
    for (const draft of left.values()) {
      if (ready.has(draft.serviceId) && !before.has(draft.serviceId)) void tryToGiveBack(draft);
    }
  }

  return Object.freeze({
    add(draft: HeldDraft) {
      left.set(draft.commandId, draft);
      void tryToGiveBack(draft);
    },
    clear: () => left.clear(),
    /** Answers how to end it. */
    start() {
      follow();
      return runtime.onChange(follow);
    },
  });
}
