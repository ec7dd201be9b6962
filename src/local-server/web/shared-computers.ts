// A team's computers as the dashboard shows them to a member: only what was shared, and only what may be done with it.
import type { SharedComputer } from '../team/team-access';
import type { ComputerView } from './contract';

const NO_PERMISSIONS = { read: false, send: false };

/** Without an inventory the page keeps what is being written: the computer is away, or has only just come back. */
const isKnown = ({ online, services_hidden_reason: reason }: SharedComputer) => online && reason !== 'team_unavailable';

export const viewSharedComputer = (computer: SharedComputer): ComputerView => ({
  id: computer.id,
  deviceId: computer.id,
  name: computer.name,
  isSignedIn: false,
  isOnline: computer.online,
  since: 0,
  hiddenReason: computer.services_hidden_reason,
  inventory: isKnown(computer)
    ? {
        web_control: computer.services_hidden_reason === null,
        ai_paused: false,
        services: computer.services.map(({ team_access: access, ...channel }) => ({
          ...channel,
          logged_in: null,
          capabilities: [
            ...(access?.read ? (['conversation.read'] as const) : []),
            ...(access?.send ? (['message.send'] as const) : []),
          ],
          ai: NO_PERMISSIONS,
        })),
      }
    : null,
});
