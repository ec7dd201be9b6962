// Follows a view's page from document to document and decides which navigations of its own it may make.
import type { Frame, NavigationQuestion } from '../../../../host/api';
import { resolveOpenLinks } from '../../../../shared/services/service-options';
import {
  decideNavigation,
  hostOf,
  isHttpUrl,
  learnRedirectHost,
  pageOnServiceHost,
  parseAddress,
  safeOrigin,
} from '../../../base/addresses/address-policy';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { RateGate } from '../../../base/limits/rate-gate';
import { blockedLinkNotice, blockedLinkToast } from '../../catalog/blocked-link';
import { unwrapRedirect } from '../../catalog/redirect-links';
import { NAV_INITIATOR_UNKNOWN, restoreNavTrusted } from '../../sessions/page-session-rules';
import type { ServiceAddresses } from '../service-addresses';
import type { RemoteUse } from '../service-use';
import type { ViewEntry } from '../service-view';
import type { ViewsDeps } from '../views-deps';
import { decideViewNavigation } from './navigation-decision';
import { gestureOf, isRecent, isRemoteNewest } from './user-activation';
import { whileOpen } from './while-open';

export type Navigations = ReturnType<typeof createNavigations>;
export type NavigationsDeps = {
  application: Pick<
    ViewsDeps,
    'registry' | 'getDefinition' | 'overrides' | 'runtime' | 'log' | 'lang' | 'now' | 'openExternal' | 'notifyUser'
  >;
  addresses: ServiceAddresses;
  remote: Pick<RemoteUse, 'isControlled' | 'offerUrl'>;
  /** One for what pages provoke, and one for the notices that the person sees of it. */
  quietLog: QuietLog;
  noticeGate: RateGate;
};

/** Origin, path and query: what makes another page of the address. */
export function documentAddress(address: string): string {
  const url = parseAddress(address);
  return url ? `${url.origin}${url.pathname}${url.search}` : address;
}

