// Keeps the sessions of pages that were put to sleep, in memory, until their pages come back.
//
// When the store is full, whole services make room, the one that has slept longest first: half a session would sign
// its user out all the same.
import {
  type LastUrl,
  type OriginCapture,
  type PendingSession,
  SNAPSHOT_ORIGIN_MAX_CHARS,
  SNAPSHOT_SERVICE_MAX_CHARS,
  SNAPSHOT_TOTAL_MAX_CHARS,
  type StorageEntries,
} from './page-session';

type Held = {
  readonly origins: Map<string, OriginCapture>;
  url: LastUrl | null;
  chars: number;
  /** Of the latest change; decides who makes room. */
  at: number;
};

const DEFAULT_LIMITS = {
  perOrigin: SNAPSHOT_ORIGIN_MAX_CHARS,
  perService: SNAPSHOT_SERVICE_MAX_CHARS,
  total: SNAPSHOT_TOTAL_MAX_CHARS,
};
export type SnapshotLimits = Readonly<typeof DEFAULT_LIMITS>;

export class SessionSnapshotStore {
  readonly #limits: SnapshotLimits;
  readonly #services = new Map<string, Held>();
  #total = 0;

  constructor(limits: SnapshotLimits = DEFAULT_LIMITS) {
    this.#limits = limits;
  }

  /**
   * Replaces what was held for this origin. An empty capture forgets it: the page emptied its storage, as on a sign-out.
   * False: too large, and then the older capture is gone too, because it is no longer true.
   */
  putOrigin(id: string, origin: string, entries: StorageEntries, chars: number, at: number): boolean {
    const held = this.#change(id, at);
    this.#removeOrigin(held, origin);
    const fits = chars <= this.#limits.perOrigin && held.chars + chars <= this.#limits.perService;
    if (entries.length === 0 || !fits) {
      this.#dropIfEmpty(id);
      return entries.length === 0;
    }
    const copy = entries.map(([key, value]) => [key, value] as const);
    held.origins.set(origin, Object.freeze({ origin, at, entries: copy, chars }));
    this.#resize(held, chars);
    this.#makeRoom(id);
    return this.#services.has(id);
  }

  /** Whether `putOrigin` would take a capture of that size. */
  wouldFit(id: string, origin: string, chars: number): boolean {
    const { perOrigin, perService, total } = this.#limits;
    if (chars > perOrigin || chars > total) return false;
    const held = this.#services.get(id);
    const others = held ? held.chars - (held.origins.get(origin)?.chars ?? 0) : 0;
    return others + chars <= perService;
  }

  /** Null forgets the address. */
  setUrl(id: string, url: string | null, home: string, at: number): void {
    this.#change(id, at).url = url === null ? null : Object.freeze({ url, home, at });
    this.#dropIfEmpty(id);
  }

  /** Each capture is handed out once. */
  takeOriginEntry(id: string, origin: string): { entries: StorageEntries; at: number } | null {
    const held = this.#services.get(id);
    const capture = held?.origins.get(origin);
    if (!held || !capture) return null;
    this.#removeOrigin(held, origin);
    this.#dropIfEmpty(id);
    return { entries: capture.entries, at: capture.at };
  }

  /** An address remembered for another home address is thrown away. */
  takeUrlEntry(id: string, home: string): { url: string; at: number } | null {
    const held = this.#services.get(id);
    const last = held?.url;
    if (!held || !last) return null;
    held.url = null;
    this.#dropIfEmpty(id);
    return last.home === home ? { url: last.url, at: last.at } : null;
  }

  /** How many origins wait to be restored. */
  pendingOrigins(id: string): number {
    return this.#services.get(id)?.origins.size ?? 0;
  }

  has(id: string): boolean {
    return this.#services.has(id);
  }

  exportAll(): PendingSession[] {
    return [...this.#services].map(([id, { url, origins }]) => ({ id, url, origins: [...origins.values()] }));
  }

  /** Drops what is older than `cutoff` or newer than `future`; answers the services that lost something. */
  prune(cutoff: number, future = Number.POSITIVE_INFINITY): string[] {
    const isStale = ({ at }: { at: number }) => at < cutoff || at > future;
    const losers: string[] = [];
    for (const [id, held] of this.#services) {
      const stale = [...held.origins.values()].filter(isStale);
      const hasStaleUrl = held.url !== null && isStale(held.url);
      if (stale.length === 0 && !hasStaleUrl) continue;
      for (const { origin } of stale) this.#removeOrigin(held, origin);
      if (hasStaleUrl) held.url = null;
      losers.push(id);
      this.#dropIfEmpty(id);
    }
    return losers;
  }

  drop(id: string): void {
    const held = this.#services.get(id);
    if (!held) return;
    this.#resize(held, -held.chars);
    this.#services.delete(id);
  }

  clear(): void {
    this.#services.clear();
    this.#total = 0;
  }

  totalChars(): number {
    return this.#total;
  }

  #change(id: string, at: number): Held {
    let held = this.#services.get(id);
    if (!held) {
      held = { origins: new Map(), url: null, chars: 0, at };
      this.#services.set(id, held);
    }
    held.at = at;
    return held;
  }

  #resize(held: Held, chars: number) {
    held.chars += chars;
    this.#total += chars;
  }

  #removeOrigin(held: Held, origin: string) {
    const capture = held.origins.get(origin);
    if (!capture) return;
    held.origins.delete(origin);
    this.#resize(held, -capture.chars);
  }

  #dropIfEmpty(id: string) {
    const held = this.#services.get(id);
    if (held && held.origins.size === 0 && held.url === null) this.#services.delete(id);
  }

  /** The newcomer itself goes only when nobody else is left. */
  #makeRoom(newcomer: string) {
    while (this.#total > this.#limits.total) {
      const others = [...this.#services].filter(([id]) => id !== newcomer);
      if (others.length === 0) return this.drop(newcomer);
      const [oldest] = others.reduce((first, next) => (next[1].at < first[1].at ? next : first));
      this.drop(oldest);
    }
  }
}
