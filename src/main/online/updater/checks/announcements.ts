// Takes the hub's word that there is a new release. What it offers is still up to the feed.

import { compareAppVersions } from '../../../../shared/base/app-version';
import { errName } from '../../../../shared/base/error-name';
import type { UpdateAvailableFrame } from '../../../../shared/online/hub-frames';
import type { Logger } from '../../../base/logging/log';
import { addAnnouncement, hasAnnouncement } from '../memory/seen-announcements';
import type { UpdateMemory } from '../memory/update-memory';

export type AnnouncementsDeps = {
  currentVersion: string;
  memory: Pick<UpdateMemory, 'get' | 'save'>;
  /** Answers whether a check will follow. */
  askForCheck: (spreadMs: number) => boolean;
  /** The account's own record may name the new version too. */
  refreshAccount?: (maxDelayMs: number) => void;
  now: () => number;
  log: Logger;
};

export function createAnnouncements(deps: AnnouncementsDeps) {
  const { currentVersion, memory, askForCheck, refreshAccount, now, log } = deps;
  return ({ announce_id: announceId, version, jitter_s, refresh_me: refresh }: UpdateAvailableFrame) => {
    const { seenAnnouncements } = memory.get();
    if (hasAnnouncement(seenAnnouncements, announceId, now())) {
      return log.debug('pengumuman pembaruan ganda diabaikan', { announceId });
    }
    memory.save({ seenAnnouncements: addAnnouncement(seenAnnouncements, announceId, now()) });
    const spreadMs = jitter_s * 1_000;
    try {
      if (refresh) refreshAccount?.(spreadMs);
    } catch (error) {
      log.warn('penyegaran /me dari pengumuman gagal dijadwalkan', { err: errName(error) });
    }
    if (compareAppVersions(version, currentVersion) <= 0) {
      return log.info('pengumuman untuk versi yang tidak lebih baru; cek dilewati', { announceId, version });
    }
    const isScheduled = askForCheck(spreadMs);
    return log.info('pengumuman pembaruan diterima', { announceId, version, jitterS: jitter_s, refresh, isScheduled });
  };
}