export function createNavigations(deps: NavigationsDeps) {
  const { application, addresses, remote, quietLog } = deps;
  const { registry, getDefinition, runtime, log, now } = application;

  /** An initiator that cannot be read counts as a stranger. */
  function isOwnFrame(view: ViewEntry, frame: Frame | null): boolean {
    try {
      if (!frame) return false;
      const isBlank = frame.url.startsWith('about:');
      return (isBlank || addresses.isOwnPage(view.id, frame.url)) && addresses.isOwnPage(view.id, frame.origin);
    } catch {
      return false;
    }
  }

  function originOf(frame: Frame | null): string {
    try {
      return frame?.origin || NAV_INITIATOR_UNKNOWN;
    } catch {
      return NAV_INITIATOR_UNKNOWN;
    }
  }

  const hasLocalGesture = ({ input }: ViewEntry) => isRecent(gestureOf(input, now()), now());

  function isRemotelyActivated({ id, input }: ViewEntry): boolean {
    return remote.isControlled(id) && isRemoteNewest(input.remoteAt, input.gestureAt, now());
  }

  /**
   * A sign-in goes from site to site by forms and scripts: in the browser it would be of no use to the service. A link
   * that nobody can have clicked is a script's, too.
   */
  function isOwnMove(view: ViewEntry, { address, initiator, by }: NavigationQuestion): boolean {
    const { id, page } = view;
    if (!initiator || initiator.origin !== page.mainFrame?.origin) return false;
    const isClicked = by === 'link' && (hasLocalGesture(view) || isRemotelyActivated(view));
    return !isClicked || hostOf(address) === addresses.foreignHost(id, page.url);
  }

  function decide(view: ViewEntry, question: NavigationQuestion) {
    const { id, input, page, allowedHosts } = view;
    const { address: url, initiator } = question;
    const service = registry.get(id);
    const openLinks = resolveOpenLinks(service && getDefinition(service.type), service);
    const unwrapped = unwrapRedirect(url);
    const facts = {
      url,
      unwrapped,
      isInitiatorOnHost:
        addresses.isOwnPage(id, page.url) && isOwnFrame(view, initiator) && addresses.isOwnPage(id, unwrapped ?? url),
      isRemote: isRemotelyActivated(view),
      isOwnMove: isOwnMove(view, question),
      hasGesture: hasLocalGesture(view),
      hasAnyGesture: isRecent(input.gestureAt, now()),
    };
    return decideViewNavigation(facts, (address, localActivation) =>
      decideNavigation(address, allowedHosts, { openLinks, localActivation }),
    );
  }

  function refuse(view: ViewEntry, address: string, reason: 'scheme' | 'no_gesture') {
    const { id } = view;
    if (reason === 'no_gesture') {
      quietLog.debug(`browser:${id}`, 'membuka browser tanpa aktivasi pengguna ditolak', { id });
      runtime.patch(id, { heldBack: address });
      return;
    }
    const toast =
      !isRemotelyActivated(view) && hasLocalGesture(view) ? blockedLinkToast(address, application.lang()) : null;
    if (toast && deps.noticeGate.allow(`scheme:${id}`, now())) application.notifyUser(toast);
    quietLog.warn(`navigation:${id}`, 'navigasi layanan ditolak', { id, origin: safeOrigin(address) });
  }

  /** The page asks to go somewhere. */
  function asked(view: ViewEntry, question: NavigationQuestion, prevent: () => void) {
    const { id, page, document, allowedHosts } = view;
    const { address, initiator } = question;
    const verdict = decide(view, question);
    if (verdict.action === 'allow') {
      document.isLeavingHosts = decideNavigation(address, allowedHosts) === 'external';
      document.navInitiator = originOf(initiator);
      return;
    }
    prevent();
    // The start was already reported, but the old document stays.
    if (!page.isLoadingMainFrame) view.load.note('stopped');
    if (verdict.action === 'load') {
      log.debug('tautan pengalih dibuka langsung ke tujuannya', { id });
      page.load(verdict.url).catch(() => {});
    }
    if (verdict.action === 'offer') remote.offerUrl(id, verdict.url, 'external');
    if (verdict.action === 'external') application.openExternal(verdict.url, id);
    if (verdict.action === 'block') refuse(view, address, verdict.reason);
  }

  /** A site that moves between its bare and its "www." name is still the same service. */
  function learnHost(view: ViewEntry, address: string) {
    const service = registry.get(view.id);
    const { navUrl } = view.document;
    if (!service || navUrl === null || application.overrides.serviceUrls.has(service.type)) return;
    if (getDefinition(service.type)?.allowedHosts.length !== 0) return;
    const learned = learnRedirectHost(view.allowedHosts, navUrl, address);
    if (learned === view.allowedHosts) return;
    view.allowedHosts = learned;
    log.debug('host kanonik layanan dipelajari dari redirect situs yang sama', { id: view.id });
  }

  function started(view: ViewEntry, url: string) {
    const { document } = view;
    document.isLeavingHosts = false;
    document.navInitiator = null;
    document.navUrl = url;
    view.violationAt = null;
    view.load.note('started');
    runtime.patch(view.id, { heldBack: null });
  }

  /** The page fell back from https to http on the service's own host; only `isOwnPage` minds that. */
  const lostHttps = ({ id, allowedHosts }: ViewEntry, url: string) =>
    !addresses.isOwnPage(id, url) && pageOnServiceHost(url, allowedHosts);

  return Object.freeze({
    isRemotelyActivated,

    follow(view: ViewEntry) {
      const { page } = view;
      page.onNavigationStarted(
        whileOpen(view, ({ url, isMainFrame, isSameDocument }) => {
          if (isMainFrame && !isSameDocument) started(view, url);
        }),
      );
      page.mayNavigate(({ prevent, ...question }) => {
        if (view.isClosing) prevent();
        else if (question.isMainFrame) asked(view, question, prevent);
        else if (blockedLinkNotice(question.address)) refuse(view, question.address, 'scheme'); // as in a mail's preview
      });
      page.mayRedirect(({ address, isMainFrame, prevent }) => {
        if (!isMainFrame) return;
        if (!isHttpUrl(address)) {
          prevent();
          return;
        }
        learnHost(view, address);
        view.document.navUrl = address;
      });
    },

    /** The new document is there. */
    committed(view: ViewEntry, url: string) {
      const { document, input } = view;
      document.docGen++;
      document.docPathQuery = documentAddress(url);
      document.lastNavTrusted = restoreNavTrusted(document.navInitiator, url);
      document.navInitiator = null;
      if (document.isLeavingHosts || lostHttps(view, url)) input.activationFloor = now();
      document.isLeavingHosts = false;
    },

    /** The page changed its own address: what it shows now is its own doing. */
    movedInPage({ document }: ViewEntry, url: string) {
      if (documentAddress(url) !== document.docPathQuery) document.lastNavTrusted = true;
    },
  });
}
