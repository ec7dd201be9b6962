// Lets a remote viewer work in a service's page, through the DevTools protocol. What only somebody at this computer
// could answer, such as dialogs and file choosers, does not open, and the viewer is told.
import { randomBytes } from 'node:crypto';
import type { Page, RemoteAct } from '../../../../host/api';
import { resolveLiveViewSettings } from '../../../../shared/app/settings';
import { createEvent } from '../../../../shared/base/event';
import type { LiveViewNoticeKind } from '../../../../shared/sharing/live-view-vocabulary';
import { isHttpUrl } from '../../../base/addresses/address-policy';
import type { DebuggerConsumer, ViewManagerDeps } from '../manager/manager-deps';
import type { ViewEntry } from '../service-view';
import { attachAllowed, isCurrent, livingView, type Stage } from '../stage';
import { liveViewDialogGuardScript, liveViewDialogRestoreScript } from './live-view-dialog-guard';

/** Choices that the page draws itself, so that the viewer sees them too. */
const REMOTE_SELECT_CSS = 'select{appearance:base-select}select::picker(select){appearance:base-select}';
const LIVE_VIEW_GUARD_CONSUMER = 'liveview:filechooser';

export type RemoteControlHooks = {
  notice(kind: LiveViewNoticeKind, detail?: string): void;
  offerUrl(address: string, kind: 'popup' | 'external'): void;
};

type Control = {
  hooks: RemoteControlHooks;
  /** The name under which the page's own functions are kept. */
  readonly key: string;
  guarded: { readonly page: Page; release(): Promise<void> } | null;
};
/** The style in the view's current document. */
type Style = { documentNumber: number; key: string | null };

export type RemoteControl = ReturnType<typeof createRemoteControl>;
export type RemoteControlDeps = {
  application: Pick<ViewManagerDeps, 'settings' | 'log' | 'now' | 'pageDebugger'>;
  stage: Stage;
};

