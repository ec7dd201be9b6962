// Starts the process that runs key-hold.ts, and speaks to it.
//
// Whatever stops the application must not stop that process, or the keyboard would be dead in all programs: not Ctrl+Z
// in the terminal, so it has a session of its own, and not somebody who goes from parent to child, so it has no parent.
import { type ChildProcess, spawn } from 'node:child_process';
import type { HeldKeys, KeyRule } from '../../api';
import { createEventSource, type ReportError } from '../../events';
import { type PressedKey, toWireRules } from '../../in-page/key-rules';
import type { WireKeyRule } from '../../in-page/page-wire';
import { waitAtMost } from '../../wait-at-most';
import type { XWindow } from '../../x11-link';
import type { DragRegions } from '../window/drag-regions';
import type { ToldKey } from './key-hold';

export type HoldRequest =
  | { type: 'watch'; window: XWindow }
  | { type: 'hold' | 'holdInput' | 'letGo'; id: number }
  | { type: 'dragRegions'; regions: DragRegions }
  | { type: 'key'; key: ToldKey }
  | { type: 'hidingKeys'; rules: readonly WireKeyRule[] }
  | { type: 'dialogs'; open: readonly XWindow[] }
  | { type: 'click' | 'dropEarlierKeys' };
/** A number: that hold is in force. */
export type HoldNews = number | { hidingKey: PressedKey } | { error: unknown };
export type KeyHoldProcess = ReturnType<typeof createKeyHoldProcess>;
/** `environment` names the display. Null: it cannot hold keys. */
export type KeyHoldProcessDeps = { file: string; environment: NodeJS.ProcessEnv | null; report: ReportError };

const ANSWER_LIMIT_MS = 250;

export function createKeyHoldProcess({ file, environment, report }: KeyHoldProcessDeps) {
  const hidingKey = createEventSource<PressedKey>(report);
  let child: ChildProcess | null = null;
  let hidingRules: readonly WireKeyRule[] = [];
  let lastId = 0;
  const awaited = new Map<number, () => void>();

  const send = (request: HoldRequest) => void (child?.connected && child.send(request, () => {})); // it may have ended

  function hear(news: HoldNews) {
    if (typeof news !== 'number') return 'error' in news ? report(news.error) : hidingKey.emit(news.hidingKey);
    awaited.get(news)?.();
    awaited.delete(news);
  }

  function start(env: NodeJS.ProcessEnv) {
    const started = spawn('/bin/sh', ['-c', '"$0" "$1" &', process.execPath, file], {
      env,
      detached: true,
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    });
    started.on('message', hear).on('error', report).unref();
    started.channel?.unref();
    return started;
  }

  function hold(type: 'hold' | 'holdInput' = 'hold'): HeldKeys {
    const id = ++lastId;
    send({ type, id });
    return { letGo: () => send({ type: 'letGo', id }) };
  }

  return Object.freeze({
    /** From now on the display tells of the window's keys. */
    watch(window: XWindow) {
      if (!environment) return;
      child ??= start(environment);
      send({ type: 'watch', window });
      send({ type: 'hidingKeys', rules: hidingRules });
    },
    /** These arrive nowhere else, whoever has the keyboard in the window or in one of its dialogs. */
    onHidingKey: hidingKey.listen,
    setHidingKeys(rules: readonly KeyRule[]) {
      hidingRules = toWireRules(rules);
      send({ type: 'hidingKeys', rules: hidingRules });
    },
    setDialogs: (open: readonly XWindow[]) => send({ type: 'dialogs', open }),
    /** Until they are let go, but never for long. */
    hold: () => hold(),
    /** Clicks wait, too, also in other programs. Answers once nothing can slip through any more. */
    async holdInput(): Promise<() => void> {
      const { letGo } = hold('holdInput');
      const id = lastId;
      if (child) await waitAtMost(ANSWER_LIMIT_MS, new Promise<void>((done) => awaited.set(id, done)));
      return letGo;
    },
    setDragRegions: (regions: DragRegions) => send({ type: 'dragRegions', regions }),
    keyTold: (key: ToldKey) => send({ type: 'key', key }),
    clickTold: () => send({ type: 'click' }),
    dropEarlierKeys: () => send({ type: 'dropEarlierKeys' }),
    /** The process ends, too, and the display lets everything go that it held. */
    stop: () => void (child?.connected && child.disconnect()),
  });
}
