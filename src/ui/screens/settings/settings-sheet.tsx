// The panel with all settings of the application. It covers the window below the title bar.
import { Dialog, Tabs } from 'radix-ui';
import { useRef, useState } from 'react';
import { cn } from '../../kit/controls/class-names';
import { KeyCap } from '../../kit/controls/key-caps';
import { useBoxEntry } from '../../kit/dialogs/box-ready';
import { DIALOG_SCRIM_CLASS, DialogCloseButton, DialogRoot, ignoreFadingLayer } from '../../kit/dialogs/dialog';
import { returnFocus } from '../../kit/dialogs/focus-return';
import { useLastKnown } from '../../kit/dialogs/use-last-known';
import { useSection } from '../../kit/settings-pages/sections';
import { closeSettings, setSettingsTab, useDialogInput, useIsDialogOpen } from '../../logic/dialogs/dialog-store';
import { rememberSettingsTab, requestSettingsFocus } from '../../logic/settings-focus/settings-focus';
import { resolveSettingsSection } from '../../logic/settings-focus/settings-sections';
import { useWindowBelow } from '../../logic/theme/window-size';
import { isServiceViewShowing } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { type FoundEntry, settingsEntryAnchor, settingsEntryTab } from './search/search-settings';
import { SettingsSearchBox } from './search/settings-search-box';
import { SettingsSearchResults } from './search/settings-search-results';
import { useFoundEntries } from './search/use-search';
import { SettingsNav } from './settings-nav';
import { useWantedSetting } from './use-wanted-setting';

/** Below this the navigation shrinks to its icons, and the search lies above the page. */
const NARROW_WIDTH = 760;

/**
 * Only ties the dialog to the store. Opening happens elsewhere, so `onOpenChange` reacts to
 * closing alone. Sheet is a component of its own inside the portal, so it mounts when the dialog
 * opens and its search text and refs start afresh each time.
 */
export function SettingsSheet() {
  const isOpen = useIsDialogOpen('settings');
  return (
    <DialogRoot open={isOpen} onOpenChange={(next) => !next && closeSettings()}>
      <Dialog.Portal>
        <Dialog.Overlay className={cn(DIALOG_SCRIM_CLASS, 'bg-frame')} />
        <Sheet />
      </Dialog.Portal>
    </DialogRoot>
  );
}

/**
 * A function and not an element, so the button is looked up when the focus has to return and not
 * when the sheet renders.
 */
const settingsButton = () => document.querySelector('[data-testid="sidebar-settings"]');

/**
 * Radix hands its portal props to the direct child, which is this component and not an element.
 * They have to be passed on to Dialog.Content below, or they would be lost.
 */
