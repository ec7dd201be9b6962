// Puts a draft back into a WhatsApp chat in which a message was being typed when everything died.
import type { AutomationContext, ChatTarget, DraftToReturn } from '../adapter';
import { giveDraftBack } from '../composer/tidy-up';
import { AutomationError } from '../errors';
import type { PageDriver } from '../page-driver';
import { WHATSAPP_AGENT } from './agent';
import { ensureApp } from './ensure-app';
import { openByName } from './open-by-name';
import { identityOf } from './page-calls';
import { searchChat } from './phone-search';

export async function returnDraft(driver: PageDriver, { target, ...leftovers }: DraftToReturn, ctx: AutomationContext) {
  await ensureApp(driver, ctx);
  const identity = identityOf(await openChat(driver, target, ctx));
  await giveDraftBack({ driver, agent: WHATSAPP_AGENT, identity }, ctx, leftovers);
}

async function openChat(driver: PageDriver, target: ChatTarget, ctx: AutomationContext) {
  if (target.kind === 'name') return openByName(driver, target.name, ctx, 'send');
  const found = target.kind === 'phone' ? await searchChat(driver, target.digits, ctx) : null;
  if (found?.kind === 'found') return found.state;
  throw new AutomationError('chat_not_found', 'draftChatUnknown');
}
