// What developers and end-to-end tests may change from outside, through environment variables. A packaged build
// never reads them.
import { isRecord } from '../../../shared/base/identifiers';
import { checkServiceUrl } from '../addresses/address-policy';

export type TestOverrides = Readonly<{
  /** From service type to the address that it opens instead. */
  serviceUrls: ReadonlyMap<string, string>;
  /** Stands in for every delay before a service goes to sleep. */
  hibernateMs: number | null;
  /** End-to-end test mode: modules show their test hooks. */
  e2e: boolean;
  /** An empty page in place of the user interface. */
  blankUi: boolean;
  /** Services are not woken in the background. */
  noWarmup: boolean;
  /** Secrets are sealed with a random key in the user-data folder instead of the system's keyring. */
  plaintextSecrets: boolean;
  /** Every service's page learns that it is hidden while it is not shown. */
  pageVisibility: boolean;
  /** The log tells when the window had loaded. */
  perfLog: boolean;
  splash: boolean;
  splashMinMs: number | null;
  /** The cookie store counts as encrypted. */
  cookieStoreSecure: boolean;
  /** Automated sends pause and type a hundred times faster. */
  fastSends: boolean;
}>;

export const NO_OVERRIDES: TestOverrides = Object.freeze({
  serviceUrls: new Map(),
  hibernateMs: null,
  e2e: false,
  blankUi: false,
  noWarmup: false,
  plaintextSecrets: false,
  pageVisibility: false,
  perfLog: false,
  splash: true,
  splashMinMs: null,
  cookieStoreSecure: false,
  fastSends: false,
});

export type TestOverrideInput = {
  env: Readonly<Record<string, string | undefined>>;
  isPackaged: boolean;
  warn?: (message: string) => void;
};

export function parseTestOverrides({ env, isPackaged, warn = () => {} }: TestOverrideInput): TestOverrides {
  if (isPackaged) return NO_OVERRIDES;
  const isOn = (name: string) => env[name] === '1';
  const e2e = isOn('HV_E2E');
  return Object.freeze({
    serviceUrls: parseServiceUrls(env['HV_TEST_SERVICE_URLS'], warn),
    hibernateMs: parseWhole(env, 'HV_TEST_HIBERNATE_MS', { min: 100, max: 86_400_000 }, warn),
    e2e,
    blankUi: e2e && env['HV_E2E_UI'] === 'blank',
    noWarmup: isOn('HV_NO_WARMUP'),
    plaintextSecrets: e2e && isOn('HV_TEST_PLAINTEXT_SECRETS'),
    pageVisibility: e2e && isOn('HV_TEST_PAGE_VISIBILITY'),
    perfLog: isOn('HV_PERF_LOG'),
    splash: !e2e || isOn('HV_E2E_SPLASH'),
    splashMinMs: e2e ? parseWhole(env, 'HV_E2E_SPLASH_MIN_MS', { min: 0, max: 10_000 }, warn) : null,
    cookieStoreSecure: e2e && isOn('HV_TEST_COOKIE_STORE_SECURE'),
    fastSends: e2e && isOn('HV_TEST_SENDGUARD_FAST'),
  });
}

export function parseWhole(
  env: TestOverrideInput['env'],
  name: string,
  { min, max }: { min: number; max: number },
  warn: (message: string) => void,
): number | null {
  const text = env[name]?.trim() ?? '';
  if (text === '') return null;
  const value = /^\d{1,8}$/.test(text) ? Number(text) : Number.NaN;
  if (value >= min && value <= max) return value;
  warn(`${name} harus bilangan bulat ${min}..${max}; diabaikan`);
  return null;
}

function parseServiceUrls(raw: string | undefined, warn: (message: string) => void): ReadonlyMap<string, string> {
  const urls = new Map<string, string>();
  const text = raw?.trim() ?? '';
  if (text === '') return urls;
  const table = parseJson(text);
  if (!isRecord(table)) {
    warn('HV_TEST_SERVICE_URLS bukan JSON objek {tipe: url}; diabaikan');
    return urls;
  }
  for (const [type, address] of Object.entries(table)) {
    if (!/^[a-z0-9][a-z0-9._-]{0,63}$/.test(type) || typeof address !== 'string') {
      warn(`HV_TEST_SERVICE_URLS: entri "${type.slice(0, 64)}" diabaikan`);
      continue;
    }
    const check = checkServiceUrl(address);
    if (check.ok) urls.set(type, check.url);
    else warn(`HV_TEST_SERVICE_URLS: URL untuk "${type}" tidak valid (${check.problem})`);
  }
  return urls;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
