// Short notices to the user. The page shows them as soon as it can; until then they wait here.
import { basename } from 'node:path';
import type { Lang } from '../../../shared/base/language';
import type { ToastMessage } from '../../../shared/bridge/ui-messages';
import type { Logger } from '../../base/logging/log';
import type { PersistentFailure } from '../../base/storage/json-store';
import type { PossibleLoss } from '../../base/storage/load-state-file';
import { t } from '../../base/texts/texts';
import type { CancelTimer, Timers } from '../../base/timing/timers';

const MAX_WAITING = 20;
const UI_TOAST_DELAY_MS = 1_500;
const STORE_TOAST_INTERVAL_MS = 10 * 60_000;

export type NoticesDeps = {
  show: (notice: ToastMessage) => void;
  lang: () => Lang;
  log: Pick<Logger, 'error'>;
  timers: Timers;
};
export type Notices = ReturnType<typeof createNotices>;

export function createNotices({ show, lang, log, timers }: NoticesDeps) {
  let waiting: readonly ToastMessage[] = [];
  let isPageReady = false;
  let cancelBoot: CancelTimer | null = null;
  const unsavedFiles = new Set<string>();
  const toldAt = new Map<string, number>();

  function toastFailures() {
    for (const file of unsavedFiles) {
      const isRecent = timers.monotonicMs() - (toldAt.get(file) ?? Number.NEGATIVE_INFINITY) < STORE_TOAST_INTERVAL_MS;
      if (isRecent) continue;
      toldAt.set(file, timers.monotonicMs());
      show({ kind: 'error', message: t(lang(), 'err.saveFailed', { file }) });
    }
    unsavedFiles.clear();
  }

  function toastWhenReady(notice: ToastMessage): void {
    if (isPageReady) show(notice);
    else waiting = [...waiting, notice].slice(-MAX_WAITING);
  }

  return Object.freeze({
    notify: toastWhenReady,

    /** Without a word, a damaged file would look like a new installation. */
    fileLoaded(content: 'services' | 'workspaces' | 'profiles' | 'settings', problem: PossibleLoss | null): void {
      const isSetAside = problem === 'corrupt' || problem === 'repaired';
      if (isSetAside) toastWhenReady({ kind: 'error', message: t(lang(), `err.${content}SetAside`), stays: true });
    },
    /** Only for one that had been there. */
    fileGone(content: 'services' | 'workspaces' | 'settings'): void {
      toastWhenReady({ kind: 'error', message: t(lang(), `err.${content}Gone`), stays: true });
    },

    /** It is not set aside by itself: a new account ends what assistants and HV Chat may do, and there may be a backup. */
    serverDamaged(folder: string): void {
      log.error('data server lokal rusak', { folder });
      toastWhenReady({ kind: 'error', message: t(lang(), 'err.serverDamaged', { folder }), stays: true });
    },

    /** A state file cannot be read, or not be written again and again. */
    storeFailed({ path, reason }: Pick<PersistentFailure, 'path' | 'reason'>): void {
      const file = basename(path);
      log.error('state tidak bisa dibaca/ditulis berulang kali', { file, reason });
      unsavedFiles.add(file);
      if (isPageReady) toastFailures();
    },

    /** The page asks for its first data and can soon show notices. */
    markUiBooted(): void {
      if (isPageReady || cancelBoot) return;
      cancelBoot = timers.after(UI_TOAST_DELAY_MS, () => {
        isPageReady = true;
        toastFailures();
        for (const notice of waiting) show(notice);
        waiting = [];
      });
    },

    dispose: () => cancelBoot?.(),
  });
}
