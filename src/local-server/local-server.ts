// The local server, which stands in for the vendor's online services. A later feature adds its folder and a line here.
import { join } from 'node:path';
import { startAccountService } from './account/account-service';
import { createAssistantTokens } from './assistant/assistant-tokens';
import { serveMcp } from './assistant/mcp-door';
import { type ChatService, startChatService } from './chat/chat-service';
import { createClock } from './frame/clock';
import { openDatabase } from './frame/database';
import type { Frame } from './frame/frame';
import { type FrontDoor, openFrontDoor } from './frame/front-door';
import { readServerKey } from './frame/server-key';
import { type Hub, startHub } from './hub/hub';
import { DEFAULT_HUB_LIMITS, type HubLimits } from './hub/links';
import { startLiveView } from './live-view/live-view-service';
import { serveMarket } from './market/market-routes';
import { followReleases } from './releases/release-news';
import { serveReleases } from './releases/release-routes';
import { startTeamService, type TeamService } from './team/team-service';
import { startTransferRelay, type TransferRelay } from './transfer/transfer-relay';
import { serveWeb } from './web/web';

export type LocalServerOptions = {
  /** Where it keeps what it knows. */
  folder: string;
  /** 0 takes any free one. */
  port: number;
  /** An open one (its descriptor) that listens at that port already. */
  socket?: number | undefined;
  /** Other people use this computer, too. */
  isShared?: boolean;
  /** The built portal and dashboard. */
  pagesFolder: string;
  /** The installation of whoever runs it. Its sign-in is approved unasked while nothing guards their account. */
  ownInstallId?: () => string | null;
  /** What it tells an assistant about itself. */
  version?: string;
  hubLimits?: Partial<HubLimits>;
  /** How long a reset of a chat identity waits. */
  chatResetWaitMs?: number;
  onError?: (error: unknown) => void;
};
export type LocalServer = Awaited<ReturnType<typeof startLocalServer>>;

export async function startLocalServer(options: LocalServerOptions) {
  const { folder, port, socket, isShared, onError = console.error } = options;
  // First: a second start touches no file.
  const door = await openFrontDoor(port, { socket, isShared, readKey: () => readServerKey(folder), onError });
  try {
    return assemble({ database: openDatabase(folder), clock: createClock(onError), onError }, door, options);
  } catch (error) {
    await door.close();
    throw error;
  }
}

function assemble(frame: Frame, door: FrontDoor, options: LocalServerOptions) {
  const { ownInstallId = () => null, hubLimits, pagesFolder, version = '0.0.0' } = options;
  const { clock, database } = frame;
  const { origin, portal } = door;
  const hubDeviceIdOf = (loginId: string) => hub.devices.ofLogin(loginId)?.id ?? null;
  const transferFactsOf = (loginId: string): object => transfer.factsOf(loginId);
  const teamFacts = {
    factsOf: (accountId: string): object => team.factsOf(accountId),
    admit: (teamId: string, accountId: string): unknown => team.access.admit(teamId, accountId),
  };
  const account = startAccountService(frame, {
    door,
    ownInstallId,
    transferFactsOf,
    hubDeviceIdOf,
    team: teamFacts,
    checkChatAccount: (...joining) => chat.desktopAccounts.checkJoining(...joining),
  });
  const hub: Hub = startHub(frame, { door, account, limits: { ...DEFAULT_HUB_LIMITS, ...hubLimits } });
  const transfer: TransferRelay = startTransferRelay(frame, {
    routes: door.routes,
    account,
    hub,
    folder: options.folder,
  });
  const assistantTokens = createAssistantTokens(frame);
  serveMcp(door.routes, frame, { accounts: account.accounts, tokens: assistantTokens, hub, version });
  const chat: ChatService = startChatService(frame, { door, account, resetWaitMs: options.chatResetWaitMs });
  chat.beta.onChange((accountId) => {
    for (const link of hub.links.list(accountId)) link.send({ type: 'account_changed' });
  });
  const liveView = startLiveView(frame, { accounts: account.accounts, hub });
  const team: TeamService = startTeamService(frame, { routes: door.routes, account, hub, liveView });
  serveWeb(frame, { door, account, hub, chat, liveView, team, assistantTokens, pagesFolder });
  const releases = join(options.folder, 'desktop');
  serveReleases(door.routes, releases);
  const releaseNews = followReleases(frame, { folder: releases, hub, configuration: account.configuration });
  serveMarket(door.routes, { clock, logins: account.logins });

  let stopped: Promise<void> | undefined;
  async function stop() {
    chat.relay.stop();
    liveView.stop();
    team.stop();
    releaseNews.stop();
    await door.close(hub.links.stop);
    clock.stop();
    database.close();
  }

  return Object.freeze({
    origin,
    portal,
    port: door.port,
    /** What an application needs to find this server. */
    environment: { HV_API_URL: origin, HV_APP_URL: origin, HV_HUB_URL: origin, HV_CHAT_URL: chat.url },
    ...account,
    hub,
    chat,
    liveView,
    team,
    transfer,
    assistantTokens,
    clock,
    mischief: door.mischief,
    onRequest: door.onRequest,
    allowHost: door.allowHost,
    /** Its links end with 1001. */
    stop: () => (stopped ??= stop()),
  });
}
