// Many commands for a partition need a live page in it. This finds one, or keeps a blank one for a while.
import type { PartitionBrowser, Target } from '../browser/target';

export type LivePage = ReturnType<typeof createLivePage>;

const KEEP_MS = 10_000;

export function createLivePage({ partition, browser }: { partition: string; browser: PartitionBrowser }) {
  type Keeper = Awaited<ReturnType<PartitionBrowser['openKeeper']>>;
  const pages = new Set<Target>();
  let keeper: Promise<Keeper> | null = null;
  let closingTimer: NodeJS.Timeout | null = null;

  function keepOpen() {
    if (closingTimer) clearTimeout(closingTimer);
    closingTimer = null;
  }

  async function find(): Promise<Target> {
    await browser.whenReady();
    for (const page of pages) if (!page.isGone) return page;
    keepOpen();
    keeper ??= browser.openKeeper(partition);
    const opened = keeper;
    try {
      const { target } = await opened;
      if (!target.isGone) return target;
    } catch (error) {
      if (keeper === opened) keeper = null;
      throw error;
    }
    if (keeper === opened) keeper = null;
    return find();
  }

  async function closeKeeper() {
    keepOpen();
    const opened = keeper;
    keeper = null;
    await (await opened?.catch(() => null))?.close();
  }

  return Object.freeze({
    add(page: Target) {
      pages.add(page);
      page.onGone(() => pages.delete(page));
    },
    /** A page of the site may run and change what the partition holds. */
    isInUse: () => pages.size > 0,
    closeKeeper,
    async use<Result>(work: (page: Target) => Promise<Result>): Promise<Result> {
      const page = await find();
      try {
        return await work(page);
      } catch (error) {
        if (!page.isGone) throw error;
        return await work(await find()); // it closed under the command
      } finally {
        // Whoever needed no blank page does not keep it any longer: a page of the site is asked for as long as it is used.
        if (keeper) closingTimer ??= setTimeout(() => void closeKeeper().catch(() => {}), KEEP_MS).unref();
      }
    },
  });
}
