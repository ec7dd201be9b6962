// What the storage partitions get from the browser: news of the pages that are theirs, and blank pages.
import type { ReportError } from '../../events';
import type { ViewPlace } from '../../in-page/shell-views';
import type { StorageFolders } from '../../partition/storage-folders';
import type { Engine } from '../engine';
import type { ProtocolTarget } from '../protocol/protocol';
import type { RequestFilters } from '../shell/request-filters';
import { MARKER_COOKIE, type PartitionBrowser, type Target } from '../target';
import type { Arrivals } from './arrivals';

export type PartitionBrowserDeps = {
  engine: Engine;
  folders: Pick<StorageFolders, 'open'>;
  arrivals: Arrivals;
  requestFilters: Pick<RequestFilters, 'set'>;
  nextId: () => number;
  report: ReportError;
};

const NOWHERE: ViewPlace = { x: 0, y: 0, width: 1, height: 1, layer: 0, look: 'hidden', background: 'none' };

export type PartitionPages = ReturnType<typeof createPartitionBrowser>;

export function createPartitionBrowser(deps: PartitionBrowserDeps) {
  const { engine, folders, arrivals, requestFilters, nextId, report } = deps;
  const { shell } = engine;
  const targets = createGroups<Target>();
  const elements = createGroups<number>();

  function noteTarget(partition: string, target: Target) {
    target.onGone(targets.add(partition, target));
    // Lets a service worker say whose it is: see MARKER_COOKIE.
    const { name, url } = MARKER_COOKIE;
    if (target.kind === 'page') target.send('Network.setCookie', { name, url, value: encodeURIComponent(partition) });
  }

  const browser: PartitionBrowser = {
    setRequestsAsked(attribute, asked) {
      const filter = requestFilters.set(attribute, typeof asked === 'string' ? null : asked);
      shell
        .call('askAboutRequests', attribute, asked !== 'none', filter)
        .catch((error) => engine.isRunning && report(error));
    },
    async openKeeper(partition) {
      const id = nextId();
      const target = await new Promise<ProtocolTarget>((resolve, reject) => {
        arrivals.expect(id, resolve);
        shell.whenThere(() => {
          shell.call('createView', id, folders.open(partition), NOWHERE).catch(reject);
        });
      });
      const forgetElement = elements.add(partition, id);
      noteTarget(partition, target);
      return {
        id,
        target,
        async close() {
          arrivals.forget(id);
          forgetElement();
          await shell.call('removeView', id);
        },
      };
    },
    targets: targets.list,
    whenReady: () => new Promise((resolve) => shell.whenThere(resolve)),
    root: () => engine.protocol.root,
    async clearData(partition, kinds) {
      // Each time through an element of its own: the browser never answers one that closes meanwhile.
      const keeper = await browser.openKeeper(partition);
      await shell.call('clearViewData', keeper.id, kinds).finally(keeper.close);
    },
  };

  return Object.freeze({
    browser,
    hasPages: (partition: string) => elements.list(partition).length > 0,
    noteTarget,
    /** A view's. The answer forgets it. */
    noteElement: elements.add,
  });
}

function createGroups<Item>() {
  const groups = new Map<string, Set<Item>>();
  return {
    add(name: string, item: Item) {
      const group = groups.get(name) ?? new Set();
      groups.set(name, group.add(item));
      return () => void group.delete(item);
    },
    list: (name: string): Item[] => [...(groups.get(name) ?? [])],
  };
}
