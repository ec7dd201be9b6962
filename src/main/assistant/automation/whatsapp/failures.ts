// The failures that more than one WhatsApp flow ends with.
import { AutomationError } from '../errors';

export const notLoggedInError = () => new AutomationError('not_logged_in', 'whatsAppSignedOut');

export const chatNotOpenError = () => new AutomationError('failed', 'targetNotOpened');

export const blockedChatError = () => new AutomationError('unsupported', 'chatBlocked');
