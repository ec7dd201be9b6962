// What the browser itself opens over a page: its print preview and its file chooser. They lie above everything that we
// draw, so that a lock has to take them away, and they keep the keys that would lock.
//
// The preview is a page, which tells us its keys. A file chooser is a window of the desktop: there the display gives us
// only the keys that must work everywhere.
import { setTimeout as pause } from 'node:timers/promises';
import type { KeyRule, Modifier } from '../../api';
import { acceleratorOf } from '../../desktop/accelerator';
import type { X11KeyGrabs } from '../../desktop/x11-key-grabs';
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
  keyGrabs: Pick<X11KeyGrabs, 'grab'>;
  /** Runs in the preview: see print-preview.entry.ts. */
  previewScript: () => string;
  onKey: (pressed: PressedKey) => void;
  report: ReportError;
};

export function createBrowserDialogs({ engine, os, keyGrabs, previewScript, onKey, report }: BrowserDialogsDeps) {
  const opened = createEventSource(report);
  const previews = new Map<string, Promise<ProtocolTarget>>();
  /** How each gives its keys back. */
  const choosers = new Map<XWindow, Array<() => void>>();
  let keys: readonly KeyRule[] = [];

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
    opened.emit();
  });
  engine.onTargetGone(({ targetId }) => previews.delete(targetId));

  const takeKeys = (chooser: XWindow) =>
    keys.flatMap(({ key, modifiers, isKept }) => {
      if (!isKept || key === undefined) return [];
      const accelerator = acceleratorOf({ key, modifiers });
      if (!accelerator) return [];
      const has = (modifier: Modifier) => modifiers.includes(modifier);
      const held = { ctrlKey: has('control'), altKey: has('alt'), shiftKey: has('shift'), metaKey: has('meta') };
      return keyGrabs.grab(accelerator, () => onKey({ key, code: '', ...held }), chooser) ?? [];
    });

  os.onDialogsChanged((open) => {
    for (const [chooser, giveBack] of choosers) {
      if (open.includes(chooser)) continue;
      choosers.delete(chooser);
      for (const release of giveBack) release();
    }
    for (const chooser of open) {
      if (choosers.has(chooser)) continue;
      choosers.set(chooser, takeKeys(chooser));
      opened.emit();
    }
  });

  return Object.freeze({
    onOpened: opened.listen,
    /** Counts from the next chooser on. */
    setKeys(rules: readonly KeyRule[]) {
      keys = rules;
    },
    closeAll() {
      for (const preview of previews.values()) preview.then(closePreview).catch(() => {}); // it has just gone
      os.closeDialogs().catch(report);
    },
  });
}
