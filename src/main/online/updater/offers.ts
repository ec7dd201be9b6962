// From the feed's offer to a file that may be installed: each step is taken only for what was verified before.
import { compareAppVersions } from '../../../shared/base/app-version';
import { isRecord } from '../../../shared/base/identifiers';
import type { ReleaseChannel } from '../../../shared/online/release-manifest';
import type { Logger } from '../../base/logging/log';
import type { CheckOutcome, CheckReason } from './checks/check-scheduler';
import type { ReadyUpdate, UpdateEngine } from './engine/image-engine';
import type { FeedRecord } from './engine/update-feed';
import { mergeRevokedKids, type RememberedRejection, rejectionIsNew, type UpdateMemory } from './memory/update-memory';
import { verifyDownloadedFile } from './release/downloaded-file';
import type { ReleaseKey } from './release/release-keys';
import { isWithinRollout } from './release/rollout';
import { verifyRelease } from './release/verify-release';
import type { UpdateStateKeeper } from './update-state';

export type DownloadReason = 'automatic' | 'mandatory' | 'remote' | 'user';
export type Rejected = Omit<RememberedRejection, 'at'>;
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
  onReady: (ready: ReadyUpdate, reason: DownloadReason) => void;
  /** Told of a refused release, once a day. */
  onRejected: (rejected: Rejected) => void;
  now: () => number;
  log: Logger;
};

const versionIn = (record: FeedRecord) =>
  typeof record['version'] === 'string' && /^[A-Za-z0-9.+-]{1,64}$/.test(record['version'])
    ? record['version']
    : 'unknown';

export function createOffers(deps: OffersDeps) {
  const { engine, state, memory, keys, currentVersion, platform, channel, now, log } = deps;

  const isInstalling = () => state.stage().state === 'installing';

  /** The downloaded one does not meet the vendor's least version. */
  function isDownloadTooOld(): boolean {
    const stage = state.stage();
    const { requiredVersion } = state.status();
    return (
      stage.state === 'downloaded' && !!requiredVersion && compareAppVersions(stage.update.version, requiredVersion) < 0
    );
  }

  function refuse(rejected: Rejected) {
    log.warn('pembaruan ditolak verifikasi rilis', rejected);
    let { lastRejected: known } = memory.get();
    if (!known || rejectionIsNew(known, rejected, now())) {
      known = { ...rejected, at: new Date(now()).toISOString() };
      memory.save({ lastRejected: known });
      deps.onRejected(rejected);
    }
    state.refused(known);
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
    const stage = state.stage();
    if (stage.state === 'downloaded' && stage.update.version === record['version']) return;
    const { revokedReleaseKids: revokedKids } = memory.get();
    const context = { platform, channel: channel(), currentVersion, now: now(), keys, revokedKids };
    const verdict = verifyRelease(record, context);
    storeRevocations(verdict.revocations);
    if (!verdict.ok) return refuse({ version: versionIn(record), reason: verdict.reason });
    const { manifest, entry, signer } = verdict;
    const { version, rollout_max_pct: percent } = manifest;
    if (percent < 100 && !isWithinRollout(engine.stagingId(), percent)) {
      log.info('pembaruan bertanda tangan di luar jatah rollout instalasi ini', { version, percent });
      return state.none();
    }
    if (entry.sha512 === memory.get().unstartableRelease) return refuse({ version, reason: 'cannot_start' });
    log.info('pembaruan tersedia (manifest terverifikasi)', { version, kid: signer.kid });
    state.offered({ version, entry });
    const reason = deps.whyDownload();
    if (reason) void download(reason);
  }

  async function download(reason: DownloadReason): Promise<void> {
    const offered = state.stage();
    if (offered.state !== 'available') return;
    const { offer } = offered;
    const { version, entry } = offer;
    const isWanted = () => {
      const stage = state.stage();
      return stage.state === 'downloading' && stage.offer === offer;
    };
    state.downloading(offer, 0);
    try {
      const path = await engine.download(entry, (percent) => {
        if (isWanted()) state.downloading(offer, Math.min(99, Math.max(0, Math.floor(percent))));
      });
      const isWhole = await verifyDownloadedFile(path, entry);
      if (!isWanted()) return;
      if (!isWhole) return refuse({ version, reason: 'mismatch' });
      const failure = await engine.unpack(path);
      if (!isWanted()) return;
      if (failure !== null) {
        log.warn('versi baru tidak dapat berjalan di komputer ini', { version, failure });
        memory.save({ unstartableRelease: entry.sha512 });
        return refuse({ version, reason: 'cannot_start' });
      }
      log.info('pembaruan siap dipasang (berkas terverifikasi)', { version });
      deps.onReady({ version, path, entry }, reason);
    } catch (error) {
      if (isWanted()) state.failed(error);
    }
  }

  return Object.freeze({
    isDownloadTooOld,
    download,
    async check(reason: CheckReason): Promise<CheckOutcome> {
      const { state: before } = state.stage();
      const isBusy = before === 'downloading' || (before === 'downloaded' && !isDownloadTooOld());
      if (isBusy || isInstalling()) return 'skipped';
      log.info('memeriksa pembaruan', { reason });
      if (before !== 'downloaded') state.checking();
      try {
        const record = await engine.check(channel());
        if (isInstalling()) return 'skipped'; // the person did not wait for a newer one
        if (isRecord(record)) evaluate(record);
        else if (before !== 'downloaded') state.none();
      } catch (error) {
        if (isInstalling()) return 'skipped';
        state.failed(error);
        return 'failed';
      }
      state.noteChecked(new Date(now()).toISOString(), reason);
      return 'ok';
    },
  });
}
