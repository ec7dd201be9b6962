// Reads what a request brings: never more than a bound, and checked before anyone sees it.
import type { IncomingMessage } from 'node:http';
import type { HttpBindings } from '@hono/node-server';
import * as v from 'valibot';
import { Refusal } from './refusal';

export type NodeRequest = { Bindings: HttpBindings };
export type Call = { env: HttpBindings };

const MAX_BODY_BYTES = 65_536;

export async function readBytes(request: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  try {
    for await (const part of request.iterator({ destroyOnReturn: false })) {
      size += part.length;
      if (size > maxBytes) break;
      parts.push(part);
    }
  } catch {
    throw new Refusal(400, 'invalid_request', 'The body broke off.');
  }
  if (size > maxBytes) throw new Refusal(413, 'too_large', `A body may have ${maxBytes} bytes.`);
  return Buffer.concat(parts);
}

/** A request without a body counts as `{}`. */
export async function readBody<Schema extends v.GenericSchema>(call: Call, schema: Schema, maxBytes = MAX_BODY_BYTES) {
  const text = (await readBytes(call.env.incoming, maxBytes)).toString();
  const checked = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), text || '{}');
  if (checked.success) return checked.output as v.InferOutput<Schema>;
  const field = v.getDotPath(checked.issues[0]) ?? 'body';
  throw new Refusal(400, 'invalid_request', `Not valid: ${field}`, { details: { field } });
}
