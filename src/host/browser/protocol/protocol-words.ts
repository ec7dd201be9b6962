// The commands and events of the DevTools protocol, typed by the browser's own description of it.
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

export type Command = keyof ProtocolMapping.Commands;
export type CommandParams<Name extends Command> = ProtocolMapping.Commands[Name]['paramsType'];
export type CommandAnswer<Name extends Command> = ProtocolMapping.Commands[Name]['returnType'];
export type EventName = keyof ProtocolMapping.Events;
export type EventParams<Name extends EventName> = ProtocolMapping.Events[Name][0];