function Sheet(fromPortal: object) {
  const { t } = useTranslator();
  // While it fades out, it goes on showing what it showed.
  const section = resolveSettingsSection(useLastKnown(useDialogInput('settings')?.tab));
  // Undefined as long as the section has not been loaded; the pane then stays empty while
  // navigation and search already work.
  const Page = useSection(section)?.Page;
  const isNarrow = useWindowBelow(NARROW_WIDTH);
  const [query, setQuery] = useState('');
  const foundEntries = useFoundEntries(query);
  const search = useRef<HTMLInputElement>(null);
  const pane = useRef<HTMLDivElement>(null);
  const opener = useRef<Element | null>(null);
  // Watches for a requested setting and scrolls to it inside the pane. It starts looking again
  // when the section changes or a new request comes in.
  useWantedSetting(pane, section);

  // Goes from a search result to its setting. The tab and the wanted anchor are stored before the
  // section changes, so the page finds both when it renders. Clearing the query brings the page
  // back in place of the results. The focus leaves the search box without scrolling, which leaves
  // the scrolling to useWantedSetting. An entry with neither tab nor anchor just opens its
  // section.
  function openFound(found: FoundEntry) {
    const tab = settingsEntryTab(found);
    const anchor = settingsEntryAnchor(found);
    if (tab) rememberSettingsTab(found.section.id, tab);
    if (anchor) requestSettingsFocus(anchor);
    setSettingsTab(found.section.id);
    setQuery('');
    pane.current?.focus({ preventScroll: true });
  }

  // Spaces alone do not count as a search, so the navigation stays visible for them.
  const isSearching = query.trim() !== '';
  // Built once and placed either above the navigation or in the sticky bar over the page,
  // depending on the width. The `search` ref therefore leads to the box in both layouts.
  const searchBox = (
    <SettingsSearchBox input={search} query={query} found={foundEntries} onChange={setQuery} onPick={openFound} />
  );
  const results = isSearching && <SettingsSearchResults query={query} found={foundEntries} onPick={openFound} />;

  return (
    <Dialog.Content
      {...fromPortal}
      data-testid="settings"
      aria-describedby={undefined}
      className={cn(
        useBoxEntry(),
        'fixed inset-x-0 top-titlebar bottom-0 z-50 overflow-hidden rounded-t-xl bg-canvas text-foreground shadow-dialog outline-none',
        'data-[state=closed]:pointer-events-none data-[state=closed]:animate-dialog-out',
      )}
      onOpenAutoFocus={(event) => {
        // Has to be read before the focus moves, since afterwards the active element would be the
        // search box itself.
        opener.current = document.activeElement;
        // Keeps Radix from focusing the first control it finds, so the person can type a search at
        // once.
        event.preventDefault();
        search.current?.focus({ preventScroll: true });
      }}
      onCloseAutoFocus={(event) => {
        // Turns off Radix's own return of focus, so that only returnFocus decides: it gets the
        // element from the opening, the settings button and the check for a visible service.
        event.preventDefault();
        returnFocus(opener.current, settingsButton, isServiceViewShowing); // the keys belong to the service then
      }}
      onPointerDownOutside={ignoreFadingLayer}
      onEscapeKeyDown={(event) => {
        // With an empty box the event goes on and Radix closes the dialog. Otherwise the first
        // Escape only clears the text and a second one closes. The text is not trimmed here, so a
        // lone space also takes one Escape.
        if (query === '') return;
        event.preventDefault();
        setQuery('');
        search.current?.focus();
      }}
    >
      <Tabs.Root
        value={section}
        onValueChange={setSettingsTab}
        orientation="vertical"
        className={cn('grid h-full', isNarrow ? 'grid-cols-[56px_1fr]' : 'grid-cols-[240px_1fr]')}
      >
        <div className="flex min-h-0 flex-col border-line border-r bg-sunken">
          <Dialog.Title className={isNarrow ? 'sr-only' : 'px-5 pt-5 pb-3 font-semibold text-title'}>
            {t('settings.title')}
          </Dialog.Title>
          {!isNarrow && <div className="px-3 pb-2">{searchBox}</div>}
          <div className="min-h-0 flex-1 overflow-y-auto overflow-x-hidden px-2 py-1.5">
            <SettingsNav selected={section} isCompact={isNarrow} isHidden={isSearching && !isNarrow} />
            {!isNarrow && results}
          </div>
          {!isNarrow && (
            <p className="flex items-center gap-1.5 px-5 py-3 text-caption text-subtle">
              <KeyCap>Esc</KeyCap>
              {t('common.escToClose')}
            </p>
          )}
        </div>
        <div
          ref={pane}
          data-settings-scroll
          tabIndex={-1}
          className={cn(
            'relative isolate min-w-0 overflow-y-auto overscroll-contain outline-none [scrollbar-gutter:stable]',
            isNarrow
              ? '[--settings-pad-x:24px] [--settings-sticky-top:56px]'
              : '[--settings-pad-x:40px] [--settings-sticky-top:0px]',
          )}
        >
          {isNarrow && (
            <div className="sticky top-0 z-20 h-14 border-line border-b bg-canvas py-2.5 pr-14 pl-6">{searchBox}</div>
          )}
          <div className="mx-auto w-full max-w-[760px] px-(--settings-pad-x) pt-8 pb-12">
            {isNarrow && results}
            <Tabs.Content
              key={section}
              value={section}
              tabIndex={-1}
              hidden={isNarrow && isSearching}
              className="rise-in outline-none"
            >
              {Page && <Page />}
            </Tabs.Content>
          </div>
        </div>
      </Tabs.Root>
      <DialogCloseButton />
    </Dialog.Content>
  );
}
