// A storage partition in memory: cookies, routes and questions behave like the real one's; nothing reaches a disk.
import type {
  CaptureChoice,
  CaptureQuestion,
  Cookie,
  CookieCause,
  Download,
  Headers,
  Page,
  PermissionQuestion,
  ProxyRoute,
  Region,
  RequestFacts,
  SchemeRequest,
  SchemeResponse,
  Session,
} from '../../host/api';
import { createEventSource, createQuestion, type ReportError } from '../../host/events';

export type MemorySession = Session & {
  /** What a test asks the partition to go through. */
  readonly drive: {
    serveScheme(request: SchemeRequest): Promise<SchemeResponse | null>;
    request(facts: Partial<RequestFacts> & { url: string }): Promise<{ isCancelled: boolean; redirectUrl?: string }>;
    home(): string | null;
    region(): Region;
    askPermission(question: PermissionQuestion): Promise<boolean>;
    checkPermission(question: PermissionQuestion): boolean;
    askCapture(question: CaptureQuestion): Promise<CaptureChoice | null>;
    loseProxy(): void;
    startDownload(download: MemoryDownload, page: Page | null): void;
    /** What the core asked for, in order: "clearStorage", "flushStorage", "setProxy"… */
    readonly calls: string[];
    readonly route: ProxyRoute;
    failNext(operation: string, error: Error): void;
  };
};

/**
 * Filler under `drive.request`, so that a test names only the facts it cares about.
 */
const PLAIN_REQUEST: RequestFacts = {
  id: '1',
  url: 'https://site.example/',
  method: 'GET',
  type: 'xhr',
  initiator: null,
  referrer: '',
  page: null,
  frame: null,
};

