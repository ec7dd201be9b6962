// The commands that the hub may send to this computer.

/** Carried out by a service, as far as its catalog entry and its page automation can. */
export const COMMAND_TYPES = ['message.send', 'conversation.read', 'unread.list', 'service.list'] as const;
export type CommandType = (typeof COMMAND_TYPES)[number];

/** What the hub is told that a service can do. */
export const SERVICE_CAPABILITIES = [...COMMAND_TYPES, 'service.reload'] as const;
export type ServiceCapability = (typeof SERVICE_CAPABILITIES)[number];

export const APP_UPDATE_COMMAND = 'app.update';
/** These act on the application itself, so only the web dashboard may send them. */
export const WEB_ONLY_COMMAND_TYPES = [
  'service.reload',
  'app.lock',
  'ai.set_paused',
  'app.status',
  APP_UPDATE_COMMAND,
] as const;
export const HUB_COMMAND_TYPES = [...COMMAND_TYPES, ...WEB_ONLY_COMMAND_TYPES] as const;

export type WebOnlyCommandType = (typeof WEB_ONLY_COMMAND_TYPES)[number];
export type HubCommandType = (typeof HUB_COMMAND_TYPES)[number];

const webOnly: ReadonlySet<string> = new Set(WEB_ONLY_COMMAND_TYPES);
const known: ReadonlySet<string> = new Set(HUB_COMMAND_TYPES);

export const isWebOnlyCommandType = (type: string): type is WebOnlyCommandType => webOnly.has(type);
export const isHubCommandType = (type: string): type is HubCommandType => known.has(type);
