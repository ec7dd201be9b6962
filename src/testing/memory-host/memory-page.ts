// A page in memory. It loads documents from a function, and `drive` does what a site or a person would do in it.
import type {
  ContextMenuFacts,
  FindResult,
  Frame,
  GoneReason,
  Image,
  InputNews,
  InputType,
  KeyPress,
  KeyRule,
  NavigationQuestion,
  OpenWindowAnswer,
  OpenWindowQuestion,
  Page,
  PageMessage,
  PageSettings,
  RemoteAct,
  Session,
  Window,
} from '../../host/api';
import { createEventSource, createQuestion, createVetoes, type ReportError } from '../../host/events';

const JPEG_WITHOUT_PIXELS = [0xff, 0xd8, 0xff, 0xd9];

/**
 * An `error` makes the load fail whatever else is set. A `url` replaces the address that was asked
 * for.
 */
export type MemoryDocument = { title?: string; url?: string; error?: { code: number; description: string } };
export type LoadDocument = (url: string, session: Session) => MemoryDocument | Promise<MemoryDocument>;

export type DebuggerCommand = { method: string; parameters: object; childSession?: string };

/**
 * The core holds the Page side; `drive` is the other end of the same object, and both work on the
 * same closed-over state.
 */
export type MemoryPage = Page & {
  readonly drive: {
    rtcPolicy(): string;
    remoteActs(): RemoteAct[];
    /** The page itself goes somewhere: by a link, unless it is told otherwise. */
    navigate(url: string, how?: Partial<Omit<NavigationQuestion, 'address'>>): Promise<boolean>;
    navigateInPage(url: string): void;
    /** The site sends the running navigation elsewhere; false when the core refuses. */
    redirect(url: string): boolean;
    openWindow(address: string, how?: 'tab' | 'dialog' | 'posted'): Window | null;
    message(name: string, ...words: unknown[]): void;
    request(name: string, ...words: unknown[]): Promise<unknown>;
    question(name: string, ...words: unknown[]): Promise<unknown>;
    /** What the core has sent to the page, in order. */
    readonly received: ReadonlyArray<{ name: string; payload: unknown }>;
    /** Styles that are in the current document. */
    readonly styles: ReadonlyMap<string, string>;
    /** Code that the core ran in the page, in order. */
    readonly ranCode: ReadonlyArray<{ code: string; world: number | null }>;
    answerCode(answer: (code: string, world: number | null) => unknown): void;
    /** What the core's debugger is told, in order. */
    readonly debuggerCommands: readonly DebuggerCommand[];
    /** The page's side of the debugger; it may throw. */
    answerDebugger(answer: (command: DebuggerCommand) => unknown): void;
    debuggerEvent(method: string, parameters: object, childSession?: string): void;
    loseDebugger(reason?: string): void;
    input(type: InputType, options?: Partial<InputNews>): void;
    key(press: Partial<KeyPress> & { key: string }): void;
    setTitle(title: string, isExplicit?: boolean): void;
    setIcons(addresses: readonly string[]): void;
    setAudible(on: boolean): void;
    setFullscreen(on: boolean): void;
    /** Whether the page's own handlers want to keep it open. */
    setObjecting(on: boolean): void;
    /** It no longer answers whether it would rather stay. */
    hang(): void;
    setTypedText(on: boolean): void;
    setPicture(picture: () => Image | Promise<Image>): void;
    contextMenu(facts: Partial<ContextMenuFacts>): void;
    findResult(result: FindResult): void;
    unresponsive(): void;
    responsive(): void;
    crash(reason?: GoneReason): void;
    readonly history: readonly string[];
  };
};

/**
 * What one page can't decide alone is passed in: which page has focus, how a window is made, and
 * who is told when the process ends.
 */
export type MemoryPageDeps = {
  id: number;
  settings: PageSettings;
  session: Session;
  loadDocument: LoadDocument;
  emptyImage: Image;
  report: ReportError;
  browserUserAgent(): string;
  openWindow(answer: OpenWindowAnswer & { isAllowed: true }, opener: Page, address: string): Window;
  takeFocus(page: Page): void;
  hasFocus(page: Page): boolean;
  onGone(page: Page, reason: GoneReason): void;
};