export function createRemoteControl(deps: RemoteControlDeps) {
  const { application, stage } = deps;
  const { settings, log, now } = application;
  const controls = new Map<string, Control>();
  const styles = new WeakMap<ViewEntry, Style>();
  const changed = createEvent<string>((error) => log.error('pendengar kendali jarak jauh gagal', { err: error }));

  function tell(id: string, what: string, run: (hooks: RemoteControlHooks) => void) {
    const hooks = controls.get(id)?.hooks;
    if (!hooks) return;
    try {
      run(hooks);
    } catch (error) {
      log.warn(what, { id, err: error });
    }
  }
  const notice = (id: string, kind: LiveViewNoticeKind) =>
    tell(id, 'pemberitahuan ke viewer gagal', (hooks) => hooks.notice(kind));

  function guardOf(id: string, { key }: Control): DebuggerConsumer {
    const source = liveViewDialogGuardScript(key);
    /** The script's number in each target, the page itself included. */
    const scripts = new Map<string | null, string>();
    async function removeScript(send: Parameters<DebuggerConsumer['apply']>[0], target: string | null) {
      const identifier = scripts.get(target);
      scripts.delete(target);
      if (identifier) await send('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(() => {});
    }
    return {
      async apply(send, { sessionId, type }) {
        if (type !== 'page' && type !== 'iframe') return;
        await send('Page.enable');
        await send('Page.setInterceptFileChooserDialog', { enabled: true });
        await removeScript(send, sessionId);
        const script = { source, runImmediately: true };
        const answer = (await send('Page.addScriptToEvaluateOnNewDocument', script)) as { identifier?: string };
        if (answer.identifier) scripts.set(sessionId, answer.identifier);
      },
      async clear(send, { sessionId, type }) {
        if (type !== 'page' && type !== 'iframe') return;
        await send('Page.setInterceptFileChooserDialog', { enabled: false }).catch(() => {});
        await removeScript(send, sessionId);
      },
      onEvent(method) {
        if (method === 'Page.fileChooserOpened') notice(id, 'file_chooser_blocked');
      },
    };
  }

  async function addStyle(view: ViewEntry) {
    const { page, document } = view;
    const style: Style = { documentNumber: document.docGen, key: null };
    if (styles.get(view)?.documentNumber === document.docGen) return;
    styles.set(view, style);
    const key = await page.insertStyle(REMOTE_SELECT_CSS);
    style.key = key;
    const isStillWanted = isCurrent(stage, view) && controls.has(view.id);
    if (!isStillWanted && document.docGen === style.documentNumber) await removeStyle(view);
  }

  async function removeStyle(view: ViewEntry) {
    const style = styles.get(view);
    if (!style?.key) return; // none, or still on its way: `addStyle` takes care of it
    styles.delete(view);
    if (!view.page.isDestroyed) await view.page.removeStyle(style.key);
  }

  /** Every new document needs it; the guard's own script may come too late for the first. */
  function prepareDocument(view: ViewEntry, control: Control) {
    if (view.isClosing || view.page.isDestroyed) return;
    view.page.mainFrame?.run(liveViewDialogGuardScript(control.key)).catch(() => {});
    addStyle(view).catch(() => styles.delete(view));
  }

  function guard(view: ViewEntry, control: Control) {
    const { id, page } = view;
    if (view.isClosing || page.isDestroyed) return;
    if (control.guarded?.page !== page) {
      void control.guarded?.release();
      control.guarded = { page, release: async () => {} };
      try {
        const lease = application.pageDebugger.use(
          page,
          LIVE_VIEW_GUARD_CONSUMER,
          guardOf(id, control),
          log.child('liveview-guard'),
        );
        control.guarded = { page, release: () => lease.release() };
      } catch (error) {
        log.warn('penjaga CDP Tampilan Langsung tidak terpasang', { id, err: error });
      }
    }
    if (page.mainFrame) prepareDocument(view, control);
  }

  function unguard(view: ViewEntry | null, control: Control) {
    control.guarded?.release().catch(() => {});
    control.guarded = null;
    const page = view?.page;
    if (!view || !page || page.isDestroyed || view.isClosing) return;
    page.remote.end();
    removeStyle(view).catch(() => {});
    const top = page.mainFrame;
    const script = liveViewDialogRestoreScript(control.key);
    for (const frame of top ? [top, ...top.framesBelow] : []) frame.run(script).catch(() => {});
  }

  function end(id: string) {
    const control = controls.get(id);
    if (!control) return;
    controls.delete(id);
    unguard(livingView(stage, id), control);
    log.info('penjaga kendali Tampilan Langsung dilepas', { id });
    changed.emit(id);
  }

  function begin(id: string, hooks: RemoteControlHooks) {
    const known = controls.get(id);
    if (known) {
      known.hooks = hooks;
      return;
    }
    const control: Control = { hooks, key: `__hvlv_${randomBytes(9).toString('hex')}`, guarded: null };
    controls.set(id, control);
    const view = livingView(stage, id);
    if (view) guard(view, control);
    log.info('penjaga kendali Tampilan Langsung dipasang', { id });
    changed.emit(id);
  }

  function mayInject(view: ViewEntry): boolean {
    const isLocked = stage.isAppLocked && !resolveLiveViewSettings(settings.get()).allowWhileLocked;
    const { page } = view;
    return (
      !page.isDestroyed &&
      !page.isCrashed &&
      controls.has(view.id) &&
      view.automation === null &&
      attachAllowed(stage, view.id) &&
      !isLocked
    );
  }

  /** Calls for the control that the view is under, if any. */
  const underControl = (view: ViewEntry, run: (view: ViewEntry, control: Control) => void) => {
    const control = controls.get(view.id);
    if (control) run(view, control);
  };
  stage.opened.on((view) => {
    view.page.onDocumentReady(() => underControl(view, prepareDocument));
    underControl(view, guard);
  });
  stage.closing.on((view) => underControl(view, unguard));

  return Object.freeze({
    /** Null ends the control. It outlives the service's view, and holds for the next one. */
    setRemoteControl(id: string, hooks: RemoteControlHooks | null) {
      if (hooks) begin(id, hooks);
      else end(id);
    },
    /** False: the viewer may do nothing now, and `work` did not run. */
    injectRemote(id: string, work: (page: Page) => void): boolean {
      const view = livingView(stage, id);
      if (!view || !mayInject(view)) return false;
      try {
        work(view.page);
      } finally {
        view.input.remoteAt = now();
        view.lastUse.touch('viewer');
      }
      return true;
    },
    /** Past every lock: a button that stays down would go on selecting and dragging. */
    releaseButtons(id: string, ups: ReadonlyArray<RemoteAct & { type: 'mouseUp' }>) {
      const page = livingView(stage, id)?.page;
      page?.remote.send(ups).catch((error) => log.debug('tombol tetikus gagal dilepas', { id, err: error }));
    },

    /** Somebody took control of the service, or gave it back. */
    onChange: changed.on,
    isControlled: (id: string) => controls.has(id),
    notice,
    offerUrl(id: string, address: string, kind: 'popup' | 'external') {
      if (isHttpUrl(address)) tell(id, 'menawarkan tautan ke viewer gagal', (hooks) => hooks.offerUrl(address, kind));
    },
    end,
  });
}
