// Puts a failure of a route into the user's words.
import type { Lang } from '../../../../shared/base/language';
import type { NetworkProblem } from '../../../../shared/privacy/network-profile';
import type { NetworkError } from './network-error';
import { type NetworkTextKey, nt } from './network-texts';

export type DescribeError = (error: NetworkError) => NetworkProblem;

/** There a virus scanner is the likely cause. */
const ON_WINDOWS: Partial<Record<NetworkTextKey, NetworkTextKey>> = {
  'net.tunnelMissing': 'net.tunnelMissingWin',
  'net.tunnelStart': 'net.tunnelStartWin',
};

export const describeError = ({ code, key }: NetworkError, lang: Lang, osPlatform: string): NetworkProblem => ({
  code,
  message: nt(lang, (osPlatform === 'win32' && ON_WINDOWS[key]) || key),
});
