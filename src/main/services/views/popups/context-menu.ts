// The menu that a right click opens in a service's page or popup, and what its entries do.
import type { ContextMenuFacts, Page, Window } from '../../../../host/api';
import { safeOrigin } from '../../../base/addresses/address-policy';
import { type TextKey, t } from '../../../base/texts/texts';
import { contextDownloadAllowed } from '../../catalog/context-download';
import { isRemoteNewest } from '../events/user-activation';
import type { RemoteUse } from '../service-use';
import type { ViewEntry } from '../service-view';
import type { ContextMenuActions, ViewsDeps } from '../views-deps';

/** A menu that opens so soon after a remote viewer's click is the viewer's; nobody here could use it. */
const REMOTE_CONTEXT_MENU_MS = 500;

export type ContextMenu = ReturnType<typeof createContextMenu>;
export type ContextMenuDeps = {
  application: Pick<
    ViewsDeps,
    'host' | 'settings' | 'buildContextMenu' | 'lang' | 'log' | 'now' | 'openExternal' | 'notifyUser'
  >;
  remote: Pick<RemoteUse, 'isControlled' | 'notice'>;
};

export function createContextMenu(deps: ContextMenuDeps) {
  const { application, remote } = deps;
  const { host, lang, log, now } = application;

  function actionsOf(page: Page, serviceId: string): ContextMenuActions {
    const say = (key: TextKey) => application.notifyUser({ kind: 'info', message: t(lang(), key) });
    const fail = (what: string, key: TextKey) => (error: unknown) => {
      log.warn(what, { error });
      say(key);
    };
    const actions: ContextMenuActions = {
      copyImage(address) {
        page.copyImage(address).then(() => say('toast.copied'), fail('gambar gagal disalin', 'toast.imageNotCopied'));
      },
      downloadUrl(address) {
        if (!contextDownloadAllowed(address, page.url)) {
          log.warn('unduhan dari menu konteks ditolak', { origin: safeOrigin(address) });
          return;
        }
        page.download(address).catch(fail('gambar gagal disimpan', 'toast.imageNotSaved'));
        if (!application.settings.get().downloads.askWhereToSave) say('toast.imageSaving'); // else nobody knows the folder yet
      },
      copyText(text) {
        host.clipboard.writeText(text);
        say('toast.copied');
      },
      replaceMisspelling: (word) => page.replaceMisspelling(word),
      addToDictionary: (word) => host.spelling.addWord(word),
      undo: () => page.edit('undo'),
      redo: () => page.edit('redo'),
      cut: () => page.edit('cut'),
      copy: () => page.edit('copy'),
      paste: () => page.edit('paste'),
      selectAll: () => page.edit('selectAll'),
      copyLink: (address) => host.clipboard.writeText(address),
      openLink: (address) => application.openExternal(address, serviceId),
      inspect: () => page.openDeveloperTools(),
    };
    return actions;
  }

  /** The page may close while its menu is open. */
  function whileAlive(page: Page, actions: ContextMenuActions): ContextMenuActions {
    const guarded = Object.entries(actions).map(([name, run]) => [
      name,
      (...args: never[]) => {
        if (!page.isDestroyed) (run as (...args: never[]) => void)(...args);
      },
    ]);
    return Object.fromEntries(guarded);
  }

  function open(page: Page, window: Window, serviceId: string, facts: ContextMenuFacts) {
    const options = { lang: lang(), allowInspect: host.app.hasDeveloperTools, allowLinks: true };
    const entries = application.buildContextMenu(facts, whileAlive(page, actionsOf(page, serviceId)), options);
    if (entries.length > 0) host.createMenu(entries).popup(window, facts);
  }

  const isRemoteMenu = ({ id, input }: ViewEntry) =>
    remote.isControlled(id) && isRemoteNewest(input.remoteAt, input.localAt, now(), REMOTE_CONTEXT_MENU_MS);

  return Object.freeze({
    followView(view: ViewEntry, mainWindow: () => Window | null) {
      view.page.onContextMenu((facts) => {
        const window = mainWindow();
        if (isRemoteMenu(view)) remote.notice(view.id, 'context_menu_blocked');
        else if (window) open(view.page, window, view.id, facts);
      });
    },
    followPopup(page: Page, window: Window, serviceId: string) {
      page.onContextMenu((facts) => open(page, window, serviceId, facts));
    },
  });
}
