// Who gets past the front door: programs of this machine, and our own pages. No other page of any browser does.
import type { IncomingHttpHeaders } from 'node:http';
import { Refusal } from './refusal';

export type Visit = { method: string; headers: IncomingHttpHeaders };
export type Places = {
  origin: string;
  /** The origin of our own pages. Any other may hold what another user has left there. */
  portal: string;
  hosts: ReadonlySet<string>;
};

export const hostOf = (origin: string) => new URL(origin).host;
export const isAtPortal = (host: string | undefined, { origin, portal }: Pick<Places, 'origin' | 'portal'>) =>
  portal === origin || host === hostOf(portal);

export function checkVisitor({ method, headers }: Visit, places: Places): Refusal | null {
  const { origin, portal, hosts } = places;
  // A foreign name that resolves to this machine would make its pages look like ours to the browser.
  if (!hosts.has(headers.host ?? '')) return new Refusal(421, 'wrong_host', `This server answers at ${origin} only.`);

  const site = headers['sec-fetch-site'];
  const isOtherSite = site === 'cross-site' || site === 'same-site';
  const isLeftHere = site === 'same-origin' && !isAtPortal(headers.host, places);
  const isFromElsewhere = (headers.origin ?? portal) !== portal || isOtherSite || isLeftHere;
  const followsLink = method === 'GET' && headers['sec-fetch-dest'] === 'document';
  return isFromElsewhere && !followsLink ? new Refusal(403, 'foreign_origin', 'Other pages may not call.') : null;
}
