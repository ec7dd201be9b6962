// Carries out a viewer's steps in a service's page, as far as the views allow it at that moment.
import type { Page, RemoteAct } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { ViewManager } from '../../../services/views/manager/view-manager';
import type { CopyOutcome } from './contract';
import { remoteKeyEventBlocked } from './remote-keys';
import { copyOutcome, LIVE_VIEW_COPY_SCRIPT, LIVE_VIEW_COPY_WORLD_ID } from './selection-copy';
import { TAKES_NO_TEXT_SCRIPT } from './text-target';

export type InputSinkDeps = {
  views: { remote: Pick<ViewManager['remote'], 'injectRemote'> };
  platform: string;
  log: Logger;
};

export function createInputSink({ views, platform, log }: InputSinkDeps) {
  async function inPage<T>(id: string, work: (page: Page) => Promise<T> | undefined): Promise<T | null> {
    let result: Promise<T> | undefined;
    try {
      views.remote.injectRemote(id, (page) => {
        result = work(page);
      });
      return (await result) ?? null;
    } catch (error) {
      log.warn('injeksi input jarak jauh gagal', { id, err: error });
      return null;
    }
  }

  const runInPage = (id: string, code: string) =>
    inPage(id, (page) => page.mainFrame?.runIsolated(LIVE_VIEW_COPY_WORLD_ID, code));

  return Object.freeze({
    /** False: nothing reached the page. */
    async inject(id: string, acts: readonly RemoteAct[], isWanted: () => boolean): Promise<boolean> {
      // The page's own key rules keep the application's shortcuts from it, and the core never runs an injected one.
      if (acts.some((act) => 'key' in act && remoteKeyEventBlocked(act, platform, false))) return false;
      if (acts.some(({ type }) => type === 'text') && (await runInPage(id, TAKES_NO_TEXT_SCRIPT)) === true)
        return false;
      // A lock may come while the host still fetches the focus.
      const isStillAllowed = () => isWanted() && views.remote.injectRemote(id, () => {});
      return (await inPage(id, (page) => page.remote.send(acts, isStillAllowed))) === true;
    },
    async copy(id: string): Promise<CopyOutcome> {
      return copyOutcome(await runInPage(id, LIVE_VIEW_COPY_SCRIPT));
    },
  });
}
