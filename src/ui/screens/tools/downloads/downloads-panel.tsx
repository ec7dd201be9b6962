// The list of downloads, which hangs from its button in the title bar.
import { Download } from 'lucide-react';
import { Popover } from 'radix-ui';
import { useEffect, useId, useRef } from 'react';
import { Button } from '../../../kit/controls/button';
import { useMenuLease, useMenuPanelStyle } from '../../../kit/controls/menu-lease';
import { Tooltip } from '../../../kit/controls/tooltip';
import { returnFocus } from '../../../kit/dialogs/focus-return';
import { EmptyState } from '../../../kit/settings-widgets/empty-state';
import { clearDownloads } from '../../../logic/actions/core-requests';
import { closeDownloads, useIsDialogOpen } from '../../../logic/dialogs/dialog-store';
import { isDownloadActive, sortDownloadsNewestFirst } from '../../../logic/formatters/downloads';
import { useAppStore } from '../../../state/store/app-store';
import { markDownloadsSeen } from '../../../state/store/records';
import { useTranslator } from '../../../texts/ui-translator';
import { DownloadRow } from './download-row';

/**
 * Looked up afresh on each call, so a button that was mounted later or replaced is still found. It
 * gives null in a window without one.
 */
const findButton = () => document.querySelector('[data-testid="downloads-button"]');

/** A window without the button shows the panel where the button would be. */
const anchor = {
  current: {
    getBoundingClientRect: () =>
      findButton()?.getBoundingClientRect() ?? new DOMRect(window.innerWidth - 160, 8, 30, 26),
  },
};

/**
 * The dialog store owns the open state. Radix can only ask to close here; opening happens
 * elsewhere through the store. Panel is a component of its own inside the portal, so it mounts for
 * each opening and its refs and effect start anew.
 */
export function DownloadsPanel() {
  const isOpen = useIsDialogOpen('downloads');
  const mustCover = useMenuLease(isOpen);
  return (
    <Popover.Root open={isOpen} onOpenChange={(next) => !next && closeDownloads()}>
      <Popover.Anchor virtualRef={anchor} />
      <Popover.Portal>
        <Panel mustCover={mustCover} />
      </Popover.Portal>
    </Popover.Root>
  );
}

/** A press on the button closes the panel by itself; closed from here as well, it would open again. */
function ignoreButton(event: CustomEvent<{ originalEvent: Event }>) {
  // Preventing the event keeps Radix from dismissing the panel. Using contains also covers a press
  // on the icon inside the button.
  if (findButton()?.contains(event.detail.originalEvent.target as Node)) event.preventDefault();
}

function Panel({ mustCover }: { mustCover: boolean }) {
  const titleId = useId();
  const style = useMenuPanelStyle(mustCover);
  const opener = useRef<Element | null>(null);
  // useRef keeps the value from the first render, so this tells whether the page had the keyboard
  // focus when the panel opened. Later renders call hasFocus again, but that result is ignored.
  const hadKeyboard = useRef(document.hasFocus());

  // What ends while one looks has been seen too.
  useEffect(() => {
    markDownloadsSeen();
    return markDownloadsSeen;
  }, []);

  return (
    <Popover.Content
      side="bottom"
      align="end"
      sideOffset={8}
      collisionPadding={10}
      aria-labelledby={titleId}
      data-testid="downloads-panel"
      onInteractOutside={ignoreButton}
      onOpenAutoFocus={(event) => {
        // Radix would otherwise focus the first control inside. The panel itself takes the focus
        // instead.
        event.preventDefault();
        // Must be read before the next line moves the focus, or the panel would remember itself as
        // its opener.
        opener.current = document.activeElement;
        (event.currentTarget as HTMLElement).focus();
      }}
      onCloseAutoFocus={(event) => {
        // Takes the return of focus away from Radix, so that the cases below decide where it goes.
        event.preventDefault();
        if (mustCover && !hadKeyboard.current) return; // the service gets it back, and focusing here would take it again
        returnFocus(opener.current, findButton); // a dialog that took the panel's place gives the focus back itself
      }}
      className="z-60 flex max-h-[min(520px,100vh-72px)] w-[min(400px,100vw-24px)] origin-(--radix-popover-content-transform-origin) animate-menu-in flex-col overflow-hidden rounded-lg bg-raised shadow-menu outline-none data-[state=closed]:animate-menu-out"
      style={style}
    >
      <DownloadsList titleId={titleId} />
    </Popover.Content>
  );
}

function DownloadsList({ titleId }: { titleId: string }) {
  const { t } = useTranslator();
  // The clear button is disabled when every download is active. That also covers the empty list,
  // for which every() gives true, so one ended download is enough to enable it.
  const downloads = useAppStore((state) => state.downloads);
  return (
    <>
      <div className="flex shrink-0 items-center justify-between border-line border-b py-2 pr-2 pl-4">
        <h2 id={titleId} className="font-semibold text-body">
          {t('downloads.title')}
        </h2>
        <Tooltip content={t('downloads.clearHint')} side="left">
          <Button variant="ghost" size="sm" disabled={downloads.every(isDownloadActive)} onClick={clearDownloads}>
            {t('downloads.clear')}
          </Button>
        </Tooltip>
      </div>
      {downloads.length === 0 ? (
        <EmptyState icon={<Download />} title={t('downloads.empty')} body={t('downloads.emptyBody')} />
      ) : (
        <ul className="min-h-0 flex-1 overflow-y-auto p-2">
          {sortDownloadsNewestFirst(downloads).map((item) => (
            <DownloadRow key={item.id} item={item} />
          ))}
        </ul>
      )}
    </>
  );
}
