// Says early what is wrong with a draft, or turns it into the input for the core, which has the last word.
import {
  MAX_BYPASS_RULES,
  MAX_PROFILE_NAME_CHARS,
  type ProfileInput,
} from '../../../../../shared/privacy/network-profile';
import { normalizeAcceptLanguage } from '../../../../../shared/services/accept-language';
import { isKnownTimeZone } from '../../../../logic/model/time-zones';
import type { Dictionary } from '../../../../texts/id/dictionary';
import type { ProfileDraft } from './profile-draft';
import { isProxyHost, parsePortText } from './proxy-address';
import { checkWireguardConfig, type WireguardProblem } from './wireguard-text';

export type DraftField =
  'name' | 'host' | 'port' | 'username' | 'password' | 'wireguard' | 'bypass' | 'timezone' | 'acceptLanguage';
export type DraftProblem = keyof Dictionary['network']['editor']['errors'] | WireguardProblem;
export type DraftErrors = Partial<Record<DraftField, DraftProblem>>;

const PROFILE_DRAFT_LIMITS = { host: 253, username: 256, password: 1_024, bypassItem: 253, language: 128 };

const splitBypassList = (text: string) => [
  ...new Set(
    text
      .split(/[\n,;]+/)
      .map((rule) => rule.trim())
      .filter(Boolean),
  ),
];

function tunnelPart({ wireguardImport, wireguardConfig, hasStoredWireguard }: ProfileDraft, errors: DraftErrors) {
  const noProxy = { host: null, port: null, username: null, password: null };
  if (wireguardImport) return { ...noProxy, wireguardImportToken: wireguardImport.token };
  if (wireguardConfig === null && hasStoredWireguard) return noProxy;
  const problem = checkWireguardConfig(wireguardConfig ?? '');
  if (problem?.code === 'empty') errors.wireguard = 'wireguardRequired';
  else if (problem) errors.wireguard = problem.code === 'tooLarge' ? 'wireguardTooLong' : problem;
  return { ...noProxy, wireguardConfig };
}

/** What is absent stays as it is stored. */
function passwordPart(
  { password, passwordAction, hasStoredPassword }: ProfileDraft,
  hasUser: boolean,
  errors: DraftErrors,
) {
  if (passwordAction === 'clear') return { password: null };
  if (passwordAction === 'keep') return hasUser ? {} : { password: null };
  if (password === '') {
    if (hasStoredPassword) errors.password = 'passwordRequired';
    return {};
  }
  if (password.length > PROFILE_DRAFT_LIMITS.password) errors.password = 'passwordTooLong';
  else if (!hasUser) errors.username = 'usernameRequired';
  return { password };
}

function proxyPart(draft: ProfileDraft, errors: DraftErrors) {
  const host = draft.host
    .trim()
    .replace(/^\[(.*)\]$/, '$1')
    .toLowerCase();
  const port = parsePortText(draft.port.trim());
  const username = draft.username.trim();
  if (host === '') errors.host = 'hostRequired';
  else if (host.length > PROFILE_DRAFT_LIMITS.host) errors.host = 'hostTooLong';
  else if (!isProxyHost(host)) errors.host = 'hostInvalid';
  if (port === null) errors.port = draft.port.trim() === '' ? 'portRequired' : 'portInvalid';
  if (username.length > PROFILE_DRAFT_LIMITS.username) errors.username = 'usernameTooLong';
  return {
    host,
    port,
    username: username || null,
    ...passwordPart(draft, username !== '', errors),
    wireguardConfig: null,
  };
}

/** The input is null while there are errors. */
export function validateProfileDraft(draft: ProfileDraft): { errors: DraftErrors; input: ProfileInput | null } {
  const errors: DraftErrors = {};
  const name = draft.name.trim();
  const bypass = splitBypassList(draft.bypass);
  const timezone = draft.timezone?.trim() || null;
  const acceptLanguage = draft.acceptLanguage?.trim() || null;

  if (name === '') errors.name = 'nameRequired';
  else if (name.length > MAX_PROFILE_NAME_CHARS) errors.name = 'nameTooLong';
  if (bypass.length > MAX_BYPASS_RULES) errors.bypass = 'bypassTooMany';
  else if (bypass.some((rule) => rule.length > PROFILE_DRAFT_LIMITS.bypassItem || /\s/.test(rule)))
    errors.bypass = 'bypassInvalid';
  if (timezone && !isKnownTimeZone(timezone)) errors.timezone = 'timezoneInvalid';
  if (acceptLanguage && !normalizeAcceptLanguage(acceptLanguage)) {
    errors.acceptLanguage =
      acceptLanguage.length > PROFILE_DRAFT_LIMITS.language ? 'languageTooLong' : 'languageInvalid';
  }

  const route = draft.type === 'wireguard' ? tunnelPart(draft, errors) : proxyPart(draft, errors);
  const input = { name, type: draft.type, bypass, timezone, acceptLanguage, ...route };
  return { errors, input: Object.keys(errors).length === 0 ? input : null };
}
