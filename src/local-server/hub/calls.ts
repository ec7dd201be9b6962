// The calls in the services of each connected desktop. Only the owner of a computer may hear of them.
import { createEvent } from '../../shared/base/event';
import { HUB_FEATURE_CALLS } from '../../shared/online/hub-contract';
import { CALL_LIMITS } from '../../shared/sharing/call-contract';
import { CallFrameSchema, type CallWire } from '../../shared/sharing/call-frame';
import type { Frame } from '../frame/frame';
import type { Link } from './link';
import type { Links } from './links';

export type OwnCall = CallWire & { deviceId: string };

export function createCalls({ onError }: Frame, links: Links) {
  /** A lost link takes its calls along: nobody would tell of their end. */
  const calls = new WeakMap<Link, readonly CallWire[]>();
  const changed = createEvent<Link>(onError);

  links.announce(HUB_FEATURE_CALLS);
  links.serve({
    type: 'call',
    rule: CallFrameSchema,
    maxBytes: CALL_LIMITS.maxFrameBytes,
    take(link, frame) {
      calls.set(link, frame.calls);
      changed.emit(link);
    },
  });

  return Object.freeze({
    ofOwner: (accountId: string): OwnCall[] =>
      links
        .list(accountId)
        .flatMap((link) => (calls.get(link) ?? []).map((call) => ({ ...call, deviceId: link.device.id }))),
    onChange: changed.on,
  });
}
