// Says which service wants to share, and lets the person pick what it gets.
import { RefreshCw } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { ScreenShareSourceKind } from '../../../shared/sharing/call-contract';
import type { ScreenSharePickerRequest } from '../../../shared/sharing/screen-share';
import { Button } from '../../kit/controls/button';
import { Callout } from '../../kit/controls/callout';
import { SegmentedControl } from '../../kit/controls/segmented-control';
import { Spinner } from '../../kit/controls/spinner';
import { useNow } from '../../texts/clocks';
import { currentTab, type PickerActions, type PickerNotice, selectedSource, usePicker } from './picker-store';
import { t } from './picker-translator';
import { KIND_ICONS, SourceGrid, sourceName } from './source-grid';

const COUNTDOWN_S = 15;

/**
 * Until the store has a request there is nothing to choose, and a waiting line fills the window.
 * After that the head, the tab's content and the foot each read the parts of the store they need.
 */
export function PickerScreen({ actions }: { actions: PickerActions }) {
  const request = usePicker((state) => state.request);
  useEffect(() => {
    // A service without a name is shown as a dash, here and in the heading.
    document.title = request ? t('docTitle', { service: request.serviceName || '—' }) : t('docTitleWaiting');
  }, [request]);
  if (!request) {
    return (
      <main className="flex h-full items-center justify-center gap-2.5 text-muted">
        <Spinner />
        {t('waiting')}
      </main>
    );
  }
  return (
    <main className="flex h-full flex-col overflow-y-auto">
      <Header request={request} actions={actions} />
      {/* In a low window all but the buttons scrolls: nothing would be left here between a head and a foot that stay. */}
      <div className="min-h-0 flex-1 space-y-3 overflow-y-auto px-5 py-4 low:flex-none low:overflow-visible low:**:scroll-mb-20">
        <TabContent actions={actions} />
      </div>
      <Footer request={request} actions={actions} />
    </main>
  );
}

function Header({ request, actions }: { request: ScreenSharePickerRequest; actions: PickerActions }) {
  const { requestId, serviceName, frameHost, tabs, remoteSessionElsewhere } = request;
  const tab = usePicker((state) => state.tab);
  const place = useRef<HTMLElement>(null);
  // Whoever uses the keyboard begins anew with each request.
  useEffect(() => place.current?.querySelector<HTMLElement>('[data-state=on]')?.focus(), [requestId]);
  const names = { service: serviceName || '—', host: frameHost ?? '' };
  const options = tabs.map((kind) => {
    const Icon = KIND_ICONS[kind];
    return { value: kind, label: t(`tabs.${kind}`), icon: <Icon aria-hidden /> };
  });
  return (
    <header ref={place} className="shrink-0 space-y-3 border-line border-b px-5 pt-4 pb-3 low:**:scroll-mb-20">
      <div>
        <h1 className="font-semibold text-subtitle">{t(frameHost ? 'titleFrame' : 'title', names)}</h1>
        <p className="text-body-sm text-muted">{t('subtitle')}</p>
      </div>
      {remoteSessionElsewhere && <Callout tone="warning">{t('remoteElsewhere')}</Callout>}
      <SegmentedControl<ScreenShareSourceKind>
        label={t('tabsLabel')}
        value={tab}
        options={options}
        onChange={actions.openTab}
      />
    </header>
  );
}

/**
 * The screen and window tabs get their source from the browser's chooser, so the button for it
 * stays above the result. The service tab shows one of four things: the list, a loading line, a
 * failure, or the news that there is nothing.
 */
function TabContent({ actions }: { actions: PickerActions }) {
  const tab = usePicker((state) => state.tab);
  const isSharing = usePicker((state) => state.isSharing);
  const { list, hasFailed, selected } = usePicker(currentTab);
  // Null or false when there is nothing to show, so it also serves below as the test for whether
  // there is a choice.
  const grid = list && list.sources.length > 0 && (
    <SourceGrid tab={tab} sources={list.sources} selected={selected} isDisabled={isSharing} onSelect={actions.select} />
  );
  if (tab !== 'service') {
    return (
      <>
        <Chooser hasChoice={Boolean(grid)} actions={actions} />
        {grid}
        {grid && list.sources[0]?.kind === 'screen' && <Callout tone="warning">{t('appVisible')}</Callout>}
      </>
    );
  }
  // A list that is already there wins over everything else; a later refresh that fails leaves it
  // in view.
  if (grid) return grid;
  // Only before the first answer. After a failure hasFailed stays set until a list arrives, so the
  // callout remains during a retry instead of giving way to the spinner.
  if (!list && !hasFailed) {
    return (
      <p className="flex items-center gap-2.5 text-body-sm text-muted">
        <Spinner />
        {t('loading')}
      </p>
    );
  }
  return (
    <Callout
      tone={hasFailed ? 'danger' : 'neutral'}
      live={hasFailed}
      action={
        <Button size="sm" onClick={actions.retry}>
          <RefreshCw aria-hidden />
          {t('retry')}
        </Button>
      }
    >
      {t(hasFailed ? 'failed' : 'empty')}
    </Callout>
  );
}

