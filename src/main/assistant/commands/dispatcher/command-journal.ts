// The memory that lets a command run at most once, and be answered alike however often it is delivered.
// Every change is on the disk before its operation returns.
import type { CommandOutcome } from '../../../../shared/assistant/hub-command';
import type { Logger } from '../../../base/logging/log';
import { eraseStateFile } from '../../../base/storage/erase-state-file';
import { blockThread } from '../../../base/storage/json-store';
import { loadStateFile } from '../../../base/storage/load-state-file';
import { type StoreFiles, storeFiles } from '../../../base/storage/store-files';
import {
  type CommandJournalRecord,
  JournalFileSchema,
  parseJournalRecord,
  salvageCommandIds,
  tombstoneOf,
} from './journal-record';

export const JOURNAL_HARD_CAP = 5_000;
const PRUNE_AFTER_EXPIRY_MS = 300_000;
/** So long after its expiry the hub may still deliver a command again. */
const HUB_GRACE_MS = 120_000;
const WRITE_RETRIES = 2;
const RETRY_DELAY_MS = 15;
const FILE_START: Buffer = Buffer.from('{\n  "v": 1,\n  "records": [');
const FILE_END: Buffer = Buffer.from('\n  ]\n}');

export type CommandJournalOptions = {
  path: string;
  now: () => number;
  log: Logger;
  hardCap?: number;
  sleepSync?: (ms: number) => void;
  fs?: Partial<StoreFiles>;
};

/** An expiry that cannot be read counts as long past. */
const expiredFor = (spanMs: number, { expiresAt }: CommandJournalRecord, hubNow: number) =>
  !(Date.parse(expiresAt) + spanMs >= hubNow);
const isSettled = ({ state, resultAcked }: CommandJournalRecord) => state === 'done' && resultAcked;
const byAge = (a: CommandJournalRecord, b: CommandJournalRecord) =>
  a.receivedAt < b.receivedAt ? -1 : Number(a.receivedAt > b.receivedAt);

/** An earlier run accepted it and never started it: it runs when the hub delivers it again. */
export const awaitsRedelivery = (record: CommandJournalRecord, sessionId: string) =>
  record.state === 'queued' && record.sessionId !== sessionId;
export const isGivenUp = (record: CommandJournalRecord, sessionId: string, hubNow: number) =>
  awaitsRedelivery(record, sessionId) && expiredFor(HUB_GRACE_MS, record, hubNow);

export class CommandJournal {
  readonly #options: CommandJournalOptions;
  readonly #files: StoreFiles;
  readonly #sleepSync: (ms: number) => void;
  readonly #records = new Map<string, CommandJournalRecord>();
  /** The file is written whole several times for each command, so each record is encoded only once. */
  readonly #encoded = new WeakMap<CommandJournalRecord, Buffer>();
  #isReadOnly = false;
  #isDirty = false;

  constructor(options: CommandJournalOptions) {
    this.#options = options;
    this.#files = { ...storeFiles, ...options.fs };
    this.#sleepSync = options.sleepSync ?? blockThread;
    this.#open();
  }

  /** The file is there but could not be read: a command delivered again cannot be told from a new one. */
  isReadOnly(): boolean {
    return this.#isReadOnly;
  }

  get(commandId: string): CommandJournalRecord | undefined {
    return this.#records.get(commandId);
  }

