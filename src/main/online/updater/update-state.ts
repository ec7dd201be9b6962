// Where the update stands. It is at one stage at a time, and only the steps below lead to another.
import { isDeepStrictEqual } from 'node:util';
import { createEvent } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { ReleaseChannel } from '../../../shared/online/release-manifest';
import { sitePages } from '../../../shared/online/site-pages';
import type { RemoteUpdateRequest, UpdateStatus } from '../../../shared/online/update-status';
import type { Logger } from '../../base/logging/log';
import type { ReadyUpdate } from './engine/image-engine';
import type { RememberedRejection, UpdateMemory } from './memory/update-memory';
import type { DisabledReason } from './release-facts';
import { classifyUpdateError, type UpdateFailure } from './texts/update-failures';
import { rejectionMessage, updateErrorMessage } from './texts/update-texts';

/** A release that was verified, and can be downloaded. */
export type Offer = Omit<ReadyUpdate, 'path'>;
export type Installable = { update: ReadyUpdate; installsOnQuit: boolean };
export type Stage =
  | { state: 'disabled' | 'idle' | 'not-available' }
  /** With what was known before. */
  | { state: 'checking'; version: string | null; rejected: RememberedRejection | null }
  | { state: 'available'; offer: Offer }
  | { state: 'downloading'; offer: Offer; progress: number }
  | ({ state: 'downloaded' | 'installing' } & Installable)
  /** What was refused before still is, whatever fails later. */
  | { state: 'error'; version: string | null; errorCode: UpdateFailure; rejected: RememberedRejection | null };

export type UpdateStateDeps = {
  /** Why there are no updates. */
  disabledReason: DisabledReason | null;
  /** The origin of the website, which also offers the releases. */
  site: string;
  /** The version that ran before this one, if it was older. */
  justUpdatedFrom: string | null;
  channel: ReleaseChannel;
  memory: Pick<UpdateMemory, 'get' | 'save'>;
  lang: () => Lang;
  log: Logger;
};
export type UpdateStateKeeper = ReturnType<typeof createUpdateState>;

function shown(stage: Stage, site: string, lang: Lang) {
  const nothing = { version: null, progress: null, error: null, errorCode: null, rejected: null };
  switch (stage.state) {
    case 'checking':
      return { ...nothing, ...stage };
    case 'available':
      return { ...nothing, state: stage.state, version: stage.offer.version };
    case 'downloading':
      return { ...nothing, state: stage.state, version: stage.offer.version, progress: stage.progress };
    case 'downloaded':
    case 'installing':
      return { ...nothing, state: 'downloaded', version: stage.update.version } as const;
    case 'error': {
      const { errorCode, rejected } = stage;
      const isRefusal = errorCode === 'signature' && rejected;
      const error = isRefusal
        ? rejectionMessage(rejected, lang, sitePages(site).downloadsName)
        : updateErrorMessage(errorCode, lang, new URL(site).host);
      return { ...nothing, ...stage, error };
    }
    default:
      return { ...nothing, state: stage.state };
  }
}

export function createUpdateState(deps: UpdateStateDeps) {
  const { disabledReason, site, justUpdatedFrom, channel, memory, lang, log } = deps;
  const changed = createEvent<UpdateStatus>((err) => log.warn('pendengar status pembaruan melempar error', { err }));
  const { seenVersion, notifiedVersion, lastCheckAt } = memory.get();
  let stage: Stage = { state: disabledReason ? 'disabled' : 'idle' };
  let status: UpdateStatus = Object.freeze({
    ...shown(stage, site, lang()),
    disabledReason,
    seenVersion,
    notifiedVersion,
    lastCheckAt,
    lastCheckReason: null,
    mandatory: false,
    requiredVersion: null,
    snoozedUntil: null,
    justUpdatedFrom,
    remoteRequest: null,
    channel,
  });

  function tell(changes: Partial<UpdateStatus>) {
    const next = { ...status, ...changes };
    if (isDeepStrictEqual(next, status)) return;
    status = Object.freeze(next);
    changed.emit(status);
  }
  function enter(next: Stage) {
    stage = next;
    tell(shown(stage, site, lang()));
  }
  /** The version and the refusal that the present stage knows. */
  function known() {
    const rejected = stage.state === 'checking' || stage.state === 'error' ? stage.rejected : null;
    return { version: status.version, rejected };
  }

  return Object.freeze({
    stage: () => stage,
    /** The same for everybody outside, with all that is told beside it. */
    status: () => status,
    onChange: changed.on,

    checking: () => enter({ state: 'checking', ...known() }),
    none: () => enter({ state: 'not-available' }),
    offered: (offer: Offer) => enter({ state: 'available', offer }),
    /** Another channel offers something else, or the file has gone. */
    dropped: () => enter({ state: 'idle' }),
    downloading: (offer: Offer, progress: number) => enter({ state: 'downloading', offer, progress }),
    ready: ({ update, installsOnQuit }: Installable) => enter({ state: 'downloaded', update, installsOnQuit }),
    installing: ({ update, installsOnQuit }: Installable) => enter({ state: 'installing', update, installsOnQuit }),
    refused: (rejected: RememberedRejection) =>
      enter({ state: 'error', version: null, errorCode: 'signature', rejected }),
    failed(error: unknown) {
      const errorCode = classifyUpdateError(error);
      log.warn('pembaruan gagal', { errorCode, err: error });
      enter({ state: 'error', errorCode, ...known() });
    },

    noteChecked(lastCheckAt: string, lastCheckReason: string) {
      memory.save({ lastCheckAt });
      tell({ lastCheckAt, lastCheckReason });
    },
    /** The person has seen what is new in it. */
    noteSeen(seenVersion: string) {
      memory.save({ seenVersion });
      tell({ seenVersion });
    },
    /** The person was told that it is ready. */
    noteNotified(notifiedVersion: string) {
      memory.save({ notifiedVersion });
      tell({ notifiedVersion });
    },
    noteSnoozed: (snoozedUntil: string | null) => tell({ snoozedUntil }),
    noteRequest: (remoteRequest: RemoteUpdateRequest | null) => tell({ remoteRequest }),
    noteRequired: (requiredVersion: string | null) => tell({ requiredVersion, mandatory: requiredVersion !== null }),
    noteChannel: (next: ReleaseChannel) => tell({ channel: next }),
    noteLanguage: () => tell(shown(stage, site, lang())),
  });
}
