// A file that exists while the application runs. Finding it at a start means that the last run did not end in order.
import { readFileSync, rmSync } from 'node:fs';
import * as v from 'valibot';
import { DateTimeSchema } from '../../../shared/base/date-time';
import { APP_VERSION_PATTERN, UUID_V4_PATTERN } from '../../../shared/base/identifiers';
import { matching } from '../../../shared/base/schema-rules';
import { writeAtomic } from '../../base/storage/atomic-write';

const RunSchema = v.strictObject({
  sessionId: matching(UUID_V4_PATTERN),
  version: matching(APP_VERSION_PATTERN),
  startedAt: DateTimeSchema,
});
export type Run = v.InferOutput<typeof RunSchema>;
export type PreviousRun = { ended: 'in_order' | 'unknown' } | { ended: 'suddenly'; version: string };

export function createRunMarker(path: string) {
  return Object.freeze({
    /** Ask before this run writes its own marker. */
    readPrevious(): PreviousRun {
      try {
        const { version } = v.parse(RunSchema, JSON.parse(readFileSync(path, 'utf8')));
        return { ended: 'suddenly', version };
      } catch (error) {
        return { ended: (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'in_order' : 'unknown' };
      }
    },
    write: (run: Run): void => writeAtomic(path, JSON.stringify(v.parse(RunSchema, run))),
    remove: (): void => rmSync(path, { force: true }),
  });
}
