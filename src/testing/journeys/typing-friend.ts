// Signs the person in, and gives them HV Chat with one conversation.
import { addSari } from '../chat/chat-sessions';
import { until } from '../desk/private-desktop';
import type { TypingPerson } from './typing-person';

type Told = { accounts: Array<{ slot: string }> };

/**
 * The caller gets the friend back and has to stop it. The conversation exists by then, but nothing
 * here opens it.
 */
export async function befriend({ app, ask }: TypingPerson) {
  await ask('account:loginStart');
  const { slot } = await until(async () => (await ask<Told>('hvchat:readAccounts')).accounts[0], 'HV Chat', 60_000);
  // Answers the phase that was seen, so that a caller waiting for two can tell which one came.
  const reach = (...phases: string[]) =>
    until(
      async () => {
        const { phase } = await ask<{ phase: string }>('hvchat:readState', slot);
        return phases.includes(phase) && phase;
      },
      `HV Chat to be ${phases}`,
      60_000,
    );
  // An account that may enroll at once skips the beta; one with 'no_access' joins first, and the
  // next wait covers the time until that has worked.
  if ((await reach('no_access', 'needs_enroll')) === 'no_access') await ask('hvchat:joinBeta', slot);
  await reach('needs_enroll');
  await ask('hvchat:setDisplayName', slot, 'Budi');
  await ask('hvchat:enrollFirst', slot, 'Desk');
  await reach('ready');

  const friend = await addSari(app.server);
  // The conversation is made with the account id that the friend's own state reports, not with a
  // slot.
  const { accountId: friendId } = await friend.requests['hvchat:readState']();
  await ask('hvchat:createConversation', slot, { kind: 'direct', accounts: [friendId] });
  return friend;
}
