// Where the account API and the portal are. Only a development build can be pointed elsewhere.
import { PRODUCTION_API_URL, PRODUCTION_APP_URL } from '../../../shared/base/identifiers';

export type Environment = Readonly<Record<string, string | undefined>>;
/** Two origins: `api` of the account API, `app` of the portal. */
export type AccountUrls = Readonly<{ api: string; app: string; overridden: boolean }>;

export function resolveAccountUrls(
  isPackaged: boolean,
  environment: Environment,
  warn: (message: string) => void = () => {},
): AccountUrls {
  function override(name: string) {
    const value = isPackaged ? '' : (environment[name]?.trim() ?? '');
    if (value === '') return null;
    const origin = parseOrigin(value);
    if (!origin) warn(`${name} bukan origin http(s) yang sah; alamat produksi dipakai`);
    return origin;
  }
  const api = override('HV_API_URL');
  const app = override('HV_APP_URL');
  return { api: api ?? PRODUCTION_API_URL, app: app ?? PRODUCTION_APP_URL, overridden: api !== null || app !== null };
}

export function parseOrigin(value: string): string | null {
  const url = value.length <= 200 ? URL.parse(value) : null;
  if (!url || !/^https?:$/.test(url.protocol) || !/^[a-z0-9.-]+$/.test(url.hostname)) return null;
  return url.href === `${url.origin}/` ? url.origin : null;
}

/** With an API that does not exist nobody could sign in, so nobody has to. */
export function effectiveAccountRequired(urls: AccountUrls, isTest: boolean, environment: Environment): boolean {
  if (new URL(urls.api).hostname.endsWith('.example')) return false;
  return !isTest || environment['HV_TEST_ACCOUNT_GATE'] === '1';
}
