// A profile as it stands in the editor's fields.
import type {
  NetworkProfile,
  NetworkProfileType,
  WireguardImport,
} from '../../../../../shared/privacy/network-profile';

export type ProfileDraft = {
  readonly name: string;
  readonly type: NetworkProfileType;
  readonly host: string;
  readonly port: string;
  readonly username: string;
  /** Only one that was typed here: a stored one never reaches the page. */
  readonly password: string;
  readonly passwordAction: 'set' | 'keep' | 'clear';
  readonly hasStoredPassword: boolean;
  /** Null: nothing was pasted. */
  readonly wireguardConfig: string | null;
  readonly wireguardImport: WireguardImport | null;
  readonly hasStoredWireguard: boolean;
  /** One rule on each line. */
  readonly bypass: string;
  readonly timezone: string | null;
  readonly acceptLanguage: string | null;
};

/** Without a profile it makes a new one. */
export type ProfileEditorRequest = { readonly profile: NetworkProfile | null; readonly wireguard?: WireguardImport };

export const profileNameFromFile = (fileName: string) =>
  fileName
    .replace(/\.conf$/i, '')
    .trim()
    .replace(/^./u, (first) => first.toUpperCase());

export const draftOf = ({ profile, wireguard }: ProfileEditorRequest): ProfileDraft => ({
  name: profile?.name ?? profileNameFromFile(wireguard?.fileName ?? ''),
  type: profile?.type ?? (wireguard ? 'wireguard' : 'http'),
  host: profile?.host ?? '',
  port: String(profile?.port ?? ''),
  username: profile?.username ?? '',
  password: '',
  passwordAction: profile?.hasPassword ? 'keep' : 'set',
  hasStoredPassword: profile?.hasPassword ?? false,
  wireguardConfig: null,
  wireguardImport: wireguard ?? null,
  hasStoredWireguard: profile?.hasWireguardConfig ?? false,
  bypass: profile?.bypass.join('\n') ?? '',
  timezone: profile?.timezone ?? null,
  acceptLanguage: profile?.acceptLanguage ?? null,
});

export const keepsStoredWireguard = (draft: ProfileDraft) =>
  draft.hasStoredWireguard && draft.wireguardConfig === null && draft.wireguardImport === null;

export const usesStoredSecret = (draft: ProfileDraft) =>
  draft.type === 'wireguard' ? keepsStoredWireguard(draft) : draft.passwordAction === 'keep';

/** Exceptions, time zone and language make no difference to a test. */
export function isConnectionChanged(draft: ProfileDraft, initial: ProfileDraft): boolean {
  const connection = ({ type, host, port, username, password, passwordAction, wireguardConfig }: ProfileDraft) =>
    JSON.stringify([type, host.trim().toLowerCase(), port, username.trim(), password, passwordAction, wireguardConfig]);
  return draft.wireguardImport !== null || connection(draft) !== connection(initial);
}
