// What the engine's network errors mean for the person, and whether another attempt makes sense.

import type { Lang } from '../../../../shared/base/language';
import type { ServiceLoadError, ServiceLoadErrorKind } from '../../../../shared/services/runtime-state';
import { type TextKey, t } from '../../../base/texts/texts';
import { isoTime, networkRetryDelay } from '../recovery/retry-schedule';

type LoadErrorKind = Exclude<ServiceLoadErrorKind, 'crashed' | 'unresponsive' | 'unknown_type'>;
export type LoadErrorClass = { kind: LoadErrorKind; isRetried: boolean; maxAttempts?: number };

/** A newer load took its place. */
export const LOAD_REPLACED = -3;

const NO_ANSWER = -324; // behind a profile's proxy: that one cannot reach the target
const PROXY_HEALS = new Set([
  -111, // the tunnel could not be built
  -120, // SOCKS connection failed
  -121, // the target is unreachable for SOCKS
  -130, // the proxy does not answer
  -131, // the proxy's settings cannot be applied
  -327, // the script that names the proxy fails
]);
const PROXY_STAYS_BROKEN = new Set([
  -115, // unknown way of signing in
  -127, // wrong name or password
  -136, // the proxy's certificate is invalid
]);

const KIND_BY_CODE = new Map<number, LoadErrorClass>();
const classify = (codes: readonly number[], verdict: LoadErrorClass) => {
  for (const code of codes) KIND_BY_CODE.set(code, verdict);
};
classify([-331], { kind: 'offline', isRetried: true, maxAttempts: 3 }); // the browser was suspended
classify([-12, -337, -356], { kind: 'generic', isRetried: true, maxAttempts: 3 }); // no resources, HTTP/2, QUIC
classify([-106, -21], { kind: 'offline', isRetried: true });
classify([-105, -137], { kind: 'dns', isRetried: true });
classify([-102, -101, -100, -15], { kind: 'refused', isRetried: true });
classify([-7, -118, -109, -324], { kind: 'timeout', isRetried: true });

export function classifyLoadError(code: number, viaProxy: boolean): LoadErrorClass {
  const kind = viaProxy ? 'proxy' : 'system_proxy';
  if (PROXY_HEALS.has(code) || (viaProxy && code === NO_ANSWER)) return { kind, isRetried: true };
  if (PROXY_STAYS_BROKEN.has(code)) return { kind, isRetried: false };
  const known = KIND_BY_CODE.get(code);
  if (known) return known;
  if (code <= -200 && code >= -299) return { kind: 'cert', isRetried: false };
  return { kind: 'generic', isRetried: code <= -100 && code >= -199 };
}

export type LoadFailure = {
  code: number;
  description: string;
  /** From 1, of the failures in a row. */
  attempt: number;
  viaProxy: boolean;
  now: number;
  lang: Lang;
};

/** The error that the service shows; `retryAt` is null when nothing tries again by itself. */
export function loadErrorState({ code, description, attempt, viaProxy, now, lang }: LoadFailure): ServiceLoadError {
  const { kind, isRetried, maxAttempts = Number.POSITIVE_INFINITY } = classifyLoadError(code, viaProxy);
  const retryAt = isRetried && attempt <= maxAttempts ? isoTime(now + networkRetryDelay(attempt)) : null;
  const key = `load.${kind}` satisfies TextKey;
  const message = t(lang, key, { code: description || code });
  return { code: description || `ERR_${code}`, message, kind, retryAt };
}
