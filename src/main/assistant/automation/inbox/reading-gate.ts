// Whether the state of a service's page lets its chat list be read.
import type { InboxDesktopReason } from '../../../../shared/online/hub-frames';
import type { ServiceRuntimeState } from '../../../../shared/services/runtime-state';

export type PageFacts = Pick<ServiceRuntimeState, 'status' | 'loggedIn' | 'offHost' | 'transfer'>;

/** Null when it does. */
export function decidePageBlock(state: PageFacts | undefined, hasLivePage: boolean): InboxDesktopReason | null {
  if (state?.transfer) return 'transfer';
  if (state?.offHost) return 'off_host';
  if (state?.status === 'loading' || state?.status === 'error') return state.status;
  if (!hasLivePage || state?.status === 'hibernated') return 'hibernated';
  if (state?.status === 'idle') return 'loading';
  return state?.loggedIn === false ? 'not_logged_in' : null;
}

/** A change of any of these is worth a look at the list. */
export const runtimeSignature = (state: ServiceRuntimeState | undefined) =>
  JSON.stringify(
    state && [state.status, state.unread, state.title, state.loggedIn, state.offHost, state.transfer?.direction],
  );
