// Who gets past the front door: programs of this machine, and our own pages. No other page of any browser does.
import type { IncomingHttpHeaders } from 'node:http';
import { Refusal } from './refusal';

export type Visit = { method: string; headers: IncomingHttpHeaders };

export function checkVisitor({ method, headers }: Visit, origin: string, hosts: ReadonlySet<string>): Refusal | null {
  // A foreign name that resolves to this machine would make its pages look like ours to the browser.
  if (!hosts.has(headers.host ?? '')) return new Refusal(421, 'wrong_host', `This server answers at ${origin} only.`);

  const site = headers['sec-fetch-site'];
  const isFromElsewhere = (headers.origin ?? origin) !== origin || site === 'cross-site' || site === 'same-site';
  const followsLink = method === 'GET' && headers['sec-fetch-dest'] === 'document';
  return isFromElsewhere && !followsLink ? new Refusal(403, 'foreign_origin', 'Other pages may not call.') : null;
}
