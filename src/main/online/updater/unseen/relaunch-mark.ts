// An installation that nobody asked for leaves a mark, so that the next start brings the window back as it was and
// knows whether the new version really runs.
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';

const MAX_AGE_MS = 15 * 60_000;

const MarkSchema = v.strictObject({
  version: v.pipe(v.string(), v.minLength(1), v.maxLength(64)),
  window: v.picklist(['hidden', 'minimized', 'background', 'focused']),
  at: v.pipe(v.number(), v.integer(), v.minValue(1)),
  /** The installation failed when the services had already stopped. */
  recover: v.optional(v.literal(true)),
});
export type RelaunchMark = v.InferOutput<typeof MarkSchema>;
export type WindowState = RelaunchMark['window'];
export type FoundMark = RelaunchMark & { readonly isFresh: boolean };

export type RelaunchMarks = ReturnType<typeof createRelaunchMarks>;

export function createRelaunchMarks({ userData, now, log }: { userData: string; now: () => number; log: Logger }) {
  const path = join(userData, 'update-relaunch.json');

  const clear = (): boolean =>
    attempt(
      () => {
        rmSync(path, { force: true });
        return true;
      },
      (err) => {
        log.warn('penanda mulai ulang tidak terhapus', { err });
        return false;
      },
    );

  return Object.freeze({
    write: (mark: Omit<RelaunchMark, 'at'>) =>
      attempt(
        () => writeAtomic(path, `${JSON.stringify({ ...mark, at: now() })}\n`),
        (err) => log.warn('penanda mulai ulang tidak tersimpan', { err }),
      ),
    clear,
    /** Once, at the start. One that cannot be removed must not keep the window away at every start. */
    take(): FoundMark | null {
      const text = attempt(
        () => readFileSync(path, 'utf8'),
        () => null,
      );
      if (text === null) return null;
      const isRemoved = clear();
      const raw: unknown = attempt(
        () => JSON.parse(text),
        () => null,
      );
      const read = v.safeParse(MarkSchema, raw);
      if (!read.success) {
        log.warn('penanda mulai ulang rusak; diabaikan');
        return null;
      }
      const age = now() - read.output.at;
      return { ...read.output, isFresh: isRemoved && age >= 0 && age <= MAX_AGE_MS };
    },
  });
}

/** Another version runs than the one that was to be installed. */
export const hasFailed = ({ version, recover }: FoundMark, currentVersion: string) =>
  recover === true || version !== currentVersion;

/** How the window comes up; null is an ordinary start. */
export function startStateAfter(found: FoundMark | null, currentVersion: string): 'hidden' | 'minimized' | null {
  if (!found?.isFresh || (found.version !== currentVersion && !found.recover)) return null;
  if (found.window === 'hidden') return 'hidden';
  return found.window === 'focused' ? null : 'minimized';
}