export function createMemoryPage(deps: MemoryPageDeps): MemoryPage {
  const { report, settings, session } = deps;
  const source = <T = void>() => createEventSource<T>(report);
  // The page exposes the `listen` half of these sources, while `go`, `drive` and a few page
  // methods call `emit`. A new event needs both ends wired.
  const events = {
    navigationStarted: source<{ url: string; isMainFrame: boolean; isSameDocument: boolean }>(),
    committed: source<{ url: string }>(),
    navigatedInPage: source<{ url: string; isMainFrame: boolean }>(),
    frameNavigated: source<{ frame: Frame }>(),
    documentReady: source(),
    loadingStarted: source(),
    loadingStopped: source(),
    loadFinished: source(),
    loadFailed: source<{ code: number; description: string; url: string; isMainFrame: boolean }>(),
    titleChanged: source<{ title: string; isExplicit: boolean }>(),
    iconsChanged: source<{ addresses: readonly string[] }>(),
    input: source<InputNews>(),
    keyPressed: source<KeyPress>(),
    focused: source(),
    audibleChanged: source<{ isAudible: boolean }>(),
    zoomAsked: source<'in' | 'out'>(),
    fullscreenEntered: source(),
    fullscreenLeft: source(),
    contextMenu: source<ContextMenuFacts>(),
    processGone: source<{ reason: GoneReason; exitCode: number }>(),
    unresponsive: source(),
    responsive: source(),
    firstScriptFailed: source<{ error: string }>(),
    destroyed: source(),
    findResult: source<FindResult>(),
    windowOpened: source<{ window: Window; opener: Page }>(),
    toolsOpened: source(),
    toolsClosed: source(),
    debuggerDetached: source<{ reason: string }>(),
    debuggerMessage: source<{ method: string; parameters: unknown; childSession?: string }>(),
  };
  const mayOpenWindow = createQuestion<OpenWindowQuestion, OpenWindowAnswer>({ isAllowed: false }, report);
  const mayStay = createQuestion<void, boolean>(false, report);
  const mayLeave = createQuestion<void, boolean | Promise<boolean>>(true, report);
  const mayNavigate = createVetoes<NavigationQuestion>(report);
  const mayRedirect = createVetoes<{ address: string; isMainFrame: boolean }>(report);

  // A message name can have many listeners, but a request or question name has one handler,
  // because somebody has to give the single answer.
  const listeners = new Map<string, Set<(message: PageMessage) => void>>();
  const requests = new Map<string, (message: PageMessage) => unknown>();
  const questions = new Map<string, (message: PageMessage) => unknown>();
  const received: Array<{ name: string; payload: unknown }> = [];
  const ranCode: Array<{ code: string; world: number | null }> = [];
  const styles = new Map<string, string>();
  const history: string[] = [];

  // Points at the current entry of `history`; -1 while nothing has been committed, which makes
  // both canGoBack and canGoForward false.
  let historyIndex = -1;
  // The number of the newest load. Raising it is how `go`, `stop` and `crash` make an older load
  // that is still waiting give up.
  let latestLoad = 0;
  // One counter serves frame ids, style keys and find requests, so their numbers don't repeat
  // within a page but may skip.
  let lastKey = 0;
  let state = {
    isDestroyed: false,
    isCrashed: false,
    isLoading: false,
    isAudible: false,
    isMuted: false,
    rtcPolicy: 'default',
    hasTools: false,
    isDebugged: false,
    isObjecting: false,
    isHanging: false,
    hasTypedText: false,
    url: '',
    title: '',
    userAgent: '',
    zoom: settings.zoom ?? 1,
    lastLocalInputAt: null as number | null,
  };
  // Puts a merged copy in place of the old object, so read `state.x` afresh each time; a reference
  // kept from before a change goes stale.
  const change = (news: Partial<typeof state>) => {
    state = { ...state, ...news };
  };
  let keyRules: readonly KeyRule[] = [];
  let answerCode: (code: string, world: number | null) => unknown = () => undefined;
  const remoteActs: RemoteAct[] = [];
  const debuggerCommands: DebuggerCommand[] = [];
  let answerDebugger: (command: DebuggerCommand) => unknown = () => ({});
  let picture: () => Image | Promise<Image> = () => deps.emptyImage;

  // Shared by detach and loseDebugger. The guard means that one attachment ends with one detached
  // event, whoever ends it first.
  function endDebugger(reason: string) {
    if (!state.isDebugged) return;
    change({ isDebugged: false });
    events.debuggerDetached.emit({ reason });
  }

  // Being async, it turns the throw into a rejection. The code is recorded before it is answered,
  // so `ranCode` also shows code whose answer throws.
  const runCode = async (code: string, world: number | null) => {
    if (state.isDestroyed || state.isCrashed) throw new Error('the page is gone');
    ranCode.push({ code, world });
    return answerCode(code, world);
  };

  // The getters read the live state, so a frame handed out earlier shows the address the page has
  // now, not the one it had then.
  function createFrame(): Frame {
    let isReplaced = false;
    events.committed.listen(() => {
      isReplaced = mainFrame !== frame;
    });
    const frame: Frame = {
      nodeId: `frame-${deps.id}-${++lastKey}`,
      parent: null,
      get page() {
        return page;
      },
      get url() {
        return state.url;
      },
      get origin() {
        return originOf(state.url);
      },
      processId: 10_000 + deps.id,
      get isDetached() {
        return isReplaced || state.isDestroyed;
      },
      get isDestroyed() {
        return state.isDestroyed;
      },
      framesBelow: [],
      run: (code) => runCode(code, null),
      runIsolated: (world, code) => runCode(code, world),
    };
    return frame;
  }
  let mainFrame: Frame | null = null;
  /** Also of a load that failed: that is the one to repeat. */
  let lastAddress = '';
  /** What waits for a page that ended before it was sent anywhere: only a reload gives it another element. */
  const heldBack: Array<() => void> = [];
  // True for a page whose process ended before any load or in-page move had set an address. `load`
  // waits in that state until `reload` lets it go on.
  const isStillborn = () => state.isCrashed && lastAddress === '';

  // The one path by which documents arrive: announce, ask the loader, commit, report ready, then
  // finished. A failed load rejects, but one that was overtaken, stopped or destroyed resolves
  // silently without committing.
  async function go(url: string, historyMove: 'push' | 'stay', { isAnnounced = false } = {}): Promise<void> {
    if (state.isDestroyed) return;
    const load = ++latestLoad;
    // Checked after each pause. If load 1 still waits when load 2 begins, latestLoad is 2, so load
    // 1 returns without touching the url, history or events of load 2.
    const isStale = () => load !== latestLoad || state.isDestroyed;
    // Set before the outcome is known, so that `reload` can repeat a load that fails.
    lastAddress = url;
    // Going somewhere is what brings a crashed page back to life.
    change({ isCrashed: false });
    // `drive.navigate` announces the start before it asks the vetoes; without the flag the
    // listeners would hear of it twice.
    if (!isAnnounced) events.navigationStarted.emit({ url, isMainFrame: true, isSameDocument: false });
    // A load that overtakes another finds isLoading already set, so the pair gives one
    // loadingStarted and, at the end, one loadingStopped.
    if (!state.isLoading) {
      change({ isLoading: true });
      events.loadingStarted.emit();
    }
    // The await defers even a document that is returned directly, so nothing is committed before
    // the caller gets its promise back.
    const document = await deps.loadDocument(url, session);
    if (isStale()) return;
    const stop = () => {
      change({ isLoading: false });
      events.loadingStopped.emit();
    };
    // Failing leaves the url, title, history and styles of the previous document in place, since
    // they change only below. loadFailed comes before loadingStopped.
    if (document.error) {
      events.loadFailed.emit({ ...document.error, url, isMainFrame: true });
      stop();
      throw new Error(document.error.description);
    }
    // The loader may answer with another address. That one goes into the history, while
    // lastAddress keeps the one asked for, so a reload asks for the original again.
    const finalUrl = document.url ?? url;
    styles.clear();
    if (historyMove === 'push') {
      // A new entry cuts off everything ahead of it: with [a, b, c] at index 0, pushing d gives
      // [a, d] and index 1. Too large a delete count is harmless to splice.
      history.splice(historyIndex + 1, history.length, finalUrl);
      historyIndex = history.length - 1;
    }
    // Changed before the events go out, so that a listener reading page.url or page.title sees the
    // new document.
    change({ url: finalUrl, title: document.title ?? '' });
    // The first commit makes the frame and later ones keep it, so its nodeId is stable. It must
    // exist before the events below, because frameNavigated hands it out.
    mainFrame ??= createFrame();
    events.committed.emit({ url: finalUrl });
    events.frameNavigated.emit({ frame: mainFrame });
    if (document.title) events.titleChanged.emit({ title: document.title, isExplicit: true });
    // Lets promise callbacks queued by the commit listeners run before the document is ready. They
    // may start another load, hence the check that follows.
    await Promise.resolve();
    if (isStale()) return;
    events.documentReady.emit();
    // A documentReady listener may itself navigate, stop, crash or destroy the page; loadFinished
    // must not follow then.
    if (isStale()) return;
    events.loadFinished.emit();
    stop();
  }
  // For callers that hand back no promise. The failure isn't lost, as loadFailed has been emitted
  // by then; the catch only prevents an unhandled rejection.
  const goQuietly = (url: string, historyMove: 'push' | 'stay') => void go(url, historyMove).catch(() => {});

  // Past either end the lookup gives undefined and nothing happens. The index moves at once,
  // before the document arrives, and 'stay' then keeps `go` from adding an entry.
  function moveInHistory(step: 1 | -1) {
    const url = history[historyIndex + step];
    if (url === undefined) return;
    historyIndex += step;
    goQuietly(url, 'stay');
  }

  // Can be called repeatedly, with one destroyed event. The state changes first, so listeners
  // already see isDestroyed, and a load still waiting finds itself stale.
  function destroy() {
    if (state.isDestroyed) return;
    change({ isDestroyed: true, isLoading: false, url: '', isAudible: false });
    events.destroyed.emit();
  }

  const messageOf = (words: unknown[]): PageMessage => ({
    arguments: words,
    page,
    frame: mainFrame,
    isTopFrame: true,
    url: state.url,
    origin: originOf(state.url),
  });
  // A later handler replaces an earlier one. The returned function removes only its own: if B has
  // replaced A, undoing A leaves B registered.
  const register = <T>(map: Map<string, T>, name: string, handler: T) => {
    map.set(name, handler);
    return () => {
      if (map.get(name) === handler) map.delete(name);
    };
  };

  const page: MemoryPage = {
    id: deps.id,
    settings,
    session,
    get isDestroyed() {
      return state.isDestroyed;
    },
    get isCrashed() {
      return state.isCrashed;
    },
    get isLoadingMainFrame() {
      return state.isLoading;
    },
    get isFocused() {
      return deps.hasFocus(page);
    },
    get mainFrame() {
      return state.isDestroyed ? null : mainFrame;
    },
    get url() {
      return state.url;
    },
    get title() {
      return state.title;
    },
    get canGoBack() {
      return historyIndex > 0;
    },
    get canGoForward() {
      return historyIndex < history.length - 1;
    },
    get isAudible() {
      return state.isAudible;
    },
    get isMuted() {
      return state.isMuted;
    },
    get zoom() {
      return state.zoom;
    },
    get userAgent() {
      // The page's own user agent wins, then the session's, then the browser's. It is worked out
      // on each read, so a later change to the session shows here too.
      return state.userAgent || session.userAgent || deps.browserUserAgent();
    },
    get hasOpenDeveloperTools() {
      return state.hasTools;
    },
    processId: 10_000 + deps.id,
    get lastLocalInputAt() {
      return state.lastLocalInputAt;
    },

    async load(address) {
      // Held until `reload` resolves it; the caller's promise stays pending for as long.
      if (isStillborn()) await new Promise<void>((resolve) => heldBack.push(resolve));
      await go(address, 'push');
    },
    reload() {
      if (isStillborn()) change({ isCrashed: false });
      // `splice(0)` empties the list as it hands it over, so each held load goes on once. They
      // resume after this method has returned, because a resolved promise continues later.
      for (const goOn of heldBack.splice(0)) goOn();
      // If the first load failed, the history is still empty, and the repeat must push or a
      // success would leave the page without an entry.
      if (lastAddress) goQuietly(lastAddress, history.length > 0 ? 'stay' : 'push');
    },
    stop() {
      if (!state.isLoading) return;
      // Makes the running load stale. It then ends without events of its own, which is why
      // loadingStopped is emitted here.
      latestLoad++;
      change({ isLoading: false });
      events.loadingStopped.emit();
    },
    goBack: () => moveInHistory(-1),
    goForward: () => moveInHistory(1),
    close(options) {
      // Applies only with askPage. A hanging page gives no answer and stays open; an objecting one
      // stays when the mayStay answer is true. Without askPage the page is destroyed regardless.
      if (options?.askPage && (state.isHanging || (state.isObjecting && mayStay.put()))) return;
      destroy();
    },
    endProcess() {
      page.drive.crash('killed');
    },
    holdsTypedText: async () => state.hasTypedText,
    focus() {
      // Focus isn't part of this page's state: it is read through hasFocus and moved through
      // takeFocus, so a page that already has it emits nothing.
      if (state.isDestroyed || deps.hasFocus(page)) return;
      deps.takeFocus(page);
      events.focused.emit();
    },
    whenFocused: async () => {},
    setMuted: (isMuted) => change({ isMuted }),
    setUserAgent: (userAgent) => change({ userAgent }),
    setZoom: (zoom) => change({ zoom }),
    // Gives a request number only. Results come when a test calls `drive.findResult`.
    find: () => ++lastKey,
    stopFind() {},
    onFindResult: events.findResult.listen,
    edit() {},
    replaceMisspelling() {},
    async copyImage() {},
    async download() {},
    openDeveloperTools() {
      change({ hasTools: true });
      events.toolsOpened.emit();
    },
    toggleDeveloperTools() {
      change({ hasTools: !state.hasTools });
      // The event is chosen after the change, so it tells the new state.
      (state.hasTools ? events.toolsOpened : events.toolsClosed).emit();
    },
    onDeveloperToolsOpened: events.toolsOpened.listen,
    onDeveloperToolsClosed: events.toolsClosed.listen,
    // A style lasts until it is removed or the next document commits, when `go` clears the map. An
    // in-page move keeps it.
    async insertStyle(css) {
      const key = `style-${++lastKey}`;
      styles.set(key, css);
      return key;
    },
    async removeStyle(key) {
      styles.delete(key);
    },
    capture: async () => picture(),
    // An empty picture gives no bytes and any other gives the same four, so a test can tell the
    // two apart by length.
    captureJpeg: async () => new Uint8Array((await picture()).isEmpty ? [] : JPEG_WITHOUT_PIXELS),
    setRtcAddressPolicy: (rtcPolicy) => change({ rtcPolicy }),

    mayOpenWindow: mayOpenWindow.ask,
    mayLoadWindow() {}, // nothing loads before it is asked about
    onWindowOpened: events.windowOpened.listen,
    mayNavigate: mayNavigate.ask,
    mayRedirect: mayRedirect.ask,
    mayStay: mayStay.ask,
    mayLeave: mayLeave.ask,
    setKeyRules(rules) {
      keyRules = rules;
    },
    onKeyPressed: events.keyPressed.listen,
    onNavigationStarted: events.navigationStarted.listen,
    onCommitted: events.committed.listen,
    onNavigatedInPage: events.navigatedInPage.listen,
    onFrameNavigated: events.frameNavigated.listen,
    onDocumentReady: events.documentReady.listen,
    onLoadingStarted: events.loadingStarted.listen,
    onLoadingStopped: events.loadingStopped.listen,
    onLoadFinished: events.loadFinished.listen,
    onLoadFailed: events.loadFailed.listen,
    onTitleChanged: events.titleChanged.listen,
    onIconsChanged: events.iconsChanged.listen,
    onInput: events.input.listen,
    onFocused: events.focused.listen,
    onAudibleChanged: events.audibleChanged.listen,
    onZoomAsked: events.zoomAsked.listen,
    onFullscreenEntered: events.fullscreenEntered.listen,
    onFullscreenLeft: events.fullscreenLeft.listen,
    onContextMenu: events.contextMenu.listen,
    onProcessGone: events.processGone.listen,
    onUnresponsive: events.unresponsive.listen,
    onResponsive: events.responsive.listen,
    onFirstScriptFailed: events.firstScriptFailed.listen,
    onDestroyed: events.destroyed.listen,

    send(name, payload) {
      // Dropped without an error once the page is gone. The clone keeps later changes to the
      // payload out of the record, and throws on what can't be cloned, such as a function.
      if (!state.isDestroyed && !state.isCrashed) received.push({ name, payload: structuredClone(payload) });
    },
    onMessage(name, listener) {
      const known = listeners.get(name) ?? new Set();
      // The set holds a listener once even if it is added twice, so a single undo removes it.
      listeners.set(name, known.add(listener));
      return () => known.delete(listener);
    },
    handleRequest: (name, handler) => register(requests, name, handler),
    handleQuestion: (name, handler) => register(questions, name, handler),

    debugger: {
      async attach() {
        // Asked before the state changes: if the answer throws, attach rejects and the page stays
        // unattached. This command isn't put into debuggerCommands.
        await answerDebugger({ method: 'attach', parameters: {} });
        change({ isDebugged: true });
      },
      detach: () => endDebugger('detached'),
      get isAttached() {
        return state.isDebugged;
      },
      onDetached: events.debuggerDetached.listen,
      async send(method, parameters = {}, childSession) {
        if (!state.isDebugged) throw new Error('the debugger is not attached');
        // The childSession key is left out when undefined, so that a recorded command can be
        // compared with a plain { method, parameters }.
        const command = { method, parameters, ...(childSession !== undefined && { childSession }) };
        debuggerCommands.push(command);
        return answerDebugger(command);
      },
      onMessage: events.debuggerMessage.listen,
    },
    insertText: async () => deps.hasFocus(page),
    sendInput: async () => deps.hasFocus(page),
    remote: {
      async send(acts, isWanted = () => true) {
        // isWanted is asked once for the whole batch, so either all the acts are recorded or none.
        if (page.isDestroyed || !isWanted()) return false;
        remoteActs.push(...acts);
        return true;
      },
      end() {},
    },

    drive: {
      rtcPolicy: () => state.rtcPolicy,
      remoteActs: () => [...remoteActs],
      // True means that the navigation was let through, not that it loaded: a failed load is
      // swallowed here and shows in loadFailed.
      async navigate(url, how = {}) {
        events.navigationStarted.emit({ url, isMainFrame: true, isSameDocument: false });
        const isWeb = /^https?:/.test(url);
        const question: NavigationQuestion = {
          address: url,
          isMainFrame: true,
          initiator: mainFrame,
          by: 'link',
          isPosted: false,
          ...how,
        };
        // The vetoes are asked first, so they also see addresses outside http and https, such as
        // mailto:, which then go no further.
        if (!mayNavigate.isAllowed(question) || !isWeb) return false;
        // mayLeave is put only when the page objects; a false answer keeps the current document.
        if (state.isObjecting && !(await mayLeave.putSlowly())) return false;
        await go(url, 'push', { isAnnounced: true }).catch(() => {});
        return true;
      },
      // No veto is asked and no document loaded: title and styles stay and committed isn't
      // emitted. The address still becomes a history entry and the one that `reload` uses.
      navigateInPage(url) {
        events.navigationStarted.emit({ url, isMainFrame: true, isSameDocument: true });
        history.splice(historyIndex + 1, history.length, url);
        historyIndex = history.length - 1;
        lastAddress = url;
        change({ url });
        events.navigatedInPage.emit({ url, isMainFrame: true });
      },
      redirect: (url) => mayRedirect.isAllowed({ address: url, isMainFrame: true }),
      openWindow(address, how = 'tab') {
        const answer = mayOpenWindow.put({ address, isDialog: how === 'dialog', isPosted: how === 'posted' });
        if (!answer.isAllowed) return null;
        // The window is made only after a yes, and windowOpened goes out before the caller gets
        // the window.
        const window = deps.openWindow(answer, page, address);
        events.windowOpened.emit({ window, opener: page });
        return window;
      },
      message(name, ...words) {
        // Loops over a copy, so that listeners may come and go while it runs. Each gets its own
        // clone of the words and can't alter what the next one sees, and one that throws is
        // reported without stopping the rest.
        for (const listener of [...(listeners.get(name) ?? [])]) {
          try {
            listener(messageOf(structuredClone(words)));
          } catch (error) {
            report(error);
          }
        }
      },
      // Here the page learns of trouble: a missing handler or one that throws rejects. Words and
      // answer are both cloned, so the two sides share no objects.
      async request(name, ...words) {
        const handler = requests.get(name);
        if (!handler) throw new Error(`No handler registered for '${name}'`);
        return structuredClone(await handler(messageOf(structuredClone(words))));
      },
      async question(name, ...words) {
        try {
          // Unlike `request`, this does not reject: no handler, an undefined answer and a failure
          // all come back as null, the last also reported.
          return structuredClone((await questions.get(name)?.(messageOf(structuredClone(words)))) ?? null);
        } catch (error) {
          report(error);
          return null;
        }
      },
      received,
      styles,
      ranCode,
      answerCode(answer) {
        answerCode = answer;
      },
      debuggerCommands,
      answerDebugger(answer) {
        answerDebugger = answer;
      },
      debuggerEvent: (method, parameters, childSession) =>
        events.debuggerMessage.emit({ method, parameters, childSession }),
      loseDebugger: (reason = 'target closed') => endDebugger(reason),
      input(type, options) {
        // Injected input doesn't count as a person's, so it leaves lastLocalInputAt alone.
        if (!options?.isInjected) change({ lastLocalInputAt: Date.now() });
        events.input.emit({ type, isRepeat: false, isInjected: false, ...options });
      },
      key(press) {
        const modifiers = press.modifiers ?? [];
        // The first matching rule wins. The pressed key is lowercased, so a rule's `key` must be
        // lowercase. Modifiers must match exactly, in any order: a rule for one modifier fails on
        // a press with two, because 1 is not 2.
        const rule = keyRules.find(
          ({ key, code, modifiers: wanted }) =>
            (key === undefined || key === press.key.toLowerCase()) &&
            (code === undefined || code === press.code) &&
            wanted.length === modifiers.length &&
            wanted.every((modifier) => modifiers.includes(modifier)),
        );
        const facts = { type: 'down', code: '', isRepeat: false, isInjected: false, ...press, modifiers } as const;
        // Emitted with or without a rule; when none matches, isKept is false and ruleId undefined.
        events.keyPressed.emit({ ...facts, isKept: rule?.isKept ?? false, ruleId: rule?.id });
      },
      setTitle(title, isExplicit = true) {
        change({ title });
        events.titleChanged.emit({ title, isExplicit });
      },
      setIcons: (addresses) => events.iconsChanged.emit({ addresses }),
      setAudible(isAudible) {
        change({ isAudible });
        events.audibleChanged.emit({ isAudible });
      },
      setObjecting: (isObjecting) => change({ isObjecting }),
      hang: () => change({ isHanging: true }),
      setTypedText: (hasTypedText) => change({ hasTypedText }),
      setFullscreen: (on) => (on ? events.fullscreenEntered : events.fullscreenLeft).emit(),
      setPicture(next) {
        picture = next;
      },
      contextMenu(facts) {
        // The facts are spread over this whole object, so a test that passes `can` has to give it
        // in full.
        const can = { undo: false, redo: false, cut: false, copy: false, paste: false, delete: false, selectAll: true };
        events.contextMenu.emit({
          x: 0,
          y: 0,
          pageUrl: state.url,
          linkUrl: '',
          sourceUrl: '',
          mediaType: 'none',
          hasImage: false,
          misspelledWord: '',
          suggestions: [],
          selection: '',
          isEditable: false,
          can,
          ...facts,
        });
      },
      findResult: (result) => events.findResult.emit(result),
      unresponsive: () => events.unresponsive.emit(),
      responsive: () => events.responsive.emit(),
      // Works once until a load or reload revives the page. Raising latestLoad abandons a running
      // load, and loading ends here without loadingStopped: processGone is the signal. The host's
      // onGone comes after the page's own listeners.
      crash(reason = 'crashed') {
        if (state.isDestroyed || state.isCrashed) return;
        latestLoad++;
        change({ isCrashed: true, isLoading: false, isAudible: false });
        events.processGone.emit({ reason, exitCode: reason === 'clean-exit' ? 0 : 1 });
        deps.onGone(page, reason);
      },
      history,
    },
  };
  return page;
}

/**
 * Gives the text 'null' for what can't be parsed, the same as URL itself gives for an opaque
 * origin such as that of about:blank.
 */
function originOf(url: string): string {
  return URL.canParse(url) ? new URL(url).origin : 'null';
}
