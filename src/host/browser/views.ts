// All embedded pages: their elements in the shell page, and the browser's targets behind them.
import type {
  GoneReason,
  Images,
  OpenWindowAnswer,
  Page,
  PageSettings,
  Rectangle,
  Session,
  View,
  Window,
  WindowOptions,
} from '../api';
import type { ReportError } from '../events';
import type { PermissionAsked, PopupAsked, ViewEvent, ViewPlace } from '../in-page/shell-views';
import { watchPartitionWorkers } from '../partition/partition-workers';
import type { Engine, TargetFact } from './engine';
import type { CallRule } from './media/call-rule';
import { createCasts } from './media/casts';
import { serveDisplayMedia } from './media/display-media';
import { createMediaRights } from './media/media-rights';
import type { Screens } from './media/screens';
import type { FirstScripts } from './page/first-scripts';
import type { WatchedPage } from './page/hang-watch';
import { createPage, type HostPage, type PageDeps } from './page/page';
import type { ShellKey } from './page/page-keys';
import type { ProtocolTarget } from './protocol/protocol';
import type { RequestFilters } from './shell/request-filters';
import { answerShell, type ShellQuestion } from './shell/shell-answers';
import { MARKER_COOKIE, type PartitionBrowser, type Partitions, type Target } from './target';
import type { MinimizedPainting } from './window/minimized-painting';

