// The window in which a person chooses what a service may show. It closes with the window that it belongs to.
import type { Host, PageMessage, Window } from '../../../../host/api';
import { createEndings } from '../../../../shared/base/endings';
import type { Lang } from '../../../../shared/base/language';
import { ipcChannel } from '../../../../shared/bridge/ui-messages';
import type { ScreenSharePickerRequest } from '../../../../shared/sharing/screen-share';
import { t } from '../../../base/texts/texts';
import type { Timers } from '../../../base/timing/timers';
import { APP_ORIGIN } from '../../../desktop/app-pages/page-sites';
import { createPickerInput } from './picker-input';

export type PickerWindowDeps = {
  host: Pick<Host, 'createWindow' | 'theme'>;
  parent: Window | null;
  title: string;
  lang: Lang;
  timers: Timers;
  /** The page can take the request now. */
  onReady: () => void;
  /** By itself, not by `close`. */
  onClosed: (reason: string) => void;
};
export type PickerWindow = ReturnType<typeof openPickerWindow>;

const SIZE = { width: 760, height: 600 };
const MINIMUM_SIZE = { width: 560, height: 440 };
/** Until the page has painted. */
const BACKGROUND = { dark: '#18181b', light: '#ffffff' };
const LOAD_REPLACED = -3;

/**
 * Opens the window and starts its load at once; the caller hears of it through two events. onReady
 * comes at each finished load, so it can come more than once. onClosed comes at most once, with
 * the reason of whatever ended the window first, and not at all after close().
 */
export function openPickerWindow({ host, parent, title, lang, timers, onReady, onClosed }: PickerWindowDeps) {
  // Kept whole, query and all, since handle compares a sender's address with exactly this text.
  const address = `${APP_ORIGIN}/picker.html?lang=${lang}`;
  const input = createPickerInput(timers.monotonicMs);
  const window = host.createWindow({
    kind: 'picker',
    title,
    closeLabel: t(lang, 'popup.close'),
    contentSize: SIZE,
    minimumSize: MINIMUM_SIZE,
    background: BACKGROUND[host.theme.prefersDark ? 'dark' : 'light'],
    isModal: true,
    canMinimize: false,
    canMaximize: false,
    canFullscreen: false,
    isInTaskbar: false,
    ...(parent && { parent }),
    page: { partition: '', firstScript: 'picker' },
  });
  const page = window.page!;
  const endings = createEndings();
  let isOver = false;

  // isOver is set before the window is destroyed, so a closed event that this brings about finds
  // nothing left to do. The subscriptions end first for the same reason.
  function close() {
    if (isOver) return;
    isOver = true;
    endings.endAll();
    window.destroy();
  }
  // Makes a handler for one reason. The window is closed before onClosed runs, so the listener
  // finds it gone, and a close() from there does nothing.
  const finish = (reason: string) => () => {
    if (isOver) return;
    close();
    onClosed(reason);
  };

  // The page stays at the address it was opened with, on which the check in handle depends.
  page.mayNavigate(({ prevent }) => prevent());
  page.mayRedirect(({ prevent }) => prevent());
  page.setKeyRules([{ key: 'escape', modifiers: [], isKept: true }]);
  if (parent) {
    endings.add(
      parent.onHidden(finish('parent_hidden')),
      parent.onMinimized(finish('parent_minimized')),
      parent.onClosed(finish('parent_closed')),
    );
  }
  // Escape counts when the key goes down, not again on its release. A failed load ends the picker
  // only if it is the main frame's and its code is not LOAD_REPLACED. The promise of the load
  // below may report the same failure, but by then isOver is set.
  endings.add(
    page.onInput(input.note),
    page.onKeyPressed(({ key, type, isKept }) => isKept && type === 'down' && key === 'Escape' && finish('escape')()),
    page.onProcessGone(finish('crashed')),
    page.onLoadFailed(({ code, isMainFrame }) => isMainFrame && code !== LOAD_REPLACED && finish('load_failed')()),
    page.onLoadFinished(() => onReady()),
    window.onFocused(input.begin),
    window.onBlurred(input.leave),
    window.onClosed(finish('closed')),
    window.onReadyToShow(input.begin),
  );
  page.load(address).catch(finish('load_failed'));

  return Object.freeze({
    input,
    focus: window.focus,
    close,
    /** Answers the picker's own page, and nobody else. */
    handle(name: string, answer: (args: readonly unknown[]) => unknown) {
      page.handleRequest(ipcChannel(name), ({ isTopFrame, url, arguments: args }: PageMessage) => {
        if (isOver || !isTopFrame || url !== address) throw new Error('pengirim bukan pemilih');
        return answer(args);
      });
    },
    send: (request: ScreenSharePickerRequest) => page.send(ipcChannel('screenShare:request'), request),
  });
}
