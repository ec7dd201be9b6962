// The right click in the main window's own page: editing and spelling. Links there are the application's buttons.
import type { Host, Page, Window } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { ContextMenuActions } from '../../services/views/views-deps';
import { buildContextMenu } from './context-menu';

export type UiPageMenuDeps = {
  host: { app: Pick<Host['app'], 'hasDeveloperTools'> } & Pick<Host, 'createMenu' | 'spelling'>;
  lang: () => Lang;
};

/**
 * Stands in for the link and picture actions that `ContextMenuActions` requires. With `allowLinks`
 * false their entries are not built, so allowing links here would need real actions first.
 */
const nothing = () => {};

export function followUiPageMenu(page: Page, window: Window, { host, lang }: UiPageMenuDeps) {
  // Made once for the page and used for each of its menus; the word to replace or to add comes in
  // with the call.
  const actions: ContextMenuActions = {
    replaceMisspelling: (word) => page.replaceMisspelling(word),
    addToDictionary: (word) => host.spelling.addWord(word),
    undo: () => page.edit('undo'),
    redo: () => page.edit('redo'),
    cut: () => page.edit('cut'),
    copy: () => page.edit('copy'),
    paste: () => page.edit('paste'),
    selectAll: () => page.edit('selectAll'),
    inspect: () => page.openDeveloperTools(),
    copyImage: nothing,
    downloadUrl: nothing,
    copyText: nothing,
    copyLink: nothing,
    openLink: nothing,
  };
  page.onContextMenu((facts) => {
    // Read at each click, so a changed language shows in the next menu.
    const options = { lang: lang(), allowInspect: host.app.hasDeveloperTools, allowLinks: false };
    const entries = buildContextMenu(facts, actions, options);
    // A click on plain content can yield no entries, and then no menu is opened.
    if (entries.length > 0) host.createMenu(entries).popup(window, facts);
  });
}
