// What the user does with a group. Each runs as one job of the queue.
import type {
  HoldChoice,
  SyncCreateResult,
  SyncJoinResult,
  SyncSetupFailure,
} from '../../../../shared/online/sync-status';
import { fetchRemoteState } from '../group/remote-state';
import { formatSyncCode, generateSyncSecret, parseSyncCode } from '../group/sync-code';
import type { SyncFailure } from '../group/sync-failure';
import { deriveSyncKeys } from '../group/sync-keys';
import { SyncError } from '../sync-error';
import { type SyncTextKey, st } from '../sync-texts';
import { ACCOUNT_CODES, describeFailure } from './failure-rules';
import type { Membership } from './membership';
import type { Rounds } from './rounds';
import type { SyncDeps } from './sync-deps';

/**
 * The methods do not queue themselves, and `rounds.run` may run only inside a job, so the caller
 * passes them through `rounds.exclusive`. Awaiting another queued job in here would never end, as
 * that job waits for this one.
 */
export function createGroupOperations({ lang, log }: SyncDeps, membership: Membership, rounds: Rounds) {
  const refuse = (code: SyncSetupFailure['error']['code'], text: SyncTextKey): SyncSetupFailure => ({
    ok: false,
    error: { code, message: st(lang(), text) },
  });
  const alreadyEnabled = () => refuse('already_enabled', 'sync.err.alreadyEnabled');
  const noSecureStorage = () => refuse('unknown', 'sync.err.secureStorage');
  const setupFailure = ({ code }: SyncFailure): SyncSetupFailure => ({
    ok: false,
    error: describeFailure(lang(), code, 'setup'),
  });

  // Timers stop first, so none starts a round for a group that is going. `membership.forget` may
  // throw after it has dropped the active group, so the status is published either way.
  function forgetGroup() {
    rounds.reset();
    try {
      membership.forget();
    } finally {
      rounds.publish();
    }
  }

  async function deleteRemoteDocument() {
    const group = membership.active();
    if (!group) throw new SyncError('decrypt', st(lang(), 'sync.err.deleteRemoteNoKey'));
    const answer = await group.api.remove();
    // A document that is already gone is as good as deleted, and `auth` counts the same, as it
    // does in `join`.
    if (answer.ok || answer.status === 'not_found' || answer.code === 'auth') return;
    const { code } = answer;
    if (code === 'group_other_account') throw new SyncError(code, st(lang(), 'sync.err.deleteRemoteOtherAccount'));
    throw new SyncError(code, st(lang(), 'sync.err.deleteRemote', { reason: st(lang(), `sync.reason.${code}`) }));
  }

  return Object.freeze({
    async create(): Promise<SyncCreateResult> {
      // A key file that cannot be read counts as membership too, so a new key does not replace it.
      if (membership.isMember()) return alreadyEnabled();
      const secret = generateSyncSecret();
      const group = membership.hasKeyring() && membership.enter(secret, { adopt: false });
      if (!group) return noSecureStorage();

      // While only the account stands in the way the group stays, and reaches the hub with a later round.
      const isKept = ({ code }: SyncFailure) => ACCOUNT_CODES.has(code);
      // `isKept` goes into the run as well: a refused failure leaves no error or retry behind, and
      // the same test below then removes the group.
      const result = await rounds.run(group, 'create', { create: true }, isKept);
      const { fingerprint } = group;
      if (result.ok) {
        log.info('grup sinkron dibuat', { fingerprint });
      } else if (isKept(result.failure)) {
        const errorCode = result.failure.code;
        log.info('grup sinkron dibuat di komputer ini; server belum menerimanya', { fingerprint, errorCode });
      } else {
        // Without this the key file would stay, and a second try would end in `already_enabled`.
        forgetGroup();
        return setupFailure(result.failure);
      }
      return { ok: true, syncCode: formatSyncCode(secret) };
    },

    async join(code: string): Promise<SyncJoinResult> {
      if (membership.isMember()) return alreadyEnabled();
      const secret = parseSyncCode(code);
      if (!secret) return refuse('invalid_code', 'sync.err.invalidCode');
      if (!membership.hasKeyring()) return noSecureStorage();

      const keys = deriveSyncKeys(secret);
      // The document is fetched before anything is stored, so a wrong code or a failed request
      // leaves no membership behind.
      const fetched = await fetchRemoteState(membership.apiOf(keys), keys, log);
      if (fetched.ok ? fetched.notFound : fetched.failure.code === 'auth') {
        return refuse('invalid_code', 'sync.err.codeNotFound');
      }
      if (!fetched.ok) {
        // `run` does this for its own failures; this request was made outside it.
        if (fetched.failure.code === 'device_auth') rounds.checkCredentials();
        return setupFailure(fetched.failure);
      }

      const group = membership.enter(secret, { adopt: true });
      if (!group) return noSecureStorage();
      // `enter` has just written the state without a version, so this has to follow it. A first
      // round that fails then still leaves the version known.
      membership.remember(group, { remoteVersion: fetched.remote.version });
      log.info('bergabung ke grup sinkron', { fingerprint: group.fingerprint });
      // A first round that fails does not undo the join; the status shows it.
      const result = await rounds.run(group, 'join', { prefetched: fetched.remote });
      if (!result.ok || result.routingKept === 0) return { ok: true, syncCode: null };
      log.info('gabung: routing proxy/VPN lokal dipertahankan', { count: result.routingKept });
      return { ok: true, syncCode: null, routingKept: result.routingKept };
    },

    async leave({ deleteRemote }: { deleteRemote: boolean }): Promise<void> {
      if (!membership.isMember()) return;
      // The request needs the active group's keys, so it comes before forgetting. If it throws,
      // the computer stays a member.
      if (deleteRemote) await deleteRemoteDocument();
      forgetGroup();
      log.info('keluar dari grup sinkron', { deleteRemote });
    },

    /** With the same code as before. */
    async recreate() {
      const group = membership.active();
      if (group) {
        log.info('grup sinkron dibuat ulang atas permintaan pengguna', { fingerprint: group.fingerprint });
        group.engine.resetGroupEpoch();
        // The engine's `knownRemoteVersion` reads this state, so the old number has to go before
        // the round starts. A null `rollbackAt` also ends the rollback warning.
        membership.remember(group, { remoteVersion: 0, rollbackAt: null });
        await rounds.run(group, 'recreate', { create: true });
      }
      return rounds.status();
    },

    async resolveHold(choice: HoldChoice) {
      const group = membership.active();
      if (group) {
        group.engine.resolveHold(choice);
        // Only the hold is settled by the choice; another failure keeps its count of failures in a
        // row.
        if (rounds.failureCode() === 'held') rounds.clearFailure();
        await rounds.run(group, `hold:${choice}`);
      }
      return rounds.status();
    },
  });
}
