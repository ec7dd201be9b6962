// What the tunnel program says: one JSON object on each line.
import type { Readable } from 'node:stream';
import { isRecord } from '../../../../shared/base/identifiers';
import { validPort } from '../profiles/address-forms';

export type SidecarLine =
  /** `port` is null when the program names an address that is not this computer's. */
  | { event: 'ready'; port: number | null }
  | { event: 'status'; handshakeAt: string | null; rx: number | null; tx: number | null }
  | { event: 'error'; code: string }
  | { event: 'not_json' };

const MAX_LINE = 65_536;

/** Null: nothing that we know. */
export function parseSidecarLine(line: string): SidecarLine | null {
  let raw: unknown;
  try {
    raw = JSON.parse(line);
  } catch {
    return { event: 'not_json' };
  }
  if (!isRecord(raw)) return null;
  const { event } = raw;
  const text = (name: string) => (typeof raw[name] === 'string' ? raw[name] : '');
  const count = (name: string) => (Number.isFinite(raw[name]) ? Number(raw[name]) : null);

  if (event === 'ready') {
    const port = Number(/^127\.0\.0\.1:(\d{1,5})$/.exec(text('http'))?.[1]);
    return { event, port: validPort(port) ? port : null };
  }
  if (event === 'error') return { event, code: /^[a-z_]{1,32}$/.test(text('code')) ? text('code') : 'internal' };
  if (event !== 'status') return null;
  const at = text('handshake').length <= 64 ? Date.parse(text('handshake')) : Number.NaN;
  return { event, handshakeAt: Number.isNaN(at) ? null : new Date(at).toISOString(), rx: count('rx'), tx: count('tx') };
}

/** A line that is too long arrives as null; it is never held in memory. */
export function readLines(stream: Readable, onLine: (line: string | null) => void) {
  let begun = '';
  stream.setEncoding('utf8').on('data', (part: string) => {
    const lines = (begun + part).split('\n');
    begun = lines.pop()!.slice(0, MAX_LINE + 1);
    for (const line of lines) onLine(line.length > MAX_LINE ? null : line);
  });
}

/** Hides whatever could be a key. */
export const scrub = (line: string) => line.replace(/[A-Za-z0-9+/]{32,}={0,2}/g, '[disamarkan]').slice(0, 300);
