// All embedded pages: their elements in the shell page, and where the windows show them.
import type { Page, PageSettings, View } from '../../api';
import type { ReportError } from '../../events';
import type { PermissionAsked, ViewEvent } from '../../in-page/shell-views';
import { watchPartitionWorkers } from '../../partition/partition-workers';
import type { StorageFolders } from '../../partition/storage-folders';
import type { Engine } from '../engine';
import type { CallRule } from '../media/call-rule';
import { createCasts } from '../media/casts';
import { serveDisplayMedia } from '../media/display-media';
import { createMediaRights } from '../media/media-rights';
import type { Screens } from '../media/screens';
import type { WatchedPage } from '../page/hang-watch';
import { type CommonPageDeps, createPage, type HostPage } from '../page/page';
import type { ShellKey } from '../page/page-keys';
import { answerShell, type ShellQuestion } from '../shell/shell-answers';
import type { Partitions } from '../target';
import type { MinimizedPainting } from '../window/minimized-painting';
import type { Arrivals } from './arrivals';
import type { PartitionPages } from './partition-browser';
import { type PopupsDeps, type PutElement, servePopups } from './popups';
import { createViewPlace, type Stage } from './view-place';

export type ViewsDeps = {
  engine: Engine;
  partitions: Partitions;
  folders: Pick<StorageFolders, 'open'>;
  arrivals: Arrivals;
  partitionPages: Omit<PartitionPages, 'browser'>;
  commonPageDeps: CommonPageDeps;
  screens: Pick<Screens, 'cast'>;
  callRule: CallRule;
  minimizedPainting: MinimizedPainting;
  nextId: () => number;
  openPopup: PopupsDeps['openWindow'];
  onPageCreated: (page: Page) => void;
  onPageRemoved: (page: Page) => void;
  report: ReportError;
};
export type HostView = {
  view: View;
  host: HostPage;
  /** Null: in no window, so it is hidden but lives on. */
  setStage(stage: Stage | null): void;
  isShown(): boolean;
  /** A page that does not answer. */
  setHung(on: boolean): void;
};
export type Views = ReturnType<typeof createViews>;

