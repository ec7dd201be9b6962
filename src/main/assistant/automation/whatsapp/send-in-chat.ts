// Hands an open WhatsApp chat to the composer.
import { MAX_CHAT_CHARS } from '../../../../shared/assistant/command-payloads';
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { type SendJob, sendInOpenChat } from '../composer/send';
import type { PageDriver } from '../page-driver';
import { cleanString } from '../text-rules';
import { WHATSAPP_AGENT } from './agent';
import { identityOf, readState } from './page-calls';

export type ChatToSendIn = Pick<SendJob, 'text' | 'pace' | 'onFire' | 'onRisk'> & {
  state: WhatsAppPageState;
  /** Opens the target again, if it can. */
  reopen: (ownContext: AutomationContext) => Promise<unknown>;
};

export function sendInChat(driver: PageDriver, { state, reopen, ...job }: ChatToSendIn, ctx: AutomationContext) {
  const identity = identityOf(state);
  return sendInOpenChat({
    ...job,
    driver,
    agent: WHATSAPP_AGENT,
    context: ctx,
    chat: cleanString(state.chatTitle, MAX_CHAT_CHARS) || 'WhatsApp',
    messageIdOf,
    guard: {
      identity,
      async reopen(ownContext) {
        const quiet = { ...ownContext, diag: undefined };
        await reopen(quiet);
        const again = await readState(driver, quiet, { ...identity, pane: undefined });
        if (identity.pane && again.chatPane) identity.pane = again.chatPane; // it did not outlive the switch
        return again.isExpected;
      },
    },
  });
}

/** Older pages write "true_<chat's address>_<id>", today's only the id. */
const messageIdOf = (rawId: string) => /(?:^|_)([A-Za-z0-9]{4,64})$/.exec(rawId)?.[1];