export function createMemorySession(
  partition: string,
  storageFolder: string | null,
  report: ReportError,
): MemorySession {
  const cookies = new Map<string, Cookie>();
  const cookieChanged = createEventSource<{ cookie: Cookie; cause: CookieCause; isRemoved: boolean }>(report);
  const schemes = new Map<string, (request: SchemeRequest) => Promise<SchemeResponse> | SchemeResponse>();
  // The answer type is taken from the Session's own handler, so it follows the interface. The `&
  // {}` strips null and undefined, which ReturnType wouldn't accept.
  const beforeRequest = createQuestion<RequestFacts, ReturnType<Parameters<Session['beforeRequest']>[0] & {}>>(
    {},
    report,
  );
  const beforeSendHeaders = createQuestion<
    RequestFacts & { headers: Headers },
    ReturnType<Parameters<Session['beforeSendHeaders']>[0] & {}>
  >({}, report);
  const headersReceived = createQuestion<never, never>({} as never, report);
  const proxyDown = createEventSource(report);
  const permissionAsked = createQuestion<PermissionQuestion, boolean | Promise<boolean>>(false, report);
  const permissionChecked = createQuestion<PermissionQuestion, boolean>(false, report);
  const captureAsked = createQuestion<CaptureQuestion, CaptureChoice | null | Promise<CaptureChoice | null>>(
    null,
    report,
  );
  const downloadStarted = createQuestion<{ download: Download; page: Page | null }, void>(undefined, report);
  // Failures waiting for their operation, keyed by the same names that go into `calls`.
  const failures = new Map<string, Error>();
  const calls: string[] = [];
  let route: ProxyRoute = { mode: 'system' };
  let userAgent = '';
  let home: string | null = null;
  let siteLanguages: readonly string[] = [];
  let region: Region = { timeZone: null, languages: [] };

  // A partition called 'persist:work' reports the storage folder as its path, while 'work' reports
  // null.
  const isPersistent = partition === '' || partition.startsWith('persist:');
  // Domain, path and name together identify a cookie. The domain keeps its leading dot, so a
  // host-only cookie for site.example and one for .site.example are stored side by side.
  const keyOf = (cookie: Pick<Cookie, 'domain' | 'path' | 'name'>) => `${cookie.domain}|${cookie.path}|${cookie.name}`;

  // The name is recorded even when the call fails. A failure is used up by one call and thrown
  // before the work, so a failed clearStorage leaves the cookies and the next one succeeds.
  async function call(name: string, work: () => void = () => {}) {
    calls.push(name);
    const failure = failures.get(name);
    failures.delete(name);
    if (failure) throw failure;
    work();
  }

  return {
    partition,
    storagePath: isPersistent ? storageFolder : null,
    get userAgent() {
      return userAgent;
    },
    setUserAgent(text) {
      userAgent = text;
    },
    get languages() {
      // Languages of the region come first; those from setLanguages count only while the region
      // names none.
      return region.languages.length > 0 ? region.languages : siteLanguages;
    },
    setLanguages(next) {
      siteLanguages = next;
    },
    setRegion(next) {
      region = next;
    },
    setHome(address) {
      home = address;
    },
    // Empties the map directly, so cookieChanged isn't emitted for the cookies that go.
    clearStorage: () => call('clearStorage', () => cookies.clear()),
    clearCache: () => call('clearCache'),
    clearAuthCache: () => call('clearAuthCache'),
    closeConnections: () => call('closeConnections'),
    clearHostCache: () => call('clearHostCache'),
    clearCodeCache: () => call('clearCodeCache'),
    flushStorage: () => call('flushStorage'),
    async fetch(address) {
      // Every fetch rejects as if offline, and names the host it was meant for.
      throw new Error(`ERR_INTERNET_DISCONNECTED: ${new URL(address).host}`);
    },
    trustAuthority() {},
    trustedCaCertificates: () => [],
    cookies: {
      async list(filter = {}) {
        const host = filter.url ? new URL(filter.url).hostname : null;
        // All given filters must hold, and one left out doesn't restrict. A .site.example cookie
        // matches the hosts site.example and shop.site.example but not mysite.example, because the
        // dot is part of the compared ending.
        return [...cookies.values()].filter(
          (cookie) =>
            (filter.isSession === undefined || cookie.session === filter.isSession) &&
            (filter.name === undefined || cookie.name === filter.name) &&
            (host === null ||
              host === cookie.domain.replace(/^\./, '') ||
              host.endsWith(`.${cookie.domain.replace(/^\./, '')}`)),
        );
      },
      async set({ url, ...details }) {
        // The computed fields come after the spread so that they win. A given domain gets exactly
        // one leading dot; without one the url's host is used and the cookie is host-only. No
        // expiration date makes it a session cookie.
        const cookie: Cookie = {
          path: '/',
          secure: false,
          httpOnly: false,
          sameSite: 'unspecified',
          ...details,
          domain: details.domain ? `.${details.domain.replace(/^\./, '')}` : new URL(url).hostname,
          hostOnly: !details.domain,
          session: details.expirationDate === undefined,
        };
        // Read before the map changes. Overwriting gives two events, the old cookie removed and
        // then the new one inserted, and a listener that lists cookies during either already finds
        // the new one.
        const old = cookies.get(keyOf(cookie));
        cookies.set(keyOf(cookie), cookie);
        if (old) cookieChanged.emit({ cookie: old, cause: 'overwrite', isRemoved: true });
        cookieChanged.emit({ cookie, cause: 'inserted', isRemoved: false });
      },
      async remove(url, name) {
        const host = new URL(url).hostname;
        // Goes through all the cookies because the same name may exist under several paths, and
        // each is removed with its own event. A Map allows deleting while it is iterated.
        for (const [key, cookie] of cookies) {
          if (cookie.name !== name || cookie.domain.replace(/^\./, '') !== host) continue;
          cookies.delete(key);
          cookieChanged.emit({ cookie, cause: 'explicit', isRemoved: true });
        }
      },
      // Recorded as 'cookies.flush', so that is the name failNext needs.
      flush: () => call('cookies.flush'),
      onChanged: cookieChanged.listen,
      replacedWithinMs: 0,
    },
    handleScheme(scheme, handler) {
      schemes.set(scheme, handler);
    },
    beforeRequest: beforeRequest.ask as Session['beforeRequest'],
    beforeSendHeaders: beforeSendHeaders.ask as Session['beforeSendHeaders'],
    headersReceived: headersReceived.ask as unknown as Session['headersReceived'],
    async setProxy(next) {
      // Stored before the call is recorded, so `drive.route` shows the new route even if failNext
      // makes the call reject.
      route = next;
      await call('setProxy');
    },
    async resolveProxy() {
      if (route.mode === 'system') return 'DIRECT';
      const { protocol, host } = new URL(route.proxyRules);
      // Answers in the form of a proxy script: an http rule for proxy.example:8080 gives 'PROXY
      // proxy.example:8080', a socks5 one 'SOCKS5 proxy.example:8080'. The slice cuts the colon
      // from the protocol.
      return `${protocol === 'http:' ? 'PROXY' : protocol.slice(0, -1).toUpperCase()} ${host}`;
    },
    onProxyDown: proxyDown.listen,
    permissionAsked: permissionAsked.ask,
    permissionChecked: permissionChecked.ask,
    captureAsked: captureAsked.ask,
    downloadStarted: downloadStarted.ask,
    drive: {
      async serveScheme(request) {
        // Handlers are registered without the colon that URL puts after the protocol, so it is cut
        // off here. Null means that no handler is registered for the scheme.
        return (await schemes.get(new URL(request.url).protocol.slice(0, -1))?.(request)) ?? null;
      },
      async request(facts) {
        const answer = await beforeRequest.putSlowly({ ...PLAIN_REQUEST, ...facts });
        return { isCancelled: answer?.cancel === true, redirectUrl: answer?.redirectUrl };
      },
      home: () => home,
      region: () => region,
      loseProxy: () => proxyDown.emit(),
      askPermission: (question) => permissionAsked.putSlowly(question),
      checkPermission: (question) => permissionChecked.put(question),
      askCapture: (question) => captureAsked.putSlowly(question),
      startDownload(download, page) {
        downloadStarted.put({ download, page });
        // The listener has to answer before it returns, by a save path, a dialog or an end;
        // otherwise the download is cancelled at once.
        if (!download.isAnswered()) download.cancel();
      },
      calls,
      get route() {
        return route;
      },
      failNext(operation, error) {
        // One failure is kept per operation, so a second one set before the first is used replaces
        // it.
        failures.set(operation, error);
      },
    },
  };
}