export function createViews(deps: ViewsDeps) {
  const { engine, partitions, folders, arrivals, partitionPages, screens, nextId, report } = deps;
  const { shell } = engine;
  const mediaRights = createMediaRights({ setShellRight: engine.setShellRight, report });
  const views = new Map<number, HostView>();
  const offUdp = new Set<string>(); // partitions whose pages were last told to keep their calls off UDP

  shell.whenThere(() => {
    watchPartitionWorkers({
      protocol: engine.protocol,
      setupOf: partitions.setup,
      hasPages: partitionPages.hasPages,
      firstScript: deps.commonPageDeps.scripts.serviceWorker,
      report,
    }).catch((error) => engine.isRunning && report(error));
  });

  const targetIdOf = (page: Page) => views.get(page.id)?.host.target?.id ?? null;
  const casts = createCasts({
    protocol: () => engine.protocol,
    targetIdOf,
    keepPainting: (page) => views.get(page.id)?.view.holdRealSize() ?? (() => {}),
  });

  /** `put` brings the element into the page where that is not done at once. */
  function createView(settings: PageSettings, put?: PutElement): HostView {
    const id = nextId();
    const { partition } = settings;
    const place = createViewPlace({
      background: settings.background,
      tell: (next) => void (host.page.isDestroyed || shell.call('placeView', id, next)),
      onWorkedIn: (on) => deps.minimizedPainting.set(host.focus, on && !host.page.isDestroyed),
    });
    const forgetElement = partitionPages.noteElement(partition, id);
    let isElementOffUdp = false;
    let latestElement = 0;

    /** `bring` settles when the browser has made the element's page. */
    function makeElement(bring: () => Promise<unknown>) {
      isElementOffUdp = offUdp.has(partition);
      place.end();
      const turn = ++latestElement;
      const isWanted = () => turn === latestElement && !host.page.isDestroyed;
      const fail = (error: unknown) => {
        if (!isWanted()) return;
        report(error);
        host.noteExit('launch-failed');
      };
      deps.callRule.make(isElementOffUdp, async () => void (isWanted() && (await bring())), fail);
    }
    const makeOwnElement = () =>
      makeElement(() => {
        const hasPage = arrivals.expect(id, (target) => {
          partitionPages.noteTarget(partition, target);
          return host.attach(target).catch((error) => (target.isGone ? null : Promise.reject(error)));
        });
        return Promise.all([shell.call('createView', id, folders.open(partition), place.begin()), hasPage]);
      });

    const host = createPage({
      common: deps.commonPageDeps,
      id,
      settings,
      session: partitions.session(partition),
      setup: partitions.setup(partition),
      shell,
      protocol: () => engine.protocol,
      routeFailure: (address) => partitions.loadFailure(partition, address),
      keepPainting: () => place.holdRealSize({ restsWhenMinimized: true }),
      isShown: place.isShown,
      onRemoved(page) {
        views.delete(id);
        arrivals.forget(id);
        deps.minimizedPainting.set(host.focus, false);
        forgetElement();
        deps.onPageRemoved(page);
      },
      removeElement: () => void shell.call('removeView', id),
      replaceElement() {
        arrivals.forget(id);
        shell.call('removeView', id);
        makeOwnElement();
      },
      setCallsOffUdp(on) {
        if (on) offUdp.add(partition);
        else offUdp.delete(partition);
        return on === isElementOffUdp;
      },
    });
    serveDisplayMedia({ page: host.page, casts, screens, ask: (message) => partitions.askCapture(message) });
    host.page.onProcessGone(() => place.setHung(false));
    host.page.onCommitted(() => place.setHung(false));
    host.page.onFullscreenEntered(() => place.setFullscreen(true));
    host.page.onFullscreenLeft(() => place.setFullscreen(false));
    const view: View = Object.freeze({
      id,
      page: host.page,
      get bounds() {
        return place.bounds;
      },
      get isVisible() {
        return place.isVisible;
      },
      setBounds: place.setBounds,
      setVisible: place.setVisible,
      setBackground: place.setBackground,
      holdRealSize: place.holdRealSize,
    });
    const { setStage, isShown, setHung } = place;
    const made: HostView = { view, host, setStage, isShown, setHung };
    views.set(id, made);
    deps.onPageCreated(host.page);
    shell.whenThere(() => {
      if (put) makeElement(() => put(made, place.begin));
      else makeOwnElement();
    });
    return made;
  }

  servePopups({
    engine,
    folders,
    findView: (id) => views.get(id),
    createView,
    openWindow: deps.openPopup,
    noteTarget: partitionPages.noteTarget,
    report,
  });
  shell.on('permission', ({ view, ask, permission, url }: PermissionAsked) => {
    const page = views.get(view)?.view.page;
    const answer = (isAllowed: boolean) => shell.call('answerPermission', ask, isAllowed).catch(() => {});
    if (!page) return void answer(false); // it has gone meanwhile
    partitions
      .askPermission(page.settings.partition, { page, permission, url, isMainFrame: true })
      .catch((error) => {
        report(error);
        return false;
      })
      .then((verdict) => (typeof verdict === 'boolean' ? answer(verdict) : mediaRights.allow(verdict, answer)));
  });
  shell.whenThere(() => {
    const decide = async (asked: ShellQuestion) => {
      const page = views.get(asked.view)?.view.page;
      if (!page) return {};
      if (asked.kind === 'request') return partitions.askRequest(page, asked);
      return partitions.askSocket(page.settings.partition, { page, url: asked.url, headers: asked.headers });
    };
    if (shell.target) answerShell(shell.target, decide, report);
  });
  shell.on('view', (event: ViewEvent) => {
    const host = views.get(event.view)?.host;
    if (!host) return;
    if (event.type === 'aborted' && event.isTopLevel) host.noteAbort(event);
    if (event.type === 'exit') host.noteExit(event.reason);
    if (event.type === 'audible') host.noteAudible(event.isAudible);
    if (event.type === 'strayPress' || event.type === 'strayRelease') host.noteStrayMouse(event.type, event);
    if (event.type === 'unresponsive') host.events.unresponsive.emit();
    if (event.type === 'responsive') host.events.responsive.emit();
    if (event.type === 'close') host.destroy();
  });
  engine.onEnded(() => {
    for (const { host } of [...views.values()]) host.destroy();
  });

  return Object.freeze({
    create: (settings: PageSettings) => createView(settings),
    find: (view: View) => views.get(view.id) ?? null,
    targetIdOf,
    noteShellKey: (page: Page, pressed: ShellKey) => views.get(page.id)?.host.noteKeyBeside(pressed),
    pretendFocus: (page: Page) => views.get(page.id)?.host.focus.pretend() ?? null,
    hasFocus: async (page: Page) => (await views.get(page.id)?.host.focus.ask()) ?? null,
    noteToolsClosed: (page: Page) => views.get(page.id)?.host.noteToolsClosed(),
    updateColourScheme() {
      for (const { host } of views.values()) host.updateColourScheme();
    },
    /** For those who look after hung pages. */
    watched: (): WatchedPage[] =>
      [...views.values()].map(({ host, isShown, setHung }) => ({
        target: host.target,
        isShown: isShown(),
        isWaiting: host.isWaiting(),
        report(isHung) {
          setHung(isHung);
          (isHung ? host.events.unresponsive : host.events.responsive).emit();
        },
      })),
  });
}
