// Commands on their way to a desktop and back. They wait in the database, so they outlive the link and the server.
import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { createEvent, type Unsubscribe } from '../../shared/base/event';
import { DAY_MS, isoTime, MINUTE_MS, SECOND_MS } from '../frame/clock';
import { createForgetting } from '../frame/forgetting';
import type { Frame } from '../frame/frame';
import { notFound, Refusal } from '../frame/refusal';
import { matching, Time, text, Uuid } from '../frame/rules';
import type { Devices } from './devices';
import type { Links } from './links';
import { HUB_OUTCOMES, type Outcome } from './outcome';

/** `origin` and `actor` must follow from who is calling: the desktop takes them on trust. */
export type Order = {
  /** Of the command that it becomes, where whoever gives it may ask twice. */
  id?: string | undefined;
  deviceId: string;
  type: string;
  origin: 'ai' | 'web';
  actor?: { kind: 'member'; id: string };
  /** With which an assistant gave it. No desktop hears of it. */
  tokenId?: string;
  service?: string;
  account?: string;
  payload?: unknown;
};
export type Command = {
  id: string;
  order: Order;
  expiresAt: number;
  deliveredAt: number | null;
  ackedAt: number | null;
  /** 1 when nobody waits for the outcome any more. */
  isAbandoned: 0 | 1;
  outcome: Outcome | null;
};
export type CommandsDeps = { links: Links; devices: Pick<Devices, 'get' | 'onForgotten'> };
export type Commands = ReturnType<typeof createCommands>;

/** An approval on the desktop may take until 30 s before this. */
const LIFE_MS = 5 * MINUTE_MS;
/** The desktop gives a running command 5 s beyond its deadline, and its own word is better than ours. */
const ANSWER_GRACE_MS = 15 * SECOND_MS;
/** What the application promises its people about chat content. */
const KEPT_MS = { ai: DAY_MS, web: 15 * MINUTE_MS };

const FailureRule = v.object({
  code: matching(/^[A-Za-z0-9][\w.:-]{0,63}$/),
  message: text(0, 2_048),
  retry_at: v.optional(Time),
});
const ResultRule = v.variant('ok', [
  v.object({ command_id: Uuid, ok: v.literal(true), result: v.unknown(), diag: v.optional(v.unknown()) }),
  v.object({ command_id: Uuid, ok: v.literal(false), error: FailureRule, diag: v.optional(v.unknown()) }),
]);

