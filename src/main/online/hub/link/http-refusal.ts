// Reads the error code from the answer with which the hub refused a link.
import type { IncomingMessage } from 'node:http';
import * as v from 'valibot';
import type { Timers } from '../../../base/timing/timers';

const MAX_BODY_BYTES = 8_192;
const READ_LIMIT_MS = 3_000;

const RefusalSchema = v.pipe(v.string(), v.parseJson(), v.object({ error: v.object({ code: v.string() }) }));

export function readErrorCode(response: IncomingMessage, timers: Pick<Timers, 'after'>): Promise<string | null> {
  return new Promise((resolve) => {
    let body = Buffer.alloc(0);
    function finish() {
      cancelTimer();
      const read = v.safeParse(RefusalSchema, body.toString());
      resolve(read.success ? read.output.error.code.slice(0, 64) : null);
    }
    const cancelTimer = timers.after(READ_LIMIT_MS, finish);
    response.on('data', (chunk: Buffer) => {
      if (body.length + chunk.length > MAX_BODY_BYTES) finish();
      else body = Buffer.concat([body, chunk]);
    });
    response.on('end', finish).on('error', finish).on('close', finish);
  });
}