export type ViewsDeps = {
  engine: Engine;
  partitions: () => Partitions;
  scripts: FirstScripts;
  images: Images;
  screens: Pick<Screens, 'cast'>;
  requestFilters: Pick<RequestFilters, 'set'>;
  schemes: ReadonlySet<string>;
  findScript: () => string;
  commonUserAgent: () => string;
  browserFacts: PageDeps['browserFacts'];
  colourScheme: () => 'light' | 'dark';
  processIds: PageDeps['processIds'];
  focusTracker: PageDeps['focusTracker'];
  loans: PageDeps['loans'];
  callRule: CallRule;
  developerTools: PageDeps['developerTools'];
  minimizedPainting: MinimizedPainting;
  nextId: () => number;
  /** A popup's window, made around the page that `createPage` answers. */
  openPopup: (options: WindowOptions, createPage: (settings: PageSettings) => HostView) => Window;
  onPageCreated: (page: Page) => void;
  onPageRemoved: (page: Page) => void;
  onPageProcessGone: (event: { page: Page; reason: GoneReason; exitCode: number }) => void;
  onDragRegions: PageDeps['onDragRegions'];
  onInput: PageDeps['onInput'];
  onKeyTold: PageDeps['onKeyTold'];
  onClickTold: PageDeps['onClickTold'];
  report: ReportError;
};
/** Where a window shows a view. */
export type Stage = Pick<ViewPlace, 'layer' | 'corner'> & {
  isShown: boolean;
  offset?: { x: number; y: number };
  isPainting?: boolean;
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

const FULLSCREEN_LAYER = 900_000;
const ADDRESS_MARK = /^about:blank#view-(\d+)$/;

export function createViews(deps: ViewsDeps) {
  const { engine, partitions, screens, nextId, report } = deps;
  const { shell } = engine;
  const mediaRights = createMediaRights({ setShellRight: engine.setShellRight, report });
  const views = new Map<number, HostView>();
  const keepers = new Map<number, (target: ProtocolTarget) => void>();
  const elementsOf = new Map<string, Set<number>>(); // by partition
  const offUdp = new Set<string>(); // partitions whose pages were last told to keep their calls off UDP
  const arrivals = new Map<number, () => void>(); // of elements that have no page yet
  const liveTargets = new Map<string, Set<Target>>();
  const attached = new Set<string>();
  const byTarget = new Map<string, HostPage>(); // popups only
  const popupTargets = new Map<string, Set<string>>(); // of popups that scripts have opened: their ids, by the opener's

  const targetIdOf = (page: Page) => views.get(page.id)?.host.target?.id ?? null;
  const casts = createCasts({
    protocol: () => engine.protocol,
    targetIdOf,
    keepPainting: (page) => views.get(page.id)?.view.holdRealSize() ?? (() => {}),
  });

  const remember = <T>(map: Map<string, Set<T>>, partition: string, item: T) => {
    const known = map.get(partition) ?? new Set();
    map.set(partition, known.add(item));
    return () => known.delete(item);
  };

  function noteTarget(partition: string, target: Target) {
    const forget = remember(liveTargets, partition, target);
    target.onGone(forget);
    // Lets a service worker say whose it is: see MARKER_COOKIE.
    const { name, url } = MARKER_COOKIE;
    if (target.kind === 'page') target.send('Network.setCookie', { name, url, value: encodeURIComponent(partition) });
  }

  /** `put` brings the element into the page where that is not done at once; `bring` says where it stands by then. */
  function createView(
    settings: PageSettings,
    put?: (made: HostView, bring: () => ViewPlace) => Promise<unknown>,
  ): HostView {
    const id = nextId();
    const { partition } = settings;
    const session: Session = partitions().session(partition);
    let bounds: Rectangle = { x: 0, y: 0, width: 800, height: 600 };
    let isVisible = false;
    let background = settings.background ?? 'transparent';
    let stage: Stage | null = null;
    let isFullscreen = false;
    let isHung = false;
    const holds = new Set<{ restsWhenMinimized: boolean }>();
    let lastPlace = '';
    let hasElement = false;
    let isElementOffUdp = false;
    let latestElement = 0;

    /** `put` settles when the browser has made the element's page. */
    function makeElement(isOffUdp: boolean, put: () => Promise<unknown>) {
      isElementOffUdp = isOffUdp;
      hasElement = false;
      const turn = ++latestElement;
      const isWanted = () => turn === latestElement && !host.page.isDestroyed;
      const fail = (error: unknown) => {
        if (!isWanted()) return;
        report(error);
        host.noteExit('launch-failed');
      };
      deps.callRule.make(isOffUdp, async () => void (isWanted() && (await put())), fail);
    }
    const makeOwnElement = () =>
      makeElement(offUdp.has(partition), () => {
        const isThere = new Promise<void>((resolve) => arrivals.set(id, resolve));
        return Promise.all([shell.call('createView', id, partitions().openStorage(partition), bring()), isThere]);
      });
    function bring(): ViewPlace {
      const place = resolvePlace();
      lastPlace = JSON.stringify(place);
      hasElement = true;
      return place;
    }

    const isWorkedIn = () => [...holds].some(({ restsWhenMinimized }) => !restsWhenMinimized);
    const resolvePlace = (): ViewPlace => {
      const isShown = isVisible && stage?.isShown;
      const isPainting = holds.size > 0 || (isVisible && stage?.isPainting === true);
      const { x, y, width, height } = bounds;
      const { x: left, y: top } = stage?.offset ?? { x: 0, y: 0 };
      return {
        x: x + left,
        y: y + top,
        width,
        height,
        background,
        corner: stage?.corner,
        layer: isFullscreen && isShown ? FULLSCREEN_LAYER : (stage?.layer ?? 0),
        look: isShown ? 'shown' : isWorkedIn() ? 'working' : isPainting ? 'painting' : 'hidden',
        isDeaf: isHung,
      };
    };
    const isShown = () => resolvePlace().look === 'shown';
    const update = () => {
      const place = resolvePlace();
      const text = JSON.stringify(place);
      if (text === lastPlace || !hasElement || host.page.isDestroyed) return;
      lastPlace = text;
      shell.call('placeView', id, place);
    };
    const updateHolds = () => {
      update();
      deps.minimizedPainting.set(host.focus, isWorkedIn() && !host.page.isDestroyed);
    };
    const holdRealSize: View['holdRealSize'] = ({ restsWhenMinimized = false } = {}) => {
      const hold = { restsWhenMinimized };
      holds.add(hold);
      updateHolds();
      return () => void (holds.delete(hold) && updateHolds());
    };

    const host = createPage({
      ...deps,
      id,
      settings,
      session,
      setup: partitions().setup(partition),
      shell,
      protocol: () => engine.protocol,
      routeFailure: (address) => partitions().loadFailure(partition, address),
      keepPainting: () => holdRealSize({ restsWhenMinimized: true }),
      isShown,
      isBeingCaptured: (): boolean => casts.has(host.page),
      onRemoved(page) {
        views.delete(id);
        arrivals.get(id)?.();
        updateHolds();
        elementsOf.get(partition)?.delete(id);
        deps.onPageRemoved(page);
      },
      removeElement: () => void shell.call('removeView', id),
      replaceElement() {
        arrivals.get(id)?.();
        shell.call('removeView', id);
        makeOwnElement();
      },
      setCallsOffUdp(on) {
        if (on) offUdp.add(partition);
        else offUdp.delete(partition);
        return on === isElementOffUdp;
      },
      onProcessGone: deps.onPageProcessGone,
    });
    serveDisplayMedia({ page: host.page, casts, screens, ask: (message) => partitions().askCapture(message) });
    const setHung = (on: boolean) => {
      isHung = on;
      update();
    };
    host.page.onProcessGone(() => setHung(false));
    host.page.onCommitted(() => setHung(false));
    host.page.onFullscreenEntered(() => {
      isFullscreen = true;
      update();
    });
    host.page.onFullscreenLeft(() => {
      isFullscreen = false;
      update();
    });
    const view: View = Object.freeze({
      id,
      page: host.page,
      get bounds() {
        return bounds;
      },
      get isVisible() {
        return isVisible;
      },
      setBounds(next: Rectangle) {
        bounds = Object.freeze({ x: next.x, y: next.y, width: next.width, height: next.height });
        update();
      },
      setVisible(on: boolean) {
        isVisible = on;
        update();
      },
      setBackground(colour: string) {
        background = colour;
        update();
      },
      holdRealSize,
    });
    const made: HostView = {
      view,
      host,
      setStage(next) {
        stage = next;
        update();
      },
      isShown,
      setHung,
    };
    views.set(id, made);
    remember(elementsOf, partition, id);
    deps.onPageCreated(host.page);
    shell.whenThere(() => {
      if (put) makeElement(offUdp.has(partition), () => put(made, bring));
      else makeOwnElement();
    });
    return made;
  }

  async function takeTarget({ targetId, url, openerId }: TargetFact) {
    const id = Number(url.match(ADDRESS_MARK)?.[1]);
    const isPopup = openerId !== undefined;
    byTarget.get(targetId)?.noteAddress(url);
    if (attached.has(targetId) || !(isPopup || views.has(id) || keepers.has(id))) return;
    attached.add(targetId);
    if (isPopup) {
      remember(popupTargets, openerId, targetId);
      return;
    }
    const target = await engine.protocol.attach(targetId, 'page');
    arrivals.get(id)?.();
    arrivals.delete(id);
    const view = views.get(id);
    if (!view) return keepers.get(id)?.(target);
    noteTarget(view.view.page.settings.partition, target);
    await view.host.attach(target).catch((error) => {
      if (!target.isGone) throw error;
    });
  }

  /** Only now: the browser may still tell of a target whose page has gone, and it must not count as a new one. */
  function forgetTarget(targetId: string) {
    attached.delete(targetId);
    popupTargets.delete(targetId);
    for (const waiting of popupTargets.values()) waiting.delete(targetId);
  }

  async function answerPopup({ view: openerId, ask, address, disposition, width, height }: PopupAsked) {
    const opener = views.get(openerId);
    const isDialog = disposition === 'new_popup';
    const openerTarget = opener?.host.target?.id ?? '';
    const answer: OpenWindowAnswer = opener?.host.mayOpenWindow.put({ address, isDialog }) ?? { isAllowed: false };
    opener?.host.noteWindowAnswer(address, answer.isAllowed);
    // The browser tells of a popup's target before it asks. A link that a person opens with the middle button, or with a
    // key held down, brings none that could be told from others: it gets a page that has nothing to do with the opener.
    const waiting = popupTargets.get(openerTarget);
    const [targetId] = waiting ?? [];
    if (targetId !== undefined) waiting?.delete(targetId);
    if (!opener || opener.view.page.isDestroyed || !answer.isAllowed) return shell.call('refusePopup', ask);
    const { settings } = opener.view.page;
    const openerPartition = settings.partition;
    const options: WindowOptions = {
      ...answer.window,
      kind: 'popup',
      page: answer.window.page ?? { ...settings, firstScript: 'popup-page' },
      // The site knows how much room its dialog needs.
      contentSize: width > 0 && height > 0 ? { width, height } : answer.window.contentSize,
    };
    const window = deps.openPopup(options, (asked) => {
      const own = { ...asked, partition: openerPartition };
      if (targetId === undefined) return createView(own);
      return createView(own, (popup, bring) => {
        const attach = async () => {
          const target = await engine.protocol.attach(targetId, 'page');
          noteTarget(openerPartition, target);
          byTarget.set(targetId, popup.host);
          target.onGone(() => byTarget.delete(targetId));
          popup.host
            .attach(target, { address, opener: opener.view.page.mainFrame })
            .catch((error) => target.isGone || report(error));
          // Only now does the popup answer; what was sent before comes first.
          await shell.call('attachPopup', ask, popup.view.id, partitions().openStorage(openerPartition), bring());
          // Closed by its opener before it had a place, which the browser does not tell.
          const { result } = await target.send('Runtime.evaluate', { expression: 'closed' });
          if (result.value === true) popup.host.destroy();
        };
        // The opener took it back, or went itself: then there is nothing to show.
        return attach().catch(() => popup.host.destroy());
      });
    });
    if (opener.host.hasRtcGuard()) window.page?.setRtcAddressPolicy('disable_non_proxied_udp');
    opener.host.events.windowOpened.emit({ window, opener: opener.view.page });
    if (targetId !== undefined) return;
    window.page?.load(address).catch(() => {}); // its events tell
    return shell.call('refusePopup', ask);
  }

  // A target that has gone meanwhile is no fault.
  engine.onTargetGone(({ targetId }) => forgetTarget(targetId));
  engine.onTarget((fact) => void takeTarget(fact).catch((error) => attached.has(fact.targetId) && report(error)));
  shell.on('popup', (asked: PopupAsked) => void answerPopup(asked).catch(report));
  shell.on('permission', ({ view, ask, permission, url }: PermissionAsked) => {
    const page = views.get(view)?.view.page;
    const answer = (isAllowed: boolean) => shell.call('answerPermission', ask, isAllowed).catch(() => {});
    if (!page) return void answer(false); // it has gone meanwhile
    partitions()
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
      if (asked.kind === 'request') return partitions().askRequest(page, asked);
      return partitions().askSocket(page.settings.partition, { page, url: asked.url, headers: asked.headers });
    };
    if (shell.target) answerShell(shell.target, decide, report);
  });
  shell.whenThere(() => {
    watchPartitionWorkers({
      protocol: engine.protocol,
      setupOf: (partition) => partitions().setup(partition),
      hasPages: (partition) => Boolean(elementsOf.get(partition)?.size),
      report,
    }).catch((error) => engine.isRunning && report(error));
  });
  shell.on('view', (event: ViewEvent) => {
    const host = views.get(event.view)?.host;
    if (!host) return;
    if (event.type === 'aborted' && event.isTopLevel) host.noteAbort(event);
    if (event.type === 'exit') host.noteExit(event.reason);
    if (event.type === 'audible') host.noteAudible(event.isAudible);
    if (event.type === 'unresponsive') host.events.unresponsive.emit();
    if (event.type === 'responsive') host.events.responsive.emit();
    if (event.type === 'close') host.destroy();
  });
  engine.onEnded(() => {
    for (const { host } of [...views.values()]) host.destroy();
  });

  const partitionBrowser: PartitionBrowser = {
    setRequestsAsked(attribute, asked) {
      const filter = deps.requestFilters.set(attribute, typeof asked === 'string' ? null : asked);
      shell
        .call('askAboutRequests', attribute, asked !== 'none', filter)
        .catch((error) => engine.isRunning && report(error));
    },
    async openKeeper(partition) {
      const id = nextId();
      const target = await new Promise<ProtocolTarget>((resolve, reject) => {
        keepers.set(id, resolve);
        shell.whenThere(() => {
          const place: ViewPlace = { x: 0, y: 0, width: 1, height: 1, layer: 0, look: 'hidden', background: 'none' };
          shell.call('createView', id, partitions().openStorage(partition), place).catch(reject);
        });
      });
      remember(elementsOf, partition, id);
      noteTarget(partition, target);
      return {
        id,
        target,
        async close() {
          keepers.delete(id);
          elementsOf.get(partition)?.delete(id);
          await shell.call('removeView', id);
        },
      };
    },
    targets: (partition) => [...(liveTargets.get(partition) ?? [])],
    whenReady: () => new Promise((resolve) => shell.whenThere(resolve)),
    root: () => engine.protocol.root,
    async clearData(partition, kinds) {
      // Each time through an element of its own: the browser never answers one that closes meanwhile.
      const keeper = await partitionBrowser.openKeeper(partition);
      await shell.call('clearViewData', keeper.id, kinds).finally(keeper.close);
    },
  };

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
    partitionBrowser,
  });
}
