// What the link to the hub asks of whoever carries out the commands that come through it, and what it gives them.
import type { Settings } from '../../../shared/app/settings';
import type { CommandType } from '../../../shared/assistant/command-types';
import type { CommandFrame, HubCommand } from '../../../shared/assistant/hub-command';
import type { AppUpdatePayload } from '../../../shared/online/hub-frames';

export type RemoteCommands = {
  /** What a service of this type can be asked, in the order of `COMMAND_TYPES`. */
  capabilities(serviceType: string): readonly CommandType[];
  /** Opens the journal. Once in a run. */
  createDispatcher(ports: DispatcherPorts): CommandDispatcher;
};

/** Each is asked anew at every use. */
export type DispatcherPorts = {
  /** As the assistant may see them: `ai.enabled` reads false while the app lock holds it. */
  settings: { get(): Pick<Settings, 'ai'>; isHeldBack(): boolean; aiBlockedService(serviceId: string): boolean };
  clock: { hubNow(): number; toLocal(hubMs: number): number };
  /** False when the link is not open. */
  send(frame: CommandFrame): boolean;
  maxFrameBytes(): number;
  /** The services that "service.list" answers. */
  serviceList(filter: { service: string | null; account: string | null }, isWeb: boolean): readonly unknown[];
  web(): WebDispatchDeps | null;
  updateRequired(): boolean;
  diagAllowed(): boolean;
};

/** What the dashboard may do to the application itself. */
export type WebDispatchDeps = {
  webControlEnabled(): boolean;
  reloadService(serviceId: string): void;
  /** False when no lock is set up. Throws when the application did not lock. */
  lockApp(): boolean;
  /** Answers whether the assistant is paused now. */
  setAiPaused(isPaused: boolean): boolean;
  appStatus(): unknown;
  appUpdate(payload: AppUpdatePayload, signal: AbortSignal): Promise<unknown>;
};

/** The numbers that it answers count commands. */
export type CommandDispatcher = {
  handleCommand(command: HubCommand): void;
  handleResultAck(commandId: string, applied: boolean): void;
  /** Whoever asked has left, and hears no answer any more. */
  handleAbandoned(commandId: string): void;
  /** Whoever asked may not ask for this any more. What has not happened yet must not happen. */
  handleRevoked(commandId: string): void;
  /** After every hello. */
  resendUnacked(): number;
  /** Once at the start, before connecting. */
  recoverStale(): number;
  prune(): number;
  /** The pairing ends or changes: nothing is answered any more. `clearJournal` follows. */
  cancelAll(): number;
  clearJournal(): void;

  // The steps of a quit, in their order.
  shutdown(): number;
  pending(): number;
  idle(timeoutMs?: number): Promise<boolean>;
  interruptRunning(): number;
  /** Writes the journal and the activity log. */
  flush(): void;
};
