// From the feed's offer to a file that may be installed: each step is taken only for what was verified before.
import { compareAppVersions } from '../../../shared/base/app-version';
import { isRecord } from '../../../shared/base/identifiers';
import type { ReleaseChannel } from '../../../shared/online/release-manifest';
import type { Logger } from '../../base/logging/log';
import type { CheckOutcome, CheckReason } from './checks/check-scheduler';
import type { ReadyUpdate, UpdateEngine } from './engine/image-engine';
import type { FeedRecord } from './engine/update-feed';
import { mergeRevokedKids, type UpdateMemory } from './memory/update-memory';
import { type ReleaseFile, verifyDownloadedFile } from './release/downloaded-file';
import type { ReleaseKey } from './release/release-keys';
import { isWithinRollout } from './release/rollout';
import { verifyRelease } from './release/verify-release';
import { NO_ERROR, type UpdateStateKeeper } from './update-state';

export type DownloadReason = 'automatic' | 'mandatory' | 'remote' | 'user';
export type OffersDeps = {
  engine: UpdateEngine;
  state: UpdateStateKeeper;
  memory: Pick<UpdateMemory, 'get' | 'save'>;
  keys: readonly ReleaseKey[];
  currentVersion: string;
  platform: string;
  channel: () => ReleaseChannel;
  /** Null: the person decides. */
  whyDownload: () => DownloadReason | null;
  isInstalling: () => boolean;
  onReady: (ready: ReadyUpdate, reason: DownloadReason) => void;
  now: () => number;
  log: Logger;
};

const versionIn = (record: FeedRecord) =>
  typeof record['version'] === 'string' && /^[A-Za-z0-9.+-]{1,64}$/.test(record['version'])
    ? record['version']
    : 'unknown';

export function createOffers(deps: OffersDeps) {
  const { engine, state, memory, keys, currentVersion, platform, channel, now, log } = deps;
  let pinned: { version: string; entry: ReleaseFile } | null = null;

  /** The downloaded one does not meet the vendor's least version. */
  function isDownloadTooOld(): boolean {
    const { state: phase, version, requiredVersion } = state.get();
    return phase === 'downloaded' && !!version && !!requiredVersion && compareAppVersions(version, requiredVersion) < 0;
  }

  function forgetOffer(changes: Parameters<UpdateStateKeeper['set']>[0]) {
    pinned = null;
    state.set({ version: null, progress: null, ...NO_ERROR, rejected: null, ...changes });
  }

  function storeRevocations(kids: readonly string[]) {
    const { list, added, dropped } = mergeRevokedKids(memory.get().revokedReleaseKids, kids);
    if (added.length > 0) {
      memory.save({ revokedReleaseKids: list });
      log.warn('kunci rilis dicabut oleh kunci cadangan', { added });
    }
    if (dropped.length > 0) log.error('daftar kunci rilis dicabut penuh; sebagian tidak tersimpan', { dropped });
  }

  function evaluate(record: FeedRecord) {
    const { state: phase, version: known } = state.get();
    if (phase === 'downloaded' && known === record['version']) return;
    const { revokedReleaseKids: revokedKids } = memory.get();
    const context = { platform, channel: channel(), currentVersion, now: now(), keys, revokedKids };
    const verdict = verifyRelease(record, context);
    storeRevocations(verdict.revocations);
    if (!verdict.ok) {
      pinned = null;
      return state.reject({ version: versionIn(record), reason: verdict.reason });
    }
    const { manifest, entry, signer } = verdict;
    const { version, rollout_max_pct: percent } = manifest;
    if (percent < 100 && !isWithinRollout(engine.stagingId(), percent)) {
      log.info('pembaruan bertanda tangan di luar jatah rollout instalasi ini', { version, percent });
      return forgetOffer({ state: 'not-available' });
    }
    pinned = { version, entry };
    log.info('pembaruan tersedia (manifest terverifikasi)', { version, kid: signer.kid });
    state.set({ state: 'available', version, progress: null, ...NO_ERROR, rejected: null });
    const reason = deps.whyDownload();
    if (reason) void download(reason);
  }

  async function download(reason: DownloadReason): Promise<void> {
    const offer = pinned;
    if (!offer || state.get().state !== 'available' || deps.isInstalling()) return;
    const { version, entry } = offer;
    state.set({ state: 'downloading', progress: 0, ...NO_ERROR });
    try {
      const path = await engine.download(entry, (percent) => {
        const progress = Math.min(99, Math.max(0, Math.floor(percent)));
        if (pinned === offer && progress !== state.get().progress) state.set({ progress });
      });
      const isWhole = await verifyDownloadedFile(path, entry);
      if (pinned !== offer) return;
      if (!isWhole) {
        pinned = null;
        return state.reject({ version, reason: 'mismatch' });
      }
      await engine.unpack(path);
      if (pinned !== offer) return;
      log.info('pembaruan siap dipasang (berkas terverifikasi)', { version });
      deps.onReady({ version, path, entry }, reason);
    } catch (error) {
      if (pinned === offer) state.fail(error);
    }
  }

  return Object.freeze({
    isDownloadTooOld,
    download,
    /** Another channel offers something else, or the file has gone. */
    drop: () => forgetOffer({ state: 'idle' }),
    async check(reason: CheckReason): Promise<CheckOutcome> {
      const { state: phase } = state.get();
      const isBusy = deps.isInstalling() || phase === 'downloading' || (phase === 'downloaded' && !isDownloadTooOld());
      if (isBusy) return 'skipped';
      log.info('memeriksa pembaruan', { reason });
      if (phase !== 'downloaded') state.set({ state: 'checking', progress: null, ...NO_ERROR });
      try {
        const record = await engine.check(channel());
        if (isRecord(record)) evaluate(record);
        else if (phase !== 'downloaded') forgetOffer({ state: 'not-available' });
      } catch (error) {
        state.fail(error);
        return 'failed';
      }
      const lastCheckAt = new Date(now()).toISOString();
      memory.save({ lastCheckAt });
      state.set({ lastCheckAt, lastCheckReason: reason });
      return 'ok';
    },
  });
}
