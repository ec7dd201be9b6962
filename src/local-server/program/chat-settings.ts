// What the person who runs the server may choose about the chat.
import { HOUR_MS } from '../frame/clock';
import { StartError } from '../frame/start-error';

export function parseChatSettings(environment: NodeJS.ProcessEnv) {
  const beta = environment.HV_CHAT_BETA?.trim() || 'open';
  const hours = environment.HV_CHAT_RESET_WAIT_HOURS?.trim();
  if (beta !== 'open' && beta !== 'closed') throw new StartError('HV_CHAT_BETA is "open" or "closed".');
  if (hours && !/^\d{1,4}$/.test(hours)) throw new StartError('HV_CHAT_RESET_WAIT_HOURS is a whole number up to 9999.');
  return { isBetaOpen: beta === 'open', resetWaitMs: hours ? Number(hours) * HOUR_MS : undefined };
}
