// A command of the hub as it was received, and the one answer that it gets.

export type CommandOrigin = 'ai' | 'web';
export type CommandActor = { readonly kind: 'member'; readonly id: string };

export type HubCommand = {
  /** A UUID in lower case. */
  readonly commandId: string;
  /** As sent: it may be a type that we do not know. */
  readonly type: string;
  /** The type of the service. */
  readonly service: string | null;
  /** The id of the service. */
  readonly account: string | null;
  readonly payload: unknown;
  /** By the hub's clock. */
  readonly expiresAt: string;
  readonly expiresAtMs: number;
  /** A time, or "invalid". Anything but null says that the hub has delivered this command before. */
  readonly deliveredAt: string | null;
  /** Whoever asked had left when the hub delivered it. */
  readonly isAbandoned?: boolean;
  readonly origin: CommandOrigin | 'unknown';
  readonly actor: { readonly ok: true; readonly actor: CommandActor | null } | { readonly ok: false };
};

/** `retry_at`: an earlier try would be refused again. */
export type CommandError = { readonly code: string; readonly message: string; readonly retry_at?: string | undefined };

/** `diag` tells how the automation of a page went. */
export type CommandOutcome =
  | { readonly ok: true; readonly result: unknown; readonly diag?: object }
  | { readonly ok: false; readonly error: CommandError; readonly diag?: object };

export const ackFrame = (commandId: string) => ({ v: 1, type: 'ack', command_id: commandId }) as const;

export const resultFrame = (commandId: string, outcome: CommandOutcome, isDiagAllowed: boolean) =>
  ({
    v: 1,
    type: 'result',
    command_id: commandId,
    ...(outcome.ok ? { ok: true, result: outcome.result } : { ok: false, error: outcome.error }),
    ...(isDiagAllowed && outcome.diag && { diag: outcome.diag }),
  }) as const;

export type CommandFrame = ReturnType<typeof ackFrame | typeof resultFrame>;
