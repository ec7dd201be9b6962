// Puts the chat server together: its part of the account API, and the relay that the engines connect to.
import { RELAY_PATH } from '../../shared/chat/relay-protocol';
import type { AccountService } from '../account/account-service';
import { DAY_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import type { FrontDoor } from '../frame/front-door';
import { createBeta } from './beta';
import { serveChatDesktop } from './chat-routes';
import { createChatTokens } from './chat-tokens';
import { createDesktopAccounts } from './desktop-accounts';
import { createProfiles } from './profiles';
import { startRelay } from './relay/relay';
import { createResets } from './resets';

export type ChatServiceDeps = { door: FrontDoor; account: AccountService; resetWaitMs?: number };
export type ChatService = ReturnType<typeof startChatService>;

export function startChatService(frame: Frame, { door, account, resetWaitMs = DAY_MS }: ChatServiceDeps) {
  const { clock } = frame;
  const { accounts, logins, deviceCodes, configuration } = account;
  const beta = createBeta(frame, configuration);
  const profiles = createProfiles(frame);
  const resets = createResets(frame, resetWaitMs);
  const tokens = createChatTokens(clock);
  const relay = startRelay(frame, { accounts, beta, profiles, resets, tokens });

  const desktopAccounts = createDesktopAccounts({ accounts, logins, configuration, beta });

  const { origin, portal } = door;
  serveChatDesktop(door.routes, {
    clock,
    portal,
    logins,
    deviceCodes,
    desktopAccounts,
    beta,
    profiles,
    resets,
    tokens,
  });
  door.serveUpgrade(RELAY_PATH, relay.upgrade);
  return Object.freeze({
    url: origin.replace('http', 'ws') + RELAY_PATH,
    beta,
    profiles,
    resets,
    relay,
    desktopAccounts,
  });
}
