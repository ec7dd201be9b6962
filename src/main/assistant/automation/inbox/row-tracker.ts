// Turns readings of one chat list into a snapshot and then into what has changed. It follows the unread chats and
// those that changed lately, so that a chat which was just read is told as read instead of vanishing.
import type { InboxObservation, InboxRow, InboxUnit } from '../../../../shared/assistant/inbox-observation';
import type { ChatListRow } from '../../../../shared/assistant/page-operations';
import { INBOX_LIMITS } from '../../../../shared/online/hub-frames';
import type { InboxKeys } from './inbox-keys';
import { clampCount, inboxText } from './inbox-text';

const SEEN_MAX = 2_000;
const STICKY_MAX = 500;
const KEY_MAX_CHARS = 256;

export type TrackedReading = {
  rows: readonly ChatListRow[];
  unread: number | null;
  unreadUnit: InboxUnit;
  complete: boolean;
  at: number;
  /** The person has scrolled the list, and its first rows are not drawn. */
  isScrolled?: boolean;
};

const sigOf = ({ chat, unread, preview, time, mine, muted }: InboxRow) =>
  JSON.stringify([chat, unread, preview, time, mine, muted]);
const sameOrder = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((id, index) => id === b[index]);

/** Puts the entry last, and forgets the first one when there are too many. */
function remember<Value>(entries: Map<string, Value>, id: string, value: Value, max: number) {
  entries.delete(id);
  entries.set(id, value);
  if (entries.size > max) entries.delete(entries.keys().next().value!);
}

export class InboxRowTracker {
  readonly #account: string;
  readonly #keys: InboxKeys;
  readonly #maxRows: number;
  /** The signature of each row when it was last seen. */
  readonly #seen = new Map<string, string>();
  /** The sticky rows. */
  readonly #changedAt = new Map<string, number>();
  #isStarted = false;
  /** Null while a snapshot is due. */
  #sent: { signatures: Map<string, string>; scalars: string } | null = null;

  constructor(account: string, keys: InboxKeys, maxRows: number = INBOX_LIMITS.maxChats) {
    this.#account = account;
    this.#keys = keys;
    this.#maxRows = maxRows;
  }

  requestSnapshot(): void {
    this.#sent = null;
  }

  /** Null when there is nothing new to tell. */
  apply(reading: TrackedReading): InboxObservation | null {
    const all = this.#identify(reading.rows);
    this.#noteChanges(all, reading);
    const wanted = this.#select(all);
    const rows = wanted.slice(0, this.#maxRows);
    const scalars = {
      unread: reading.unread === null ? null : clampCount(reading.unread),
      unreadUnit: reading.unreadUnit,
      complete: reading.complete && rows.length === wanted.length,
    };

    const before = this.#sent;
    const signatures = new Map(rows.map((row) => [row.id, sigOf(row)]));
    this.#sent = { signatures, scalars: JSON.stringify(scalars) };
    const head = { state: 'ok', reason: null, ...scalars, at: reading.at } as const;
    if (!before) return { kind: 'snapshot', ...head, chats: rows };

    const [order, orderBefore] = [[...signatures.keys()], [...before.signatures.keys()]];
    const chats = rows.filter(({ id }) => signatures.get(id) !== before.signatures.get(id));
    const isSameOrder = sameOrder(order, orderBefore);
    if (chats.length === 0 && isSameOrder && before.scalars === this.#sent.scalars) return null;
    const removed = orderBefore.filter((id) => !signatures.has(id));
    return { kind: 'delta', ...head, chats, removed, order: isSameOrder ? null : order };
  }

  #identify(rows: readonly ChatListRow[]): InboxRow[] {
    const usedKeys = new Set<string>();
    const namesakes = new Map<string, number>();
    const idOf = (chat: string, key: unknown) => {
      if (typeof key === 'string' && key !== '' && key.length <= KEY_MAX_CHARS && !usedKeys.has(key)) {
        usedKeys.add(key);
        return this.#keys.rowKey(this.#account, key);
      }
      const above = namesakes.get(chat) ?? 0;
      namesakes.set(chat, above + 1);
      return this.#keys.rowId(this.#account, chat, above);
    };

    return rows.flatMap((row) => {
      const chat = inboxText(row.chat, INBOX_LIMITS.chatMaxChars);
      if (chat === '') return [];
      return Object.freeze({
        id: idOf(chat, row.key),
        chat,
        unread: clampCount(row.unread),
        preview: inboxText(row.preview, INBOX_LIMITS.previewMaxChars) || null,
        time: inboxText(row.time, INBOX_LIMITS.timeMaxChars) || null,
        mine: row.mine === true,
        muted: row.muted === true,
      });
    });
  }

  /** An unknown row above all known ones has come to the top; further down it was only scrolled into view. */
  #noteChanges(rows: readonly InboxRow[], { at, isScrolled = false }: TrackedReading) {
    let isAtTop = !isScrolled;
    for (const row of rows) {
      const [before, now] = [this.#seen.get(row.id), sigOf(row)];
      isAtTop &&= before === undefined;
      const hasChanged = before === undefined ? isAtTop && this.#isStarted : before !== now;
      if (hasChanged) remember(this.#changedAt, row.id, at, STICKY_MAX);
      remember(this.#seen, row.id, now, SEEN_MAX);
    }
    this.#isStarted = true;
  }

  /** Where there are too many, the read chats that changed longest ago give way. */
  #select(rows: readonly InboxRow[]): InboxRow[] {
    const isWanted = ({ id, unread }: InboxRow) => unread > 0 || this.#changedAt.has(id);
    const wanted = rows.filter(isWanted);
    const read = wanted.filter(({ unread }) => unread === 0);
    read.sort((a, b) => this.#changedAt.get(a.id)! - this.#changedAt.get(b.id)!);
    for (const { id } of read.slice(0, Math.max(0, wanted.length - this.#maxRows))) this.#changedAt.delete(id);
    return wanted.filter(isWanted);
  }
}
