import { expect, test } from 'vitest';
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { HeldDraft } from '../automation/composer/draft-safe';
import { createLeftDrafts } from './left-drafts';

test('a draft whose service is signed in again while a try goes on is tried once more', async () => {
  let states = { chat: { id: 'chat', status: 'ready', loggedIn: false } } as unknown as ServiceRuntimeStates;
  let tellChange = () => {};
  const tries: Array<(isBack: boolean) => void> = [];
  const drafts = createLeftDrafts({
    runtime: {
      all: () => states,
      onChange(listener) {
        tellChange = () => listener(states);
        return () => {};
      },
    },
    giveBack: () => new Promise((resolve) => tries.push(resolve)),
  });
  drafts.start();
  drafts.add({ commandId: 'command', serviceId: 'chat' } as HeldDraft);

  states = { chat: { ...states['chat'], loggedIn: true } } as ServiceRuntimeStates;
  tellChange();
  expect(tries).toHaveLength(1);
  tries[0]?.(false); // it had found the page signed out
  await expect.poll(() => tries.length).toBe(2);
  tries[1]?.(true);
  await new Promise(setImmediate);
  tellChange();
  expect(tries).toHaveLength(2);
});