/**
 * hasChoice turns the callout from an invitation into a way to pick again. While the chooser is
 * open the button is off, in step with pickSystem, which ignores a second call.
 */
function Chooser({ hasChoice, actions }: { hasChoice: boolean; actions: PickerActions }) {
  const isOpen = usePicker((state) => state.isChooserOpen);
  return (
    <Callout
      tone="neutral"
      title={t(hasChoice ? 'chooser.picked' : 'chooser.title')}
      action={
        <Button
          size="sm"
          variant={hasChoice ? 'secondary' : 'primary'}
          disabled={isOpen}
          onClick={() => void actions.pickSystem()}
        >
          {isOpen && <Spinner />}
          {t(hasChoice ? 'chooser.again' : 'chooser.button')}
        </Button>
      }
    >
      {!hasChoice && t('chooser.body')}
    </Callout>
  );
}

/**
 * These notices get the warning colour and the text key given here; the others are shown in the
 * danger colour, with a key made of "results." and the notice itself.
 */
const GENTLE_NOTICES = {
  selectionLost: 'selectionLost',
  chooserCancelled: 'chooser.cancelled',
  chooserRefused: 'chooser.refused',
  invalid_source: 'results.invalid_source',
} as const;
/**
 * Narrows the type too: after it, Notice knows that what remains is "failed" or one of the other
 * refusals.
 */
const isGentle = (notice: PickerNotice): notice is keyof typeof GENTLE_NOTICES => notice in GENTLE_NOTICES;

function Notice({ notice }: { notice: PickerNotice }) {
  if (isGentle(notice)) return <span className="text-warning">{t(GENTLE_NOTICES[notice])}</span>;
  return <span className="text-danger">{t(`results.${notice}`)}</span>;
}

/**
 * The status line tells what is selected unless a notice takes its place, and it also serves as
 * the share button's description. Share is off without a source, and both buttons are off while
 * sharing.
 */
function Footer({ request, actions }: { request: ScreenSharePickerRequest; actions: PickerActions }) {
  const notice = usePicker((state) => state.notice);
  const isSharing = usePicker((state) => state.isSharing);
  // Looked up in the open tab, so a choice made in another tab does not count here.
  const source = usePicker(selectedSource);
  // Rounded up and never below zero: with 14 600 ms left it is 15, and the countdown shows; with
  // 15 100 ms left it is 16, and the hint still stands.
  const secondsLeft = Math.max(0, Math.ceil((request.expiresAt - useNow(1_000)) / 1_000));
  const selection = source ? t('selected', { label: sourceName(source) }) : t('selectedNone');
  return (
    <footer className="sticky bottom-0 mt-auto flex shrink-0 items-center gap-3 border-line border-t bg-frame px-5 py-3">
      <div className="min-w-0 flex-1">
        <p id="picker-status" role="status" className={notice ? 'text-body-sm' : 'truncate text-body-sm'}>
          {notice ? <Notice notice={notice} /> : selection}
        </p>
        <p className="text-caption text-muted">
          {secondsLeft <= COUNTDOWN_S ? t('expiresIn', { seconds: secondsLeft }) : t('hint')}
        </p>
      </div>
      <Button variant="ghost" disabled={isSharing} onClick={actions.cancel}>
        {t('cancel')}
      </Button>
      <Button
        variant="primary"
        disabled={!source || isSharing}
        aria-describedby="picker-status"
        onClick={() => void actions.share()}
      >
        {isSharing && <Spinner />}
        {t(isSharing ? 'sharing' : 'share')}
      </Button>
    </footer>
  );
}
