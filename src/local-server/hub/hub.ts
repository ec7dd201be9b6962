// Puts the hub together.
import type { AccountService } from '../account/account-service';
import type { Frame } from '../frame/frame';
import type { FrontDoor } from '../frame/front-door';
import { createAsking } from './asking';
import { createAutomationPolicy } from './automation-policy';
import { createCalls } from './calls';
import { createCommands } from './commands';
import { sendConfigurationHints } from './configuration-hints';
import { createDevices } from './devices';
import { createEvents } from './events';
import { createInboxes } from './inboxes';
import { createInventories } from './inventories';
import { createLinks, type HubLimits } from './links';
import { createPairing } from './pairing';
import { serveSyncGroups } from './sync-groups';

export type HubDeps = { door: FrontDoor; account: AccountService; limits: HubLimits };
/**
 * Derived from what `startHub` returns, so a part added there shows up in the type by itself.
 */
export type Hub = ReturnType<typeof startHub>;

/**
 * The parts are made in the order of their needs: each takes only ones made above it, so moving a
 * line up can break the start. Some also register themselves while being made; the inboxes, for
 * instance, tell `links` which frames they serve and listen to `inventories` for desktops that
 * handle them.
 */
export function startHub(frame: Frame, { door, account, limits }: HubDeps) {
  const { accounts, logins, configuration } = account;
  const devices = createDevices(frame, { accounts, logins });
  const pairing = createPairing(frame, { accounts, logins, devices });
  const links = createLinks(frame, { accounts, devices, configuration, limits });
  const inventories = createInventories(frame, links);
  const commands = createCommands(frame, { links, devices });
  const events = createEvents(frame, { links, inventories });
  const inboxes = createInboxes(frame, { links, inventories });
  const calls = createCalls(frame, links);
  const policy = createAutomationPolicy(frame, { links, inventories });
  // Returns nothing that is kept here; it works only through the parts handed to it.
  sendConfigurationHints({ links, inventories, configuration, logins });

  pairing.serve(door.routes);
  serveSyncGroups(door.routes, frame, { accounts, devices, links, inventories });
  // Comes after the parts have registered their frames, so the first desktop to connect already
  // finds them served.
  door.serveUpgrade('/v1/device/ws', links.upgrade);
  // What a network profile's test asks through it.
  door.routes.get('/v1/ip', (call) => call.json({ ip: call.env.incoming.socket.remoteAddress, country: null }));
  const ask = createAsking(frame.clock, { commands, links });
  // Frozen, so that no user of the hub can swap a part for another.
  return Object.freeze({ devices, pairing, links, inventories, commands, ask, events, inboxes, calls, policy });
}