export function createCommands(frame: Frame, { links, devices }: CommandsDeps) {
  const { database, clock, onError } = frame;
  database.migrate('commands', [
    `CREATE TABLE commands (
      id TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, deviceId TEXT NOT NULL,
      orderJson TEXT NOT NULL, expiresAt INTEGER NOT NULL, deliveredAt INTEGER, ackedAt INTEGER, outcomeJson TEXT,
      forgetAt INTEGER);
    CREATE INDEX commands_by_end ON commands (forgetAt)`,
    'ALTER TABLE commands ADD COLUMN isAbandoned INTEGER NOT NULL DEFAULT 0',
  ]);
  const forgetting = createForgetting(frame, 'commands');
  const finished = createEvent<Command>(onError);
  const alarms = new Map<string, Unsubscribe>();

  function select(where: string, ...values: string[]): Command[] {
    type Row = Omit<Command, 'order' | 'outcome'> & { orderJson: string; outcomeJson: string | null };
    const columns = 'id, orderJson, expiresAt, deliveredAt, ackedAt, outcomeJson, isAbandoned';
    const sql = `SELECT ${columns} FROM commands WHERE ${where}`;
    return database.all<Row>(sql, ...values).map(({ orderJson, outcomeJson, ...row }) => ({
      ...row,
      order: JSON.parse(orderJson),
      outcome: JSON.parse(outcomeJson ?? 'null'),
    }));
  }
  const get = (id: string) => select('id = ?', id)[0] ?? null;
  const waitingFor = (deviceId: string) => select('forgetAt IS NULL AND deviceId = ? ORDER BY rowid', deviceId);

  function finish(command: Command, outcome: Outcome) {
    const forgetAt = clock.now() + KEPT_MS[command.order.origin];
    const sql = 'UPDATE commands SET outcomeJson = ?, forgetAt = ? WHERE id = ?';
    database.run(sql, JSON.stringify(outcome), forgetAt, command.id);
    alarms.get(command.id)?.();
    alarms.delete(command.id);
    forgetting.expect(forgetAt);
    finished.emit({ ...command, outcome });
  }

  function watchExpiry({ id, expiresAt }: Command) {
    const giveUp = () => {
      const command = get(id);
      if (command) finish(command, command.deliveredAt === null ? HUB_OUTCOMES.expired : HUB_OUTCOMES.unanswered);
    };
    alarms.set(id, clock.at(expiresAt + ANSWER_GRACE_MS, giveUp));
  }

  /** `delivered_at` marks a repeat: a desktop that has no record of such a command will not run it. */
  function send({ id, order, expiresAt, deliveredAt, isAbandoned }: Command) {
    const { deviceId, tokenId: _, ...fields } = order;
    const repeat = deliveredAt !== null && { delivered_at: isoTime(deliveredAt) };
    const abandoned = isAbandoned === 1 && { abandoned: true };
    const command = { command_id: id, ...fields, expires_at: isoTime(expiresAt), ...repeat, ...abandoned };
    links.of(deviceId)?.send({ type: 'command', command });
  }

  function deliver(command: Command) {
    if (!links.of(command.order.deviceId)?.isOpen()) return;
    // Noted before it goes: after a kill in between it is not run, instead of run twice.
    database.run('UPDATE commands SET deliveredAt = ? WHERE id = ? AND deliveredAt IS NULL', clock.now(), command.id);
    send(command);
  }

  links.onUp(({ device }) => waitingFor(device.id).forEach(deliver));
  links.serve({
    type: 'ack',
    rule: v.object({ command_id: Uuid }),
    take({ device }, { command_id }) {
      const sql = 'UPDATE commands SET ackedAt = ? WHERE id = ? AND deviceId = ? AND ackedAt IS NULL';
      database.run(sql, clock.now(), command_id, device.id);
    },
  });
  links.serve({
    type: 'result',
    rule: ResultRule,
    take(link, { command_id, ...outcome }) {
      const command = get(command_id);
      const applied = command?.order.deviceId === link.device.id && command.outcome === null;
      if (applied) finish(command, outcome);
      link.send({ type: 'result_ack', command_id, applied });
    },
  });
  devices.onForgotten(({ device }) => {
    for (const command of waitingFor(device.id)) {
      finish(command, command.deliveredAt === null ? HUB_OUTCOMES.removedBefore : HUB_OUTCOMES.removedMeanwhile);
    }
  });

  forgetting.start();
  // Whoever waited for these went with the last run of the server.
  database.run('UPDATE commands SET isAbandoned = 1 WHERE forgetAt IS NULL');
  select('forgetAt IS NULL').forEach(watchExpiry);

  /** Takes a command back, unless the desktop has it already. */
  function withdraw(id: string) {
    const command = get(id);
    if (command && !command.outcome && command.deliveredAt === null) finish(command, HUB_OUTCOMES.offline);
  }

  return Object.freeze({
    get,
    waitingFor,
    /** Answers the command's id. It goes out now, or when its device next connects. */
    give({ id = randomUUID(), ...order }: Order, lifeMs = LIFE_MS): string {
      const device = devices.get(order.deviceId);
      if (!device) throw notFound();
      const sql = 'SELECT count(*) AS count FROM commands WHERE forgetAt IS NULL AND deviceId = ?';
      if (database.get<{ count: number }>(sql, device.id)!.count >= links.limits.max_inflight) {
        throw new Refusal(429, 'rate_limited', 'Too many commands are waiting for this device.', { retryAfterS: 30 });
      }
      const expiresAt = clock.now() + lifeMs;
      const orderJson = JSON.stringify(order);
      database.insert('commands', { id, accountId: device.accountId, deviceId: device.id, orderJson, expiresAt });
      const command = {
        id,
        order,
        expiresAt,
        deliveredAt: null,
        ackedAt: null,
        isAbandoned: 0,
        outcome: null,
      } as const;
      watchExpiry(command);
      deliver(command);
      return id;
    },
    outcomeOf(id: string) {
      return new Promise<Outcome>((resolve, reject) => {
        const command = get(id);
        if (!command) return reject(notFound());
        if (command.outcome) return resolve(command.outcome);
        const stop = finished.on((ended) => {
          if (ended.id !== id) return;
          stop();
          resolve(ended.outcome!);
        });
      });
    },
    withdraw,
    /** Nobody waits for its outcome any more. What the desktop has already may still be done, and it is told. */
    abandon(id: string) {
      withdraw(id);
      const command = get(id);
      if (!command || command.outcome) return;
      database.run('UPDATE commands SET isAbandoned = 1 WHERE id = ?', id); // for a desktop that is away now
      links.of(command.order.deviceId)?.send({ type: 'command_abandoned', command_id: id });
    },
    /** Whoever gave it may not any more. The desktop stops what it has begun, and answers. */
    revoke(id: string) {
      const command = get(id);
      if (!command || command.outcome) return;
      if (command.deliveredAt === null) finish(command, HUB_OUTCOMES.revoked);
      else links.of(command.order.deviceId)?.send({ type: 'command_revoked', command_id: id });
    },
    /** Sends it once more as a repeat, whatever became of it. */
    repeat(id: string) {
      const command = get(id);
      if (command) send(command);
    },
  });
}
