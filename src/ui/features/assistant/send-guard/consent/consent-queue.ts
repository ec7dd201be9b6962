// The consents that the user is asked for, one after the other.
import type { ConsentKind } from '../../../../../shared/assistant/automation-policy';
import { createUiStore } from '../../../../state/store/ui-store';

export type ConsentRequest = {
  readonly instanceId: string;
  readonly kind: ConsentKind;
  /** The sending switches that go off again when the user does not accept. */
  readonly revert?: 'ai' | 'web' | 'both';
  readonly thenEnableNewContacts?: boolean;
};

/** The first is shown. */
export const useConsentQueue = createUiStore<{ requests: readonly ConsentRequest[] }>({ requests: [] });

export const consentKey = ({ instanceId, kind }: ConsentRequest) => `${instanceId} ${kind}`;

export const queueConsent = (request: ConsentRequest) =>
  useConsentQueue.setState(({ requests }) => ({
    requests: requests.some((other) => consentKey(other) === consentKey(request)) ? requests : [...requests, request],
  }));

export const endConsent = (request: ConsentRequest) =>
  useConsentQueue.setState(({ requests }) => ({ requests: requests.filter((other) => other !== request) }));
