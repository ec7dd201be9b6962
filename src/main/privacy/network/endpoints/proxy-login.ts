// Which login a proxy gets when it asks for one. Only the proxy that a login was made for may see it.
import type { Session } from '../../../../host/api';
import { withoutBrackets } from '../profiles/address-forms';
import { LOCAL_HOST, type ProxyAuth } from './local-proxy';

export type ProxyLoginRequest = {
  /** Null when no living page is known behind the request. */
  readonly session: Session | null;
  readonly isProxy: boolean;
  readonly host: string;
  readonly port: number;
  readonly firstAttempt: boolean;
};
export type ProxyLoginContext = {
  /** The endpoint that the session is pointed at. */
  appliedFor(session: Session): { host: string; port: number; auth: ProxyAuth | null } | null;
  localByPort(port: number): ProxyAuth | null;
  /** One entry for each service that uses this remote proxy. */
  upstreamCandidates(host: string, port: number): ReadonlyArray<ProxyAuth | null>;
};
/** `rejected`: the proxy has refused the login that it was given before. */
export type ProxyLoginDecision = { readonly answer: ProxyAuth | null; readonly rejected: boolean };

export const normHost = (host: string) => withoutBrackets(host.trim().toLowerCase());

export function decideProxyLogin(request: ProxyLoginRequest, context: ProxyLoginContext): ProxyLoginDecision {
  if (!request.isProxy) return { answer: null, rejected: false };
  if (!request.firstAttempt) return { answer: null, rejected: true };
  return { answer: findLogin(request, context), rejected: false };
}

function findLogin({ session, port, ...request }: ProxyLoginRequest, context: ProxyLoginContext): ProxyAuth | null {
  const host = normHost(request.host);
  if (session) {
    const applied = context.appliedFor(session);
    return applied && normHost(applied.host) === host && applied.port === port ? applied.auth : null;
  }
  if (host === LOCAL_HOST) return context.localByPort(port);
  const [first = null, ...others] = context.upstreamCandidates(host, port);
  const isSame = (other: ProxyAuth | null) =>
    other?.username === first?.username && other?.password === first?.password;
  return others.every(isSame) ? first : null;
}
