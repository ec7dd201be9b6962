// The owner gives a member a PIN, and proves with their own that they may.
import { liveViewPinProblem } from '../../../../shared/sharing/live-view-pin-rule';
import type { TeamPinResult } from '../../../../shared/sharing/team-contract';
import type { Logger } from '../../../base/logging/log';
import type { TeamOwnerPinPort } from '../../live-view/member-port';
import type { MemberPins } from './member-pins';

export type NewMemberPinDeps = {
  pins: MemberPins;
  isAvailable: () => boolean;
  isMember: (id: string) => boolean;
  ownerPin: () => TeamOwnerPinPort;
  now: () => number;
  log: Logger;
};

const SET_PIN_PER_MINUTE = 20;
const MINUTE_MS = 60_000;

const refuse = (reason: string, retryAt?: string): TeamPinResult => ({
  ok: false,
  reason,
  ...(retryAt && { retryAt }),
});

export function createNewMemberPin({ pins, isAvailable, isMember, ownerPin, now, log }: NewMemberPinDeps) {
  let attempts: number[] = [];

  return async function setMemberPin(id: string, pin: string, ownPin: string): Promise<TeamPinResult> {
    if (!isAvailable()) return refuse('unavailable');
    if (!isMember(id)) return refuse('not_member');
    attempts = attempts.filter((at) => at > now() - MINUTE_MS);
    if (attempts.length >= SET_PIN_PER_MINUTE) {
      return refuse('throttled', new Date(attempts[0]! + MINUTE_MS).toISOString());
    }
    attempts.push(now());
    if (liveViewPinProblem(pin)) return refuse('pin_weak');

    const proof = await ownerPin().prove(ownPin);
    if (!proof.ok) return refuse(proof.reason, proof.retryAt);
    if (await ownerPin().matches(pin)) return refuse('pin_same_as_owner');
    const isWanted = () => isAvailable() && isMember(id);
    if (!isWanted()) return refuse('not_member');
    if (!(await pins.set(id, pin, isWanted))) return refuse(isWanted() ? 'unavailable' : 'not_member');
    log.info('PIN Tampilan Langsung anggota diatur');
    return { ok: true };
  };
}
