// What is refused at the door, without a job and without an acknowledgement.
import { isHubCommandType, isWebOnlyCommandType } from '../../../../shared/assistant/command-types';
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import { clipChars } from '../../../../shared/base/clean-text';
import type { Lang } from '../../../../shared/base/language';
import { type Failure, failuresIn } from './failures';

export function checkAcceptance(
  { type, origin, actor, expiresAtMs }: HubCommand,
  hubNow: number,
  lang: Lang,
): Failure | null {
  const fail = failuresIn(() => lang);
  if (expiresAtMs <= hubNow) return fail('expired', 'res.expired');
  if (origin === 'unknown') return fail('permission_denied', 'res.unknownOrigin');
  if (!actor.ok) return fail('permission_denied', 'res.invalidActor');
  if (actor.actor && origin !== 'web') return fail('permission_denied', 'res.actorNotWeb');
  if (!isHubCommandType(type)) return fail('unsupported', 'res.unsupportedType', { type: clipChars(type, 64) });
  if (isWebOnlyCommandType(type) && origin !== 'web') return fail('permission_denied', 'res.webOnly', { type });
  return null;
}
