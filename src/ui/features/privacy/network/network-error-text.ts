// The words for a failed connection: the core's own, unless they are only a code.
import type { NetworkProblem } from '../../../../shared/privacy/network-profile';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Chooses the words for a problem in steps: a message that says more than a code, then the text of
 * a known code, then the bare message, and last the text for an unknown error.
 */
const NETWORK_ERROR_CODES = ['unreachable', 'auth', 'timeout', 'dns', 'tunnel', 'config', 'unknown'] as const;
/**
 * `ERR_` codes must fill the whole message; `HTTP 502` only has to begin it.
 */
const RAW_ERROR_PATTERN = /^(?:(?:net::)?ERR_[A-Z0-9_]+$|HTTP \d{3}\b)/;

export function useNetworkErrorText() {
  const { t } = useTranslator();
  return ({ code, message: given }: NetworkProblem): string => {
    const message = given.trim();
    if (message !== '' && message !== code && !RAW_ERROR_PATTERN.test(message)) return message;
    const known = NETWORK_ERROR_CODES.find((one) => one === code);
    return known ? t(`network.errors.${known}`) : message || t('network.errors.unknown');
  };
}