  all(): CommandJournalRecord[] {
    return [...this.#records.values()];
  }

  /** True only when the disk holds it. In memory it has changed either way. */
  put(record: CommandJournalRecord): boolean {
    this.#records.set(record.commandId, record);
    this.#enforceCap({ keepId: record.commandId });
    return this.#persist();
  }

  markAcked(commandId: string): boolean {
    const record = this.#records.get(commandId);
    if (!record || record.resultAcked) return false;
    const { result: _result, ...rest } = record;
    this.#records.set(commandId, { ...rest, resultAcked: true });
    this.#persist();
    return true;
  }

  /** Oldest first. */
  unacked(): CommandJournalRecord[] {
    return this.all()
      .filter(({ state, result, resultAcked }) => state === 'done' && result && !resultAcked)
      .sort(byAge);
  }

  /** Ends what other runs left running. */
  convertStaleRunning(sessionId: string, result: CommandOutcome): CommandJournalRecord[] {
    const ended = this.all()
      .filter((record) => record.state === 'running' && record.sessionId !== sessionId)
      .map((record) => ({ ...record, state: 'done' as const, result, resultAcked: false }));
    for (const record of ended) this.#records.set(record.commandId, record);
    if (ended.length > 0) this.#persist();
    return ended;
  }

  prune(hubNow: number, sessionId: string): number {
    const old = this.all().filter(
      (record) =>
        isGivenUp(record, sessionId, hubNow) ||
        (isSettled(record) && expiredFor(PRUNE_AFTER_EXPIRY_MS, record, hubNow)),
    );
    for (const { commandId } of old) this.#records.delete(commandId);
    const removed = old.length + this.#enforceCap({ hubNow });
    if (removed > 0) this.#persist();
    return removed;
  }

  /** Tries once more what could not be written. */
  flush(): void {
    if (this.#isDirty) this.#persist();
  }

  /** Throws when something of it stays on the disk. The next write then leaves nothing of the old records. */
  erase(): void {
    this.#records.clear();
    this.#isDirty = true;
    eraseStateFile(this.#options.path, this.#files);
    this.#isDirty = false;
    this.#isReadOnly = false;
  }

  #open() {
    const { path, now, log } = this.#options;
    const { value, problem, failure } = loadStateFile(
      {
        path,
        schema: JournalFileSchema,
        defaults: () => ({ v: 1, records: [] }),
        repairText: salvageCommandIds,
        repair: (json) => salvageCommandIds(JSON.stringify(json)),
      },
      { files: this.#files, sleepSync: this.#sleepSync },
    );
    // The parser's own words could quote a stored message.
    if (failure) log.error('jurnal perintah tidak terbaca utuh', { context: failure.context });
    this.#isReadOnly = problem === 'unreadable';
    this.#isDirty = false;
    this.#records.clear();

    let tombstones = 0;
    let dropped = 0;
    for (const raw of value.records) {
      const whole = parseJournalRecord(raw);
      const record = whole ?? tombstoneOf(raw, now());
      if (!record || (!whole && this.#records.has(record.commandId))) {
        dropped++;
        continue;
      }
      if (!whole) tombstones++;
      this.#records.set(record.commandId, record);
    }
    if (tombstones + dropped > 0) log.warn('catatan jurnal rusak', { tombstones, dropped });
    if (tombstones > 0) this.#persist();
  }

  /** Never removes what the hub may still ask for: that could make a command run twice. */
  #enforceCap({ keepId, hubNow }: { keepId?: string; hubNow?: number }): number {
    const { hardCap = JOURNAL_HARD_CAP, log } = this.#options;
    const excess = this.#records.size - hardCap;
    if (excess <= 0) return 0;

    const done = this.all()
      .filter(({ state, commandId }) => state === 'done' && commandId !== keepId)
      .sort(byAge);
    const isForgottenByHub = (record: CommandJournalRecord) =>
      !record.resultAcked && hubNow !== undefined && expiredFor(HUB_GRACE_MS, record, hubNow);
    const victims = done.filter(isSettled).concat(done.filter(isForgottenByHub)).slice(0, excess);
    for (const { commandId } of victims) this.#records.delete(commandId);
    if (victims.length < excess) log.warn('jurnal perintah melebihi batas', { size: this.#records.size });
    return victims.length;
  }

  #persist(): boolean {
    if (this.#isReadOnly) return false;
    const { path, log } = this.#options;
    const bytes = this.#encode();
    this.#isDirty = true;
    for (let retry = 0; retry <= WRITE_RETRIES && this.#isDirty; retry++) {
      if (retry > 0) this.#sleepSync(RETRY_DELAY_MS * retry);
      try {
        this.#files.writeAtomic(path, bytes);
        this.#isDirty = false;
      } catch (err) {
        log.error('jurnal perintah gagal ditulis', { err });
      }
    }
    return !this.#isDirty;
  }

  /** JSON with an indentation of two blanks. */
  #encode(): Buffer {
    const parts = this.all().map((record) => {
      let bytes = this.#encoded.get(record);
      if (!bytes) {
        bytes = Buffer.from(`,\n${JSON.stringify(record, null, 2)}`.replaceAll('\n', '\n    '));
        this.#encoded.set(record, bytes);
      }
      return bytes;
    });
    if (parts[0]) parts[0] = parts[0].subarray(1); // no comma before the first
    return Buffer.concat([FILE_START].concat(parts, FILE_END));
  }
}
