// Incoming messages that desktops forward for the assistant. They are kept for a day.
import * as v from 'valibot';
import { createEvent } from '../../shared/base/event';
import { DAY_MS, SECOND_MS } from '../frame/clock';
import { createForgetting } from '../frame/forgetting';
import type { Frame } from '../frame/frame';
import { label, ServiceName, Time, text, Uuid } from '../frame/rules';
import type { Device } from './devices';
import { type Inventories, isSwitchedOn } from './inventories';
import type { Links } from './links';

const EventRule = v.object({
  event: v.literal('message.received'),
  event_id: Uuid,
  occurred_at: Time,
  data: v.strictObject({ service: ServiceName, account: ServiceName, chat: label(256), preview: text(0, 1_024) }),
});
type EventFrame = v.InferOutput<typeof EventRule>;

/** `position` grows with each message. */
export type ForwardedMessage = EventFrame['data'] & {
  position: number;
  eventId: string;
  deviceId: string;
  occurredAt: string;
};

/** Less than the desktop's minute: frames that it spaced rightly may arrive closer together. */
const PACE_SPAN_MS = 50 * SECOND_MS;

export type EventsDeps = { links: Links; inventories: Pick<Inventories, 'of' | 'onChange'> };

export function createEvents(frame: Frame, { links, inventories }: EventsDeps) {
  const { database, clock, onError } = frame;
  database.migrate('events', [
    `CREATE TABLE events (
      position INTEGER PRIMARY KEY AUTOINCREMENT, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
      deviceId TEXT NOT NULL, eventId TEXT NOT NULL, occurredAt TEXT NOT NULL, service TEXT NOT NULL,
      account TEXT NOT NULL, chat TEXT NOT NULL, preview TEXT NOT NULL, forgetAt INTEGER NOT NULL,
      UNIQUE (deviceId, eventId));
    CREATE INDEX events_by_end ON events (forgetAt)`,
    `CREATE TABLE readable_services (
      deviceId TEXT PRIMARY KEY REFERENCES devices ON DELETE CASCADE, accounts TEXT NOT NULL)`,
  ]);
  const forgetting = createForgetting(frame, 'events');
  const arrived = createEvent<string>(onError);

  function keep({ id: deviceId, accountId }: Device, { event_id: eventId, occurred_at, data }: EventFrame) {
    if (database.get('SELECT 1 FROM events WHERE deviceId = ? AND eventId = ?', deviceId, eventId)) return 'duplicate';
    const forgetAt = clock.now() + DAY_MS;
    const sql = 'SELECT count(*) AS count FROM events WHERE forgetAt BETWEEN ? AND ? AND deviceId = ?';
    const recent = database.get<{ count: number }>(sql, forgetAt - PACE_SPAN_MS, forgetAt, deviceId)!;
    if (recent.count >= links.limits.events_per_minute) return 'rate_limited';

    database.insert('events', { accountId, deviceId, eventId, occurredAt: occurred_at, ...data, forgetAt });
    forgetting.expect(forgetAt);
    arrived.emit(accountId);
    return 'accepted';
  }

  /** Outlives the link: what was taken back stays closed while the desktop is away. */
  inventories.onChange(({ device }) => {
    const { ai_paused: isPaused, forwards_messages: isForwarding = true, services } = inventories.of(device.id)!;
    const readable = services.filter((entry) => entry.ai.read && isSwitchedOn(entry) && !isPaused && isForwarding);
    const accounts = JSON.stringify(readable.map(({ account }) => account));
    if (database.get('SELECT 1 FROM readable_services WHERE deviceId = ? AND accounts = ?', device.id, accounts))
      return;
    database.run('INSERT OR REPLACE INTO readable_services VALUES (?, ?)', device.id, accounts);
  });

  links.announce('events');
  links.serve({
    type: 'event',
    rule: v.looseObject({ event_id: text(1, 128) }),
    take(link, event) {
      const checked = v.safeParse(EventRule, event);
      const verdict = checked.success
        ? { status: keep(link.device, checked.output) }
        : { status: 'invalid', message: `not valid: ${v.getDotPath(checked.issues[0])}` };
      link.send({ type: 'event_ack', event_id: event.event_id, ...verdict });
    },
  });
  forgetting.start();

  return Object.freeze({
    /** Oldest first; only of services that the assistant may still read, as far as their desktop has last said. */
    list: (accountId: string, afterPosition = 0, max = -1) =>
      database.all<ForwardedMessage>(
        `SELECT position, eventId, deviceId, occurredAt, service, account, chat, preview
          FROM events JOIN readable_services USING (deviceId)
          WHERE accountId = ? AND position > ? AND account IN (SELECT value FROM json_each(accounts))
          ORDER BY position LIMIT ?`,
        accountId,
        afterPosition,
        max,
      ),
    lastPosition: (accountId: string) =>
      database.get<{ last: number | null }>('SELECT max(position) AS last FROM events WHERE accountId = ?', accountId)!
        .last ?? 0,
    /** Tells whose message it is. */
    onArrival: arrived.on,
  });
}
