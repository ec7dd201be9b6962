// What the browser itself opens over a page: its print preview and its file chooser. They lie above everything that we
// draw, so that a lock has to take them away.
//
// The file dialogs of the application and of downloads are such windows, too. Those belong to whoever has asked for them.
//
// The preview is a page, which tells us its keys. A file chooser is a window of the desktop: there the display takes the
// keys that must work everywhere, see key-hold.ts.
import { setTimeout as pause } from 'node:timers/promises';
import type { Page, Unsubscribe } from '../../api';
import { createEventSource, type ReportError } from '../../events';
import type { PressedKey } from '../../in-page/key-rules';
import type { XWindow } from '../../x11-link';
import type { Engine, TargetFact } from '../engine';
import type { ProtocolTarget } from '../protocol/protocol';
import type { OsWindow } from './os-window';

export const PRINT_PREVIEW = 'chrome://print/';
/** Closing the target would leave the page waiting for its printer. */
const CLOSE_PREVIEW = `chrome.send('dialogClose', [''])`;

const CLOSE_TRIES = 40;
const CLOSE_PAUSE_MS = 250;

export type BrowserDialogsDeps = {
  engine: Pick<Engine, 'onTarget' | 'onTargetGone' | 'protocol'>;
  os: Pick<OsWindow, 'onDialogsChanged' | 'closeDialogs'>;
  /** Runs in the preview: see print-preview.entry.ts. */
  previewScript: () => string;
  onKey: (pressed: PressedKey) => void;
  /** A page opens a file chooser only right after a click or key in it. */
  lastUsedPage: () => Page | null;
  report: ReportError;
};

export function createBrowserDialogs({ engine, os, previewScript, onKey, lastUsedPage, report }: BrowserDialogsDeps) {
  const opened = createEventSource<{ page: Page | null }>(report);
  const previews = new Map<string, Promise<ProtocolTarget>>();
  let dialogs: readonly XWindow[] = [];
  /** What others have asked the person for, each with its window as soon as that is there. */
  const others = new Set<{ window: XWindow | null }>();

  /** The pages of the preview lie in frames of their own, which have the keyboard after a click there. */
  async function listenIn(target: ProtocolTarget): Promise<void> {
    const { protocol } = engine;
    const source = previewScript();
    protocol.onAttached(
      target,
      ({ sessionId, targetId }) => void listenIn(protocol.adopt(sessionId, targetId, 'frame')),
    );
    target.on('Runtime.bindingCalled', ({ payload }) => onKey(JSON.parse(payload) as PressedKey));
    await Promise.allSettled([
      target.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }),
      target.send('Runtime.enable'),
      target.send('Runtime.addBinding', { name: 'tellKey' }),
      target.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      target.send('Runtime.evaluate', { expression: source }),
    ]);
  }

  async function watch(targetId: string): Promise<ProtocolTarget> {
    const preview = await engine.protocol.attach(targetId, 'other');
    void listenIn(preview);
    return preview;
  }

  /** One that has just opened does not listen yet. */
  async function closePreview(preview: ProtocolTarget) {
    for (let tries = 0; tries < CLOSE_TRIES && !preview.isGone; tries++) {
      await preview.send('Runtime.evaluate', { expression: CLOSE_PREVIEW });
      await pause(CLOSE_PAUSE_MS, undefined, { ref: false });
    }
  }

  engine.onTarget(({ targetId, url }: TargetFact) => {
    if (!url.startsWith(PRINT_PREVIEW) || previews.has(targetId)) return;
    const preview = watch(targetId);
    preview.catch(() => {}); // closed at once
    previews.set(targetId, preview);
    opened.emit({ page: null });
  });
  engine.onTargetGone(({ targetId }) => previews.delete(targetId));

  function isOfOthers(dialog: XWindow): boolean {
    const expected = [...others].find(({ window }) => window === null);
    if (expected) expected.window = dialog;
    return expected !== undefined;
  }

  os.onDialogsChanged((open) => {
    const added = open.filter((dialog) => !dialogs.includes(dialog));
    dialogs = open;
    if (added.filter((dialog) => !isOfOthers(dialog)).length > 0) opened.emit({ page: lastUsedPage() });
  });

  return Object.freeze({
    onOpened: opened.listen,
    /** Until the answer is called, the next dialog is none of the browser's: it is neither told nor closed here. */
    leaveNext(): Unsubscribe {
      const other = { window: null };
      others.add(other);
      return () => void others.delete(other);
    },
    closeAll() {
      for (const preview of previews.values()) preview.then(closePreview).catch(() => {}); // it has just gone
      const spared = [...others].map(({ window }) => window);
      os.closeDialogs((dialog) => !spared.includes(dialog)).catch(report);
    },
  });
}
