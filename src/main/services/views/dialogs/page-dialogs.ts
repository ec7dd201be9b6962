// Draws the alerts and confirmations of service pages. They name the page's host, so that no page can pose as the
// application, and they close as soon as the person cannot see the page any more. The page waits meanwhile.
import type { Frame, MessageBox, Page, Window } from '../../../../host/api';
import { createEndings } from '../../../../shared/base/endings';
import type { Lang } from '../../../../shared/base/language';
import type { ShownDialogKind } from '../../../../shared/services/page-messages';
import { displayHost } from '../../../base/addresses/address-policy';
import { t } from '../../../base/texts/texts';
import { showGatedDialog } from '../../permissions/gated-dialog';
import type { ViewEntry } from '../service-view';
import { contentBlocked, isCurrent, liveWindow, ownerOf, type PageOwner, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { createPageDialogLimiter, type PageDialogLimiter } from './page-dialog-limiter';

/** A page that has waited needs a moment before it answers again. */
const GRACE_MS = 20_000;

export type DialogText = { host: string; kind: ShownDialogKind; message: string; offersToStop: boolean; lang: Lang };

export function pageDialogBox({ host, kind, message, offersToStop, lang }: DialogText): MessageBox {
  const says = t(lang, 'pageDialog.says', { host });
  const ok = t(lang, 'pageDialog.ok');
  const isQuestion = kind === 'confirm';
  return {
    type: 'none',
    title: says,
    message: says,
    detail: message,
    buttons: isQuestion ? [ok, t(lang, 'pageDialog.cancel')] : [ok],
    defaultButton: 0,
    cancelButton: isQuestion ? 1 : 0,
    plainButtons: true,
    ...(offersToStop && { checkbox: { label: t(lang, 'pageDialog.suppress'), isChecked: false } }),
  };
}

export type PageDialogs = ReturnType<typeof createPageDialogs>;
export type PageDialogsDeps = {
  application: Pick<ViewsDeps, 'host' | 'lang' | 'log' | 'now'>;
  stage: Stage;
};

export function createPageDialogs({ application, stage }: PageDialogsDeps) {
  const { host, lang, log, now } = application;
  const rechecks = new Set<() => void>();
  const limiters = new WeakMap<Page, PageDialogLimiter>();

  function limiterOf(page: Page): PageDialogLimiter {
    const known = limiters.get(page) ?? createPageDialogLimiter();
    limiters.set(page, known);
    return known;
  }

  const windowOf = (owner: PageOwner): Window | null => {
    const window = owner.kind === 'popup' ? owner.popup.window : liveWindow(stage);
    return window && !window.isDestroyed && window.isVisible ? window : null;
  };

  /** The test that a dialog must pass for as long as it is open. */
  function stayTest(owner: PageOwner, page: Page, frame: Frame): () => boolean {
    const { view } = owner;
    const documentNumber = view.document.docGen;
    const isSameDocument = () => owner.kind === 'popup' || view.document.docGen === documentNumber;
    const isInPlace = () => owner.kind === 'popup' || stage.activeId === view.id;
    return () =>
      isCurrent(stage, view) &&
      !page.isDestroyed &&
      !page.isCrashed &&
      !frame.isDestroyed &&
      isSameDocument() &&
      !contentBlocked(stage, view.id) &&
      isInPlace() &&
      windowOf(owner) !== null;
  }

  /** Tells whenever the page may have gone out of sight. */
  function onSightChange(page: Page, listener: () => void) {
    rechecks.add(listener);
    const ends = createEndings([page.onDestroyed(listener), page.onProcessGone(listener), page.onCommitted(listener)]);
    return () => {
      rechecks.delete(listener);
      ends.endAll();
    };
  }

  async function show(page: Page, frame: Frame, kind: ShownDialogKind, message: string): Promise<boolean> {
    const owner = ownerOf(stage, page);
    if (!owner || owner.view.pageDialogSenders.has(page) || frame.isDestroyed || frame.isDetached) return false;
    const { view } = owner;
    const { origin } = frame;
    const hostName = displayHost(origin) ?? displayHost(frame.url);
    const parent = windowOf(owner);
    if (!hostName || !parent) return false;
    const source = origin && origin !== 'null' ? origin : hostName;
    const limiter = limiterOf(page);
    const turn = limiter.next(source);
    if (!turn) return false;

    const { id } = view;
    const box = pageDialogBox({ ...turn, host: hostName, kind, message, lang: lang() });
    view.pageDialogSenders.add(page);
    try {
      log.info('dialog halaman ditampilkan', { id, owner: owner.kind, kind });
      const mayStay = stayTest(owner, page, frame);
      const gate = { closed: () => !mayStay(), onChange: (listener: () => void) => onSightChange(page, listener) };
      const answer = await showGatedDialog(gate, id, (signal) => host.dialogs.messageBox({ ...box, signal }, parent));
      if (!answer) {
        log.info('dialog halaman dibatalkan: terkunci, Layar Privasi, atau halaman tidak di depan lagi', { id });
        return false;
      }
      if (answer.isChecked) limiter.block(source);
      return answer.button === 0;
    } catch (error) {
      log.warn('dialog halaman gagal ditampilkan', { id, err: error });
      return false;
    } finally {
      view.pageDialogSenders.delete(page);
      view.dialogPendingUntil = Math.max(view.dialogPendingUntil, now() + GRACE_MS);
    }
  }

  return Object.freeze({
    /** True only when the person chose OK. */
    show,
    /** Closes the dialogs whose page cannot be seen any more. */
    kickPageDialogs() {
      for (const recheck of [...rechecks]) recheck();
    },
    /** The view's page is silent because it, or a page that shares its process, waits for an answer. */
    pageDialogHoldsProcess({ page, pageDialogSenders }: ViewEntry): boolean {
      const { processId } = page;
      return [...pageDialogSenders].some(
        (other) => other === page || (!other.isDestroyed && processId !== 0 && other.processId === processId),
      );
    },
  });
}
