// The windows that pages open. The browser makes a popup's page first, and asks about it a moment later.
import type { OpenWindowAnswer, Page, PageSettings, Window, WindowOptions } from '../../api';
import type { ReportError } from '../../events';
import type { PopupAsked, ViewPlace } from '../../in-page/shell-views';
import type { StorageFolders } from '../../partition/storage-folders';
import type { Engine } from '../engine';
import type { HostPage } from '../page/page';
import type { Target } from '../target';
import type { HostView } from './views';

/** Brings a new view's element into the page; `begin` says where it stands by then. */
export type PutElement = (made: HostView, begin: () => ViewPlace) => Promise<unknown>;
export type PopupsDeps = {
  engine: Pick<Engine, 'protocol' | 'shell' | 'onTarget' | 'onTargetGone'>;
  folders: Pick<StorageFolders, 'open'>;
  findView: (id: number) => HostView | undefined;
  createView: (settings: PageSettings, put?: PutElement) => HostView;
  /** A popup's window, made around the page that `createPage` answers. */
  openWindow: (options: WindowOptions, createPage: (settings: PageSettings) => HostView) => Window;
  noteTarget: (partition: string, target: Target) => void;
  report: ReportError;
};
/** `page`: once it has a window. */
type Popup = { targetId: string; openerTarget: string; isAskedAbout: boolean; page: HostPage | null };

export function servePopups(deps: PopupsDeps) {
  const { engine, folders, findView, createView, openWindow, noteTarget, report } = deps;
  const { shell } = engine;
  const popups = new Map<string, Popup>(); // by their targets, the oldest first

  engine.onTarget(({ targetId, url, openerId }) => {
    const known = popups.get(targetId);
    known?.page?.noteAddress(url);
    if (known || openerId === undefined) return;
    popups.set(targetId, { targetId, openerTarget: openerId, isAskedAbout: false, page: null });
  });
  engine.onTargetGone(({ targetId }) => popups.delete(targetId));

  /** The oldest that was not asked about before. */
  function takePopup(openerTarget: string | undefined): Popup | null {
    const isNext = (popup: Popup) => popup.openerTarget === openerTarget && !popup.isAskedAbout;
    const popup = [...popups.values()].find(isNext) ?? null;
    if (popup) popup.isAskedAbout = true;
    return popup;
  }

  /** Puts the popup's own page into its element. */
  function bringPopup(popup: Popup, { ask, address }: PopupAsked, opener: Page): PutElement {
    const { partition } = opener.settings;
    return async ({ view, host }, begin) => {
      try {
        const target = await engine.protocol.attach(popup.targetId, 'page');
        noteTarget(partition, target);
        popup.page = host;
        host.attach(target, { address, opener: opener.mainFrame }).catch((error) => target.isGone || report(error));
        // Only now does the popup answer; what was sent before comes first.
        await shell.call('attachPopup', ask, view.id, folders.open(partition), begin());
        // Closed by its opener before it had a place, which the browser does not tell. No answer: it has gone on to its
        // next page, as many sign-ins do at once.
        const answer = await target.send('Runtime.evaluate', { expression: 'closed' }).catch(() => null);
        if (answer?.result.value === true) host.destroy();
      } catch {
        host.destroy(); // the opener took it back, or went itself: there is nothing to show
      }
    };
  }

  async function answer(asked: PopupAsked) {
    const { ask, address, disposition, width, height } = asked;
    const opener = findView(asked.view);
    const isDialog = disposition === 'new_popup';
    const isPosted = opener?.host.isFormFor(address) ?? false;
    const question = { address, isDialog, isPosted };
    const verdict: OpenWindowAnswer = opener?.host.mayOpenWindow.put(question) ?? { isAllowed: false };
    opener?.host.noteWindowAnswer(address, verdict.isAllowed);
    // A link that a person opens with the middle button, or with a key held down, brings no page that could be told from
    // others: it gets one that has nothing to do with the opener.
    const popup = takePopup(opener?.host.target?.id);
    const page = opener?.view.page;
    if (!opener || !page || page.isDestroyed || !verdict.isAllowed) return shell.call('refusePopup', ask);
    const { settings } = page;
    const options: WindowOptions = {
      ...verdict.window,
      kind: 'popup',
      page: verdict.window.page ?? { ...settings, firstScript: 'popup-page' },
      // The site knows how much room its dialog needs.
      contentSize: width > 0 && height > 0 ? { width, height } : verdict.window.contentSize,
    };
    const put = popup ? bringPopup(popup, asked, page) : undefined;
    const window = openWindow(options, (wanted) => {
      const made = createView({ ...wanted, partition: settings.partition }, put);
      // Closed before it had a place: its page would go on where nobody sees it.
      made.view.page.onDestroyed(() => void shell.call('refusePopup', ask));
      return made;
    });
    if (opener.host.hasRtcGuard()) window.page?.setRtcAddressPolicy('disable_non_proxied_udp');
    opener.host.events.windowOpened.emit({ window, opener: page });
    if (popup) return;
    window.page?.load(address).catch(() => {}); // its events tell
    return shell.call('refusePopup', ask);
  }

  shell.on('popup', (asked: PopupAsked) => void answer(asked).catch(report));
}