export type MemoryDownload = Download & {
  isAnswered(): boolean;
  readonly dialog: { title: string; message?: string; defaultPath: string } | null;
  progress(receivedBytes: number): void;
  finish(state: 'completed' | 'cancelled' | 'interrupted'): void;
};

export function createMemoryDownload(
  facts: { suggestedName: string; address: string; totalBytes?: number; mimeType?: string },
  report: ReportError,
): MemoryDownload {
  const updated = createEventSource<'progressing' | 'interrupted'>(report);
  const done = createEventSource<'completed' | 'cancelled' | 'interrupted'>(report);
  let savePath = '';
  let dialog: MemoryDownload['dialog'] = null;
  let receivedBytes = 0;
  let isOver = false;

  // The first outcome wins and `done` is emitted once. The flag is set before the event, so a
  // listener that cancels from inside it changes nothing.
  function finish(state: 'completed' | 'cancelled' | 'interrupted') {
    if (isOver) return;
    isOver = true;
    done.emit(state);
  }
  return {
    suggestedName: facts.suggestedName,
    address: facts.address,
    totalBytes: facts.totalBytes ?? 0,
    get receivedBytes() {
      return receivedBytes;
    },
    get savePath() {
      return savePath;
    },
    isPaused: false,
    setSavePath(path) {
      savePath = path;
    },
    setDialog(options) {
      dialog = options;
    },
    cancel: () => finish('cancelled'),
    onUpdated: updated.listen,
    onDone: done.listen,
    isAnswered: () => savePath !== '' || dialog !== null || isOver,
    get dialog() {
      return dialog;
    },
    progress(bytes) {
      // The total so far, not an addition: progress(300) and then progress(500) leaves 500. It is
      // set before the event, so listeners read the new number.
      receivedBytes = bytes;
      updated.emit('progressing');
    },
    finish,
  };
}
