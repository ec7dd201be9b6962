import { expect, test } from 'vitest';
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import type { HeldDraft } from '../automation/composer/draft-safe';
import { createLeftDrafts } from './left-drafts';

function leaveDraft({ loggedIn }: { loggedIn: boolean }) {
  const signIn = (isSignedIn: boolean) =>
    ({ chat: { id: 'chat', status: 'ready', loggedIn: isSignedIn } }) as unknown as ServiceRuntimeStates;
  let states = signIn(loggedIn);
  let tellChange = () => {};
  const tries: Array<(isBack: boolean) => void> = [];
  const timers = createManualTimers();
  const drafts = createLeftDrafts({
    runtime: {
      all: () => states,
      onChange(listener) {
        tellChange = () => listener(states);
        return () => {};
      },
    },
    giveBack: () => new Promise((resolve) => tries.push(resolve)),
    timers,
  });
  const end = drafts.start();
  drafts.add({ commandId: 'command', serviceId: 'chat' } as HeldDraft);
  return {
    tries,
    timers,
    end,
    tellChange: () => tellChange(),
    signIn() {
      states = signIn(true);
      tellChange();
    },
  };
}

test('a draft is tried again for a while where no change of its service was seen', async () => {
  const { tries, timers, end } = leaveDraft({ loggedIn: true });
  tries[0]?.(false);
  await timers.advanceAsync(5_000);
  expect(tries).toHaveLength(2);
  tries[1]?.(true);
  await timers.advanceAsync(600_000);
  expect([tries.length, timers.pending()]).toEqual([2, 0]);

  const other = leaveDraft({ loggedIn: true });
  other.tries[0]?.(false);
  await other.timers.advanceAsync(0);
  other.end();
  expect(other.timers.pending()).toBe(0);
  end();
});

test('a draft whose service is signed in again while a try goes on is tried once more', async () => {
  const { tries, signIn, tellChange } = leaveDraft({ loggedIn: false });
  signIn();
  expect(tries).toHaveLength(1);
  tries[0]?.(false); // it had found the page signed out
  await expect.poll(() => tries.length).toBe(2);
  tries[1]?.(true);
  await new Promise(setImmediate);
  tellChange();
  expect(tries).toHaveLength(2);
});
