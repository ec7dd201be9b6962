// Anonymous events that wait for their upload, in memory and in a file. Limits on their number, age and daily count keep
// both small, whatever goes wrong how often.
import * as v from 'valibot';
import {
  type DesktopTelemetryEvent,
  DesktopTelemetryEventSchema,
  TELEMETRY_LIMITS,
} from '../../../shared/app/telemetry-contract';
import { DateTimeSchema } from '../../../shared/base/date-time';
import { isRecord } from '../../../shared/base/identifiers';
import { matching, wholeNumber } from '../../../shared/base/schema-rules';
import { JsonStore, type JsonStoreOptions } from '../../base/storage/json-store';

const WRITE_DELAY_MS = 500;
const MAX_DAY_COUNT = 1_000_000;
const DAY_PATTERN = /^\d{4}-\d{2}-\d{2}$/;
const { queueMax, perDayMax, maxAgeMs } = TELEMETRY_LIMITS;

const orNull = <S extends v.GenericSchema>(schema: S) => v.optional(v.nullable(schema), null);

const QueueFileSchema = v.object({
  v: v.literal(1),
  /** The oldest first. */
  events: v.pipe(v.array(DesktopTelemetryEventSchema), v.maxLength(queueMax)),
  /** The UTC day that `dayCount` belongs to. */
  day: orNull(matching(DAY_PATTERN)),
  /** Events taken in on that day, whatever became of them. */
  dayCount: v.optional(wholeNumber(0, MAX_DAY_COUNT), 0),
  lastUploadAt: orNull(DateTimeSchema),
  /** In milliseconds since 1970: the server, or its silence, asked for a pause until then. */
  notBefore: orNull(wholeNumber(0, Number.MAX_SAFE_INTEGER)),
});
type QueueFile = v.InferOutput<typeof QueueFileSchema>;

const EMPTY: QueueFile = { v: 1, events: [], day: null, dayCount: 0, lastUploadAt: null, notBefore: null };

function salvageQueue(stored: unknown): QueueFile | null {
  if (!isRecord(stored)) return null;
  const events = Array.isArray(stored['events']) ? stored['events'] : [];
  const day = typeof stored['day'] === 'string' && DAY_PATTERN.test(stored['day']) ? stored['day'] : null;
  const count = stored['dayCount'];
  const isCount = typeof count === 'number' && Number.isInteger(count) && count >= 0;
  // A count that cannot be read must not open the day again.
  const dayCount = isCount ? Math.min(count, MAX_DAY_COUNT) : perDayMax;
  return {
    ...EMPTY,
    events: events.filter((event) => v.is(DesktopTelemetryEventSchema, event)).slice(-queueMax),
    day,
    dayCount: day === null ? 0 : dayCount,
  };
}

export type TelemetryQueueOptions = { path: string } & Pick<
  JsonStoreOptions<QueueFile>,
  'onError' | 'onPersistentFailure' | 'timers'
>;

export class TelemetryQueue {
  readonly #store: JsonStore<QueueFile>;
  // Kept beside the store, which copies what it is given: an event is removed as the very object that was handed out.
  #state: QueueFile;

  constructor(options: TelemetryQueueOptions) {
    this.#store = new JsonStore<QueueFile>({
      ...options,
      schema: QueueFileSchema,
      defaults: () => EMPTY,
      repair: salvageQueue,
      debounceMs: WRITE_DELAY_MS,
      asyncWrites: true,
    });
    this.#state = this.#store.get();
  }

  get size(): number {
    return this.#state.events.length;
  }
  get lastUploadAt(): string | null {
    return this.#state.lastUploadAt;
  }
  get notBefore(): number | null {
    return this.#state.notBefore;
  }

  /** The oldest ones. Hand the same objects to `remove`. */
  peek(count: number): readonly DesktopTelemetryEvent[] {
    return this.#state.events.slice(0, count);
  }

  /** False: there were too many today. */
  add(event: DesktopTelemetryEvent, nowMs: number): boolean {
    const day = new Date(nowMs).toISOString().slice(0, 10);
    const dayCount = day === this.#state.day ? this.#state.dayCount : 0;
    if (dayCount >= perDayMax) return false;
    // When there is no room the newest are worth more: they show what a new version breaks.
    const events = [...this.#freshEvents(nowMs), event].slice(-queueMax);
    this.#change({ events, day, dayCount: dayCount + 1 });
    return true;
  }

  dropOld(nowMs: number): void {
    const events = this.#freshEvents(nowMs);
    if (events.length < this.size) this.#change({ events });
  }

  remove(sent: readonly DesktopTelemetryEvent[]): void {
    const events = this.#state.events.filter((event) => !sent.includes(event));
    if (events.length < this.size) this.#change({ events });
  }

  noteUpload(at: string): void {
    this.#change({ lastUploadAt: at });
  }

  pauseUntil(timeMs: number): void {
    this.#change({ notBefore: Math.max(0, Math.round(timeMs)) });
  }

  /** The day's count stays: switching off and on again gives no new quota. */
  clear(): void {
    if (this.size > 0 || this.notBefore !== null) this.#change({ events: [], notBefore: null });
  }

  /** Nothing is left, on the disk neither. */
  reset(): void {
    this.#state = EMPTY;
    this.#store.erase();
  }

  flush(): void {
    this.#store.flush();
  }

  #freshEvents(nowMs: number) {
    return this.#state.events.filter(({ at }) => Date.parse(at) >= nowMs - maxAgeMs);
  }

  #change(news: Partial<QueueFile>) {
    this.#state = { ...this.#state, ...news };
    this.#store.set(this.#state);
  }
}
