// Which servers the application belongs to: the one that a release brings with it, or those that its build names. Only
// a development build can be pointed elsewhere.
import type { App } from '../../../host/api';
import { PRODUCTION_SITE_URL } from '../../../shared/base/identifiers';
import { RELAY_PATH } from '../../../shared/chat/relay-protocol';
import type { Logger } from '../../base/logging/log';
import { PRODUCTION_CHAT_PINS, PRODUCTION_CHAT_URL } from '../../chat/engine/build-settings';
import { resolveChatEndpoint } from '../../chat/engine/chat-endpoint';
import type { ChatEndpoint } from '../../chat/engine/contract';
import { type AccountUrls, resolveAccountUrls } from '../../online/account/account-urls';
import { resolveHubUrl } from '../../online/hub/link/hub-address';

/** One that runs for this person, on this computer. `pin` is the digest of its public key. */
export type OwnServer = { readonly origin: string; readonly pin: string };
export type Servers = AccountUrls & {
  readonly hub: string;
  /** The website, with the releases. */
  readonly site: string;
  readonly chat: ChatEndpoint;
  /** Null: the release names it. */
  readonly updateFeed: string | null;
  /** A program of this person's answers there, and nobody else's may. */
  readonly isOwn: boolean;
};

export type ServersFacts = {
  app: Pick<App, 'isPackaged'>;
  environment: Readonly<Record<string, string | undefined>>;
  ownServer: OwnServer | null;
  log: Pick<Logger, 'warn'>;
};

export function resolveServers({ app: { isPackaged }, environment, ownServer, log }: ServersFacts): Servers {
  if (ownServer) {
    const { origin, pin } = ownServer;
    // A release trusts a chat server only by its key, which here did not exist when the release was built.
    const chat = { url: origin.replace('http:', 'wss:') + RELAY_PATH, pins: [pin], usable: true };
    const updateFeed = `${origin}/desktop/`;
    return { api: origin, app: origin, hub: origin, site: origin, chat, updateFeed, overridden: false, isOwn: true };
  }
  const warn = (message: string) => log.warn(message);
  const builtIn = { url: PRODUCTION_CHAT_URL, pins: PRODUCTION_CHAT_PINS };
  const urls = resolveAccountUrls(isPackaged, environment, warn);
  return {
    ...urls,
    site: urls.overridden ? urls.app : PRODUCTION_SITE_URL,
    hub: resolveHubUrl(isPackaged, environment),
    chat: resolveChatEndpoint(isPackaged, environment, warn, builtIn),
    updateFeed: null,
    isOwn: !isPackaged && environment['HV_OWN_SERVER'] === '1', // as `npm start` says of the one that it brings
  };
}
