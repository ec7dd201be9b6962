// WhatsApp's page function with its selector table.
import whatsappPage from 'page-function:whatsapp';
import type { WhatsAppOperations } from '../../../../shared/assistant/whatsapp-operations';
import { WA_SELECTORS } from '../../../../shared/assistant/whatsapp-selectors';
import type { PageAgent } from '../page-agent';

export const WHATSAPP_AGENT: PageAgent<WhatsAppOperations> = Object.freeze({ fn: whatsappPage, sel: WA_SELECTORS });
