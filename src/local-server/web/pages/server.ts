// How the pages call their server.
import { usualOrigin } from '../../../shared/online/usual-origin';
import type { SignedIn } from '../contract';

const SESSION_KEY = 'hv.session';

/** Where the server still is after its next start, also for programs. */
export const USUAL_ORIGIN = usualOrigin(location.origin);

export class Refused extends Error {
  constructor(
    readonly code: string,
    /** The desktop's own words, or the field that was not valid. */
    readonly detail = '',
    readonly maybeSent = false,
  ) {
    super(code);
  }
}

/** A POST when there is a body. */
export async function request(path: string, body?: object, signal?: AbortSignal) {
  const headers = { 'X-HV-Session': localStorage.getItem(SESSION_KEY) ?? '' };
  const post = body && { method: 'POST', body: JSON.stringify(body) };
  const response = await fetch(`/web/${path}`, { headers, signal, ...post }).catch(() => null);
  if (!response) throw new Refused('unreachable');
  if (response.ok) return response;
  const { error } = await response.json().catch(() => ({}));
  throw new Refused(error?.code ?? 'internal', error?.details?.field);
}

export const ask = async <Answer>(path: string, body?: object): Promise<Answer> => (await request(path, body)).json();

/** Signs in by one of the three ways, and goes on to `path` or where that way leads. */
export async function enter(way: 'sign-in' | 'sign-up' | 'handoff', body: object, path?: string) {
  const signedIn = await ask<SignedIn>(way, body);
  localStorage.setItem(SESSION_KEY, signedIn.key);
  location.replace(signedIn.path ?? path ?? location.pathname + location.search);
}
