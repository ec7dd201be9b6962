// The calls as others see them: the window all, the hub only what the user lets it know.
import { HUB_NAME_PATTERN } from '../../../../shared/base/identifiers';
import { CALL_LIMITS, CALL_STATES, callerProblem } from '../../../../shared/sharing/call-contract';
import type { CallWire } from '../../../../shared/sharing/call-frame';
import type { CallView } from '../../../../shared/sharing/call-status';
import type { Call } from '../signals/call-machine';

export type CallOwner = {
  readonly instanceId: string;
  readonly serviceType: string;
  readonly serviceName: string;
  /** Notifications of the service may not tell what they are about. */
  readonly contentHidden: boolean;
  // Of the hub:
  readonly webNotify: boolean;
  readonly callerNameSetting: boolean;
  readonly webRead: boolean;
  /** The service is on its way to another computer. */
  readonly transfer: boolean;
};
/** `since`: the time of day at which its state began. */
export type OwnedCall = { readonly call: Call; readonly since: number; readonly owner: CallOwner };

/** What rings comes first, and of the same state the newest. */
export function byPriority(a: OwnedCall, b: OwnedCall): number {
  const [one, other] = [a.call, b.call];
  const byState = CALL_STATES.indexOf(one.state) - CALL_STATES.indexOf(other.state);
  return byState || other.stateSince - one.stateSince || (one.id < other.id ? -1 : 1);
}

const endedReasonOf = ({ state, endedReason }: Call) => (state === 'ended' ? (endedReason ?? 'unknown') : null);

export function toCallView({ call, since, owner }: OwnedCall): CallView {
  const { id, state, kind, direction, caller } = call;
  const { instanceId, serviceType, serviceName, contentHidden } = owner;
  return {
    ...{ id, instanceId, serviceType, serviceName },
    ...{ state, kind, direction, since },
    endedReason: endedReasonOf(call),
    caller: contentHidden ? null : caller,
  };
}

const hubInstanceAllowed = ({ webNotify, transfer, instanceId, serviceType }: CallOwner) =>
  webNotify && !transfer && HUB_NAME_PATTERN.test(instanceId) && HUB_NAME_PATTERN.test(serviceType);
const hubCallerAllowed = ({ webRead, callerNameSetting, contentHidden }: CallOwner) =>
  webRead && callerNameSetting && !contentHidden;

/** Expects the calls by priority: a frame holds only so many. */
export const toHubCalls = (calls: readonly OwnedCall[]): CallWire[] =>
  calls
    .filter(({ owner }) => hubInstanceAllowed(owner))
    .slice(0, CALL_LIMITS.maxCalls)
    .map(({ call, since, owner }) => {
      const { id, state, kind, direction, caller } = call;
      const mayName = caller !== null && hubCallerAllowed(owner) && callerProblem(caller) === null;
      return {
        ...{ id, account: owner.instanceId, service: owner.serviceType, state, kind, direction },
        since: new Date(since).toISOString(),
        ended_reason: endedReasonOf(call),
        ...(mayName && { caller }),
      };
    });
