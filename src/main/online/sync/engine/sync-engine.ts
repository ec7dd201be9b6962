// Keeps the local stores, the shadow and the group's document in step. It never decides when a round runs.
import type { EntityKind, HoldChoice } from '../../../../shared/online/sync-status';
import type { Logger } from '../../../base/logging/log';
import { applyAll, type PassResult } from '../apply/apply-all';
import { canonicalJson, docContentKey } from '../document/canonical-json';
import { docMaxTime, ENTITY_KINDS, type SyncDoc } from '../document/sync-doc';
import { fetchRemoteState, NO_REMOTE, type RemoteState } from '../group/remote-state';
import type { SyncApi } from '../group/sync-api';
import { SyncCryptoError } from '../group/sync-crypto-error';
import { type Failed, failed } from '../group/sync-failure';
import type { SyncKeys } from '../group/sync-keys';
import { encryptSyncPayload } from '../group/sync-payload';
import type { LocalAdapter } from '../local/local-adapter';
import { type MergeResult, mergeDocs } from '../merge/merge-docs';
import { FINGERPRINT_VERSION, RECOVER_KINDS, type RecoverKind } from '../merge/shadow';
import { fileOfState } from '../merge/shadow-file';
import type { ShadowStore } from '../merge/shadow-store';
import { adopt } from './adoption';
import { type Detection, detectChanges, upgradeFingerprints } from './detect-changes';
import type { EngineContext } from './engine-context';
import { noteServerTime, resolveStamp, resolveTtlNow } from './group-clock';
import { markPushed, sizeReport, withSecrets } from './outgoing';
import { createTranslator } from './translator';
import { applyHoldChoice, applyLocalRestore } from './user-decisions';

export type SyncEngineDeps = {
  adapter: LocalAdapter;
  shadow: Pick<ShadowStore, 'state' | 'save'>;
  log: Logger;
  now: () => number;
  /** The mark of this run. */
  session: string;
  includeSecrets: () => boolean;
  /** When a damaged file of each kind was last set aside. */
  incidents: () => Partial<Record<RecoverKind, number>>;
  /** What is remembered of the group apart from the shadow; 0 for nothing. */
  knownRemoteVersion: () => number;
};
/** Without it there is no round, but what changes here is noted all the same. */
export type GroupDoor = { api: Pick<SyncApi, 'get' | 'put'>; keys: SyncKeys };
export type RoundOptions = {
  /** A new group: nothing is fetched. */
  create?: boolean;
  prefetched?: RemoteState;
};
/** Summed over all passes of a round. */
type RoundCounts = Omit<PassResult, 'needsRemerge'>;
/** `stale`: the hub's document was older than one that was merged here before. */
export type RoundResult = ({ ok: true; version: number; pushed: boolean; stale: boolean } & RoundCounts) | Failed;

export const MAX_CONFLICT_RETRIES = 3;
const MAX_REMERGES = 2;
const MAX_WARNED = 2_000;

export class SyncEngine {
  readonly #deps: SyncEngineDeps;
  readonly #context: EngineContext;
  readonly #warned = new Set<string>();
  #isBusy = false;
  #pauses = 0;
  #isDirty = false;
  #hasSucceeded = false;

  constructor(deps: SyncEngineDeps) {
    const { adapter, shadow, log, session, now, includeSecrets } = deps;
    const { state } = shadow;
    this.#deps = deps;
    this.#context = {
      adapter,
      state,
      translator: createTranslator(state, includeSecrets),
      log,
      session,
      stamp: () => resolveStamp(state, now()),
      warnOnce: (key, ...warning) => {
        if (this.#warned.size > MAX_WARNED) this.#warned.clear();
        if (!this.#warned.has(key)) log.warn(...warning);
        this.#warned.add(key);
      },
    };
    this.#savingChanges(() => {
      this.#noteLoadProblems({ isStart: true });
      if (state.fingerprintVersion !== FINGERPRINT_VERSION) upgradeFingerprints(this.#context);
    });
  }

