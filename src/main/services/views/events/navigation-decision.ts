// Where a link of a service's page opens: in the view, in the user's browser, at a remote viewer or nowhere.
import type { NavigationVerdict } from '../../../base/addresses/address-policy';

export type NavigationFacts = {
  url: string;
  /** What a known redirect link leads to. */
  unwrapped: string | null;
  /** The page that asks, and the target, are the service's own. */
  isInitiatorOnHost: boolean;
  /** A remote viewer's click started it. */
  isRemote: boolean;
  /** The page moves itself, as sign-ins do, or stays on the site to which it was led: no link that leaves the service. */
  isOwnMove: boolean;
  /** The person has used this document. */
  hasGesture: boolean;
  /** The person has used the page, maybe before this document came. */
  hasAnyGesture: boolean;
};
export type NavigationAction =
  | { action: 'allow' }
  | { action: 'load' | 'offer' | 'external'; url: string }
  | { action: 'block'; reason: 'scheme' | 'no_gesture' };

/** `decide` is the address policy; it is told whether the person's own input counts. */
export function decideViewNavigation(
  facts: NavigationFacts,
  decide: (address: string, isLocalActivation: boolean) => NavigationVerdict,
): NavigationAction {
  const { url, unwrapped, isRemote } = facts;
  const target = unwrapped ?? url;
  const verdict = decide(target, !isRemote && facts.hasAnyGesture);
  if (verdict === 'deny') return { action: 'block', reason: 'scheme' };
  if (unwrapped === null && verdict === 'allow') return { action: 'allow' };
  const isOwnLink = unwrapped !== null && !isRemote && facts.isInitiatorOnHost && decide(target, false) === 'allow';
  if (isOwnLink) return { action: 'load', url: target };
  if (unwrapped === null && facts.isOwnMove) return { action: 'allow' };
  if (isRemote) return { action: 'offer', url: target };
  return facts.hasGesture ? { action: 'external', url } : { action: 'block', reason: 'no_gesture' };
}
