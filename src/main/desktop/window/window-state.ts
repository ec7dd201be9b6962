// What the main window remembers between runs: its place, and small marks of the features around it.
import { readFileSync } from 'node:fs';
import * as v from 'valibot';
import type { Rectangle } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import { JsonStore, type JsonStoreOptions } from '../../base/storage/json-store';

export const GPU_CRASH_HISTORY_MAX = 16;
const WRITE_DELAY_MS = 500;

const coordinate = v.pipe(v.number(), v.integer(), v.minValue(-100_000), v.maxValue(100_000));
const side = v.pipe(v.number(), v.integer(), v.minValue(100), v.maxValue(100_000));

export const WindowStateSchema = v.object({
  /** Where the window stands while it is neither maximized nor minimized. */
  bounds: v.optional(v.nullable(v.object({ x: coordinate, y: coordinate, width: side, height: side })), null),
  maximized: v.optional(v.boolean(), false),
  /** The service seen last; written by earlier versions only. */
  lastActive: v.optional(v.nullable(v.pipe(v.string(), v.maxLength(80))), null),
  /** Whether the user has been told that the closed window lives on in the tray. */
  closedHintShown: v.fallback(v.optional(v.boolean(), false), false),
  /** When the GPU process crashed, as ISO 8601 text. */
  gpuCrashes: v.fallback(
    v.optional(v.pipe(v.array(v.pipe(v.string(), v.maxLength(40))), v.maxLength(GPU_CRASH_HISTORY_MAX)), []),
    [],
  ),
});
export type WindowState = v.InferOutput<typeof WindowStateSchema>;

export type WindowStateOptions = { path: string; log: Logger } & Pick<JsonStoreOptions<WindowState>, 'timers'>;

export function openWindowState({ path, log, timers }: WindowStateOptions) {
  const store = new JsonStore<WindowState>({
    path,
    schema: WindowStateSchema,
    defaults: () => ({}),
    repair: () => ({}), // half a place is no place
    debounceMs: WRITE_DELAY_MS,
    asyncWrites: true,
    onError: (err, context) => log.warn(context, { err }),
    ...(timers && { timers }),
  });
  return Object.freeze({
    get: (): WindowState => store.get(),
    /** Throws, and changes nothing, when the result would not be valid. */
    update: (patch: Partial<WindowState>) => store.set({ ...store.get(), ...patch }),
    flush: () => store.flush(),
  });
}
export type WindowStateFile = ReturnType<typeof openWindowState>;

/** A look at the file for those who come before the window. It changes nothing and never fails. */
export function readWindowPlacement(path: string): { bounds: Rectangle | null; maximized: boolean } {
  try {
    const { bounds, maximized } = v.parse(WindowStateSchema, JSON.parse(readFileSync(path, 'utf8')));
    return { bounds, maximized };
  } catch {
    return { bounds: null, maximized: false };
  }
}