  get #state() {
    return this.#context.state;
  }

  /** Answers every failure that is to be expected. */
  async round(door: GroupDoor, options: RoundOptions = {}): Promise<RoundResult> {
    if (this.#isBusy) throw new Error('putaran sinkron sudah berjalan');
    this.#isBusy = true;
    this.#isDirty = false;
    try {
      return await this.#roundInner(door, options);
    } finally {
      this.#isBusy = false;
      this.#deps.shadow.save();
    }
  }

  /** True when a new local change became pending. During a round or a restore it is put off until `takeDirty`. */
  detect(): boolean {
    this.#isDirty = this.#isBusy || this.#pauses > 0;
    return !this.#isDirty && !this.#state.adopt && this.#detectNow().hasNewChange;
  }

  takeDirty(): boolean {
    return this.#isDirty && this.detect();
  }

  hasPending(): boolean {
    const { adopt, settings, order } = this.#state;
    return (
      !adopt &&
      [...this.#entries(), ...settings.values(), order.services, order.workspaces].some((entry) => entry?.isPending)
    );
  }

  /** What this run has written is on the disk. The next one takes a difference for an edit, not for a lost write. */
  noteSaved(): void {
    const { settings, order } = this.#state;
    for (const entry of [...this.#entries(), ...settings.values(), order.services, order.workspaces]) {
      if (entry?.writtenInRun === this.#context.session) entry.writtenInRun = undefined;
    }
  }

  status() {
    const { hold, recover } = this.#state;
    const unapplied = this.#entries().filter(({ isUnapplied }) => isUnapplied).length;
    return { unapplied, hold, recovering: RECOVER_KINDS.filter((kind) => recover[kind]) };
  }

  pause(): void {
    this.#pauses++;
  }

  resume(): void {
    this.#pauses = Math.max(0, this.#pauses - 1);
  }

  noteLocalRestore(kind: EntityKind, restoredIds: readonly string[], removedIds: readonly string[]): void {
    applyLocalRestore(this.#state, kind, restoredIds, removedIds, this.#context.stamp());
    this.#deps.shadow.save();
  }

  resolveHold(choice: HoldChoice): void {
    if (!this.#state.hold) return;
    applyHoldChoice(this.#context, choice);
    this.#deps.shadow.save();
    this.#deps.log.info('penahanan penghapusan sinkron diputuskan', { choice });
    if (choice === 'delete') this.#detectNow();
  }

  /** Before the group is made anew: its first document must not count as a rollback. */
  resetGroupEpoch(): void {
    Object.assign(this.#state, { version: 0, lastDocTime: 0, serverAt: 0, skew: null });
    this.#deps.shadow.save();
  }

  #entries() {
    return ENTITY_KINDS.flatMap((kind) => [...this.#state.entities[kind].values()]);
  }

  #savingChanges<Result>(work: () => Result): Result {
    const text = () => JSON.stringify(fileOfState(this.#state));
    const before = text();
    const result = work();
    if (text() !== before) this.#deps.shadow.save();
    return result;
  }

  #detectNow(): Detection {
    return this.#savingChanges(() => {
      this.#noteLoadProblems();
      return detectChanges(this.#context);
    });
  }

  #noteLoadProblems({ isStart = false } = {}) {
    const { adopt, recover, lastOkAt, entities, settings } = this.#state;
    if (adopt) return;
    const problems = this.#deps.adapter.loadProblems();
    const incidents = this.#hasSucceeded ? {} : this.#deps.incidents();
    function heldSomething(kind: RecoverKind) {
      if (kind === 'settings') return settings.size > 0;
      return [...entities[kind].values()].some(({ localId }) => localId !== null);
    }
    const isAtRisk = (kind: RecoverKind) => {
      // In the first run there is no file either, and nothing is lost.
      if (problems[kind] === 'missing') return isStart && heldSomething(kind);
      // Damage is found at the start and told all run long, but one good round has made up for it.
      return problems[kind] !== null && (problems[kind] === 'unreadable' || !this.#hasSucceeded);
    };
    for (const kind of RECOVER_KINDS) {
      const hasIncident = lastOkAt > 0 && (incidents[kind] ?? 0) > lastOkAt;
      if (recover[kind] || !(isAtRisk(kind) || hasIncident)) continue;
      recover[kind] = true;
      this.#deps.log.warn('berkas lokal bermasalah; dipulihkan dari grup tanpa mengirim penghapusan', {
        kind,
        problem: problems[kind] ?? 'insiden',
      });
    }
  }

  async #roundInner(door: GroupDoor, { create = false, prefetched }: RoundOptions): Promise<RoundResult> {
    const { log, now, shadow } = this.#deps;
    const state = this.#state;
    const counts = { applied: 0, failed: 0, routingKept: 0 };
    if (!state.adopt && !create) {
      this.#detectNow();
      if (state.hold) return failed('held');
    }

    const given = create ? NO_REMOTE : prefetched;
    for (let attempt = 0; attempt <= MAX_CONFLICT_RETRIES; attempt++) {
      const fetched = attempt === 0 && given ? ({ ok: true, remote: given } as const) : await this.#fetch(door);
      if (!fetched.ok) return fetched;
      const { remote } = fetched;
      noteServerTime(state, remote, now());
      if (state.adopt) {
        if (remote.doc) counts.routingKept += adopt(this.#context, remote.doc);
        state.adopt = false;
        shadow.save();
      }
      const result = await this.#pass(door, remote, counts);
      if (result !== 'conflict') return result;
    }
    log.warn('konflik versi sinkron berulang', { attempts: MAX_CONFLICT_RETRIES + 1 });
    return failed('conflict');
  }

  async #fetch({ api, keys }: GroupDoor) {
    const { log, knownRemoteVersion } = this.#deps;
    const fetched = await fetchRemoteState(api, keys, log);
    const groupExisted = this.#state.version > 0 || knownRemoteVersion() > 0;
    if (!fetched.ok || !fetched.notFound || !groupExisted) return fetched;
    log.warn('grup sinkron tidak ada lagi di server; tidak dibuat ulang otomatis');
    return failed('group_gone');
  }

  async #pass(door: GroupDoor, remote: RemoteState, counts: RoundCounts): Promise<RoundResult | 'conflict'> {
    const { log, includeSecrets } = this.#deps;
    const { version: knownVersion, lastDocTime } = this.#state;
    const stale = remote.doc !== null && (remote.version < knownVersion || docMaxTime(remote.doc) < lastDocTime);
    if (stale) {
      log.warn('dokumen sinkron di server lebih tua dari yang pernah dilihat (rollback); tidak diterapkan', {
        remoteVersion: remote.version,
        knownVersion,
      });
    }

    const merge = await this.#mergeAndApply(remote, stale, counts);
    if (!merge) return failed('held');
    const doc = includeSecrets() ? await withSecrets(this.#context, merge, remote.doc) : merge.doc;
    const final = lastDocTime > (doc.maxTime ?? 0) ? { ...doc, maxTime: lastDocTime } : doc;

    const textOf = stale ? canonicalJson : docContentKey;
    const unchanged = remote.doc !== null && textOf(final) === textOf(remote.doc) ? remote.doc : null;
    const stored = unchanged
      ? ({ ok: true, version: remote.version } as const)
      : await this.#store(door, remote.version, final);
    if (stored === 'conflict' || !stored.ok) return stored;
    markPushed(this.#state, merge, final, remote.doc);
    this.#finishOk(stored.version, unchanged ?? final);
    return { ok: true, version: stored.version, pushed: !unchanged, stale, ...counts };
  }

  /** Null while a mass deletion is held. */
  async #mergeAndApply(remote: RemoteState, stale: boolean, counts: RoundCounts): Promise<MergeResult | null> {
    const { state, translator, stamp } = this.#context;
    const ageing = { ttlNow: resolveTtlNow(state, remote, this.#deps.now()), goneAfterSeen: !!remote.doc && !stale };
    for (let remerges = 0; ; remerges++) {
      const detection = this.#detectNow();
      if (state.hold) return null;
      const merge = mergeDocs(remote.doc, state, translator.localView(detection.snapshot), stamp(), ageing);
      const pass = await applyAll(this.#context, detection, merge);
      counts.applied += pass.applied;
      counts.failed += pass.failed;
      counts.routingKept += pass.routingKept;
      this.#deps.shadow.save();
      if (!pass.needsRemerge || remerges === MAX_REMERGES) return merge;
    }
  }

  async #store(
    { api, keys }: GroupDoor,
    ifMatch: number,
    final: SyncDoc,
  ): Promise<{ ok: true; version: number } | Failed | 'conflict'> {
    const { log } = this.#deps;
    const json = canonicalJson(final);
    try {
      const answer = await api.put(ifMatch, encryptSyncPayload(json, keys));
      if (!answer.ok) {
        return answer.status === 'conflict' ? 'conflict' : failed(answer.code, { retryAfterMs: answer.retryAfterMs });
      }
      log.info('sinkron terkirim', { version: answer.version, created: answer.created });
      return answer;
    } catch (error) {
      if (!(error instanceof SyncCryptoError && error.code === 'too_large')) throw error;
      const report = sizeReport(this.#context, final, json);
      log.warn('dokumen sinkron melebihi batas', { bytes: report.bytes, limit: report.limit });
      return failed('too_large', { retryAfterMs: null, sizeReport: report });
    }
  }

  #finishOk(version: number, doc: SyncDoc) {
    const state = this.#state;
    for (const kind of this.status().recovering) this.#deps.log.info('pemulihan dari grup selesai', { kind });
    const lastDocTime = Math.max(state.lastDocTime, docMaxTime(doc));
    Object.assign(state, { version, lastDocTime, lastOkAt: this.#deps.now(), recover: {} });
    this.#hasSucceeded = true;
  }
}
