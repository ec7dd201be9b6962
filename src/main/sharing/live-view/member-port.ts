// Where live view and team access meet: members prove PINs of their own, and the owner's PIN allows setting them.

/** Times are in milliseconds. */
export type MemberPinSnapshot = { set: boolean; lockedUntil: number | null; attemptsLeft: number };
export type MemberPinCheckResult =
  | { ok: true }
  | {
      ok: false;
      reason: 'unavailable' | 'not_set' | 'locked' | 'wiped' | 'wrong';
      attemptsLeft: number;
      until: number | null;
      /** The caller waits so long before it answers. */
      delayMs: number;
    };

/** Offered by team access. */
export type LiveViewMemberPort = {
  /** Null: the member may hold a session. */
  gate(memberId: string): 'access_revoked' | null;
  pin(memberId: string): MemberPinSnapshot;
  /** A wrong PIN is counted. */
  check(memberId: string, pin: string): Promise<MemberPinCheckResult>;
  name(memberId: string): string | null;
  notePinOutcome(memberId: string, outcome: 'locked' | 'wiped'): void;
};

export type OwnerPinProof =
  | { ok: true }
  | {
      ok: false;
      reason: 'unavailable' | 'owner_pin_required' | 'owner_pin_wrong' | 'owner_pin_locked';
      retryAt?: string;
    };

/** Offered by live view. */
export type TeamOwnerPinPort = {
  /** A wrong PIN is counted, and answered late. */
  prove(pin: string): Promise<OwnerPinProof>;
  /** Only compares. */
  matches(pin: string): Promise<boolean>;
};
