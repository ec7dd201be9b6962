// Why a profile's input was refused.
import type { TextParams } from '../../../base/texts/text-lookup';
import type { NetworkTextKey } from '../errors/network-texts';
import type { WireguardIssue } from './wireguard-issue';

export class ProfileValidationError extends Error {
  override readonly name = 'ProfileValidationError';

  constructor(
    readonly key: Extract<NetworkTextKey, `val.${string}`>,
    readonly params: TextParams = {},
    /** When it is there, it says more than the key. */
    readonly wireguardIssue: WireguardIssue | null = null,
  ) {
    super(key);
  }
}
