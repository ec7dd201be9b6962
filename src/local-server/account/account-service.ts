// Puts the account API together.
import type { Frame } from '../frame/frame';
import type { FrontDoor } from '../frame/front-door';
import { createAccounts } from './accounts';
import { createConfiguration } from './configuration';
import { serveConfiguration } from './configuration-routes';
import { createDesktopReports } from './desktop-reports';
import { serveDesktop, type TeamFacts } from './desktop-routes';
import { createDeviceCodes } from './device-codes';
import { createHandoffs } from './handoffs';
import { createLocalOwner } from './local-owner';
import { createLogins } from './logins';
import { serveSignIn } from './sign-in-routes';

export type AccountServiceDeps = {
  door: FrontDoor;
  ownInstallId: () => string | null;
  transferFactsOf: (loginId: string) => object;
  hubDeviceIdOf: (loginId: string) => string | null;
  team: TeamFacts;
  checkChatAccount: (accountId: string, parentId: string) => void;
};
export type AccountService = ReturnType<typeof startAccountService>;

export function startAccountService(
  frame: Frame,
  { door, ownInstallId, team, checkChatAccount, ...desktopFacts }: AccountServiceDeps,
) {
  const { clock } = frame;
  const { routes, portal } = door;
  const accounts = createAccounts(frame);
  const logins = createLogins(frame, accounts);
  const deviceCodes = createDeviceCodes(frame, { logins, checkChatAccount });
  const owner = createLocalOwner(frame, { accounts, logins, deviceCodes, ownInstallId });
  const handoffs = createHandoffs(frame, portal);
  const configuration = createConfiguration(frame);
  const reports = createDesktopReports(frame);

  serveSignIn(routes, { clock, portal, logins, deviceCodes, owner });
  serveDesktop(routes, { clock, accounts, logins, configuration, handoffs, owner, reports, team, ...desktopFacts });
  serveConfiguration(routes, { clock, configuration, logins });
  return Object.freeze({ accounts, logins, deviceCodes, owner, handoffs, configuration, reports });
}
