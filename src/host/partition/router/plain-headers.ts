// The headers of plain requests and answers on their way through the router, as flat lists of names and values.
import type { IncomingMessage } from 'node:http';

export const MAX_HEADER_BYTES = 256 * 1024; // what the browser itself accepts
const HOP_HEADER = /^(?:connection|keep-alive|proxy-connection|proxy-authorization|proxy-authenticate|upgrade)$/i;
const VALID_NAME = /^[\w!#$%&'*+.^`|~-]+$/;
const CONTROL_CHARACTERS = /[^\t\x20-\x7e\x80-\xff]/g;

const toPairs = (raw: readonly string[]) =>
  raw.flatMap((name, index) => (index % 2 === 0 ? [[name, raw[index + 1] ?? ''] as const] : []));

export const endToEndHeaders = (raw: readonly string[]): string[] =>
  toPairs(raw)
    .filter(([name]) => !HOP_HEADER.test(name))
    .flat();

/** In a form that Node agrees to write. */
export function answerHeaders(raw: readonly string[]): string[] {
  const pairs = toPairs(endToEndHeaders(raw))
    .filter(([name]) => VALID_NAME.test(name))
    .map(([name, value]) => [name, value.replace(CONTROL_CHARACTERS, ' ')] as const);
  const isLength = ([name]: readonly string[]) => name?.toLowerCase() === 'content-length';
  const isChunked = pairs.some(([name]) => name.toLowerCase() === 'transfer-encoding');
  // The length comes last: once Node has seen it, it spoils a file name that is not ASCII.
  const length = isChunked ? [] : pairs.filter(isLength).slice(0, 1);
  return [...pairs.filter((pair) => !isLength(pair)), ...length].flat();
}

/** Whether the request shows that a page of another origin makes it, and that it is no navigation of a window. */
export function isFromElsewhere({ url = '', headers }: Pick<IncomingMessage, 'url' | 'headers'>): boolean {
  // Pages cannot forge these, but the browser sends them to this computer alone.
  const site = headers['sec-fetch-site'];
  if (site !== undefined) return site === 'cross-site' && headers['sec-fetch-dest'] !== 'document';
  if (headers['upgrade-insecure-requests'] !== undefined) return false; // only navigations have it
  return headers.origin !== undefined && headers.origin !== new URL(url).origin;
}
