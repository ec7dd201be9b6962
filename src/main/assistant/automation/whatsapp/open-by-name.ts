// WhatsApp's chats by their title.

import { sameName } from '../../../../shared/assistant/same-name';
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { openByName as openNamedChat, type Purpose } from '../open-by-name';
import type { PageDriver } from '../page-driver';
import { WHATSAPP_AGENT } from './agent';
import { openRow } from './open-row';
import { readState } from './page-calls';

export function openByName(driver: PageDriver, name: string, context: AutomationContext, purpose: Purpose) {
  return openNamedChat<WhatsAppPageState>(
    {
      driver,
      agent: WHATSAPP_AGENT,
      context,
      name,
      state: () => readState(driver, context),
      shows: ({ chatOpen, chatTitle }) => chatOpen && sameName(chatTitle, name),
      open: (click) => openRow(driver, { title: name, click, timeoutText: 'chatNotOpened' }, context),
    },
    purpose,
  );
}
