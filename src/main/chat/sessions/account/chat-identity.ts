// The account's id at the chat server. Only the server's own word can make a stored one stale; then a computer that
// never became a device starts over, and one that did keeps its history until the user decides.
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { attempt, attemptAsync } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { HvChatFailure, HvChatResult } from '../../../../shared/chat/chat-result';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import type { Logger } from '../../../base/logging/log';
import type { StepChain } from '../../../base/timing/step-chain';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { ChatApi } from '../api/chat-api';
import { errorCodeOf, IDENTITY_FILE, type Keyring } from '../data/chat-folder';
import { readChatId, writeChatId } from '../data/identity-file';
import { wasEnrolled } from '../data/markers';
import { INTERNAL, NOT_READY } from '../refusals';
import type { BetaAccess } from '../slot/beta-access';
import type { SlotState } from '../slot/slot-state';
import type { AccountCore } from './account-core';
import { decideRestartDelay, type EngineRun } from './engine-run';

/**
 * Wait before the one follow-up check that a mismatch reported by the engine sets up when the
 * profile could not be read.
 */
const RECHECK_MS = 30_000;

export type ChatIdentity = ReturnType<typeof createChatIdentity>;
export type ChatIdentityDeps = {
  core: AccountCore;
  api: Pick<ChatApi, 'readProfile' | 'chatToken'>;
  /** The same, but dropped when somebody else has signed in meanwhile. */
  readOwnProfile: () => Promise<HvChatResult<HvChatProfile>>;
  /**
   * A function, so the engine run is looked up at each use and need not exist yet when this object
   * is created.
   */
  run: () => Pick<
    EngineRun,
    'restartIn' | 'disable' | 'stopEngine' | 'start' | 'isBringing' | 'whenBrought' | 'stopTimers'
  >;
  steps: StepChain;
  state: Pick<SlotState, 'patch'>;
  beta: Pick<BetaAccess, 'betaDenied'>;
  noteOwnProfile: (profile: HvChatProfile) => void;
  /** Ends this chat, deletes its folder and begins anew. */
  startOver: () => Promise<void>;
  secrets: Keyring;
  timers: Timers;
  random: () => number;
  log: Logger;
};

export function createChatIdentity(deps: ChatIdentityDeps) {
  const { core, api, run, steps, state, beta, secrets, timers, log } = deps;
  const recheckTimer = createTimerSlot(timers);
  // Failed fetches of the id in a row, apart from the engine's own failure count. Only a fetched
  // id sets it back to 0.
  let failures = 0;
  let isRetrying = false;
  // Set from the moment a mismatch is found until healChatId has ended or failed. Meanwhile
  // checkChatId answers 'stale' without asking the server, and no second healing is begun.
  let isHealing = false;

  /** The server makes the id with the first token. */
  async function readProfileWithId(): Promise<HvChatResult<HvChatProfile>> {
    const profile = await api.readProfile();
    if (!profile.ok || profile.value.account_id !== null) return profile;
    // Reached only when the profile came without an id. The token itself is not used here: it is
    // asked for its side effect, and the profile is then read a second time.
    const token = await api.chatToken({});
    return token.ok ? api.readProfile() : token;
  }

  function takeFailure({ error, detail }: Pick<HvChatFailure, 'error' | 'detail'>) {
    if (error === 'suspended') {
      // Besides marking the end, this makes run() in engine-run.ts regard the attempt as settled,
      // so it is not counted as an engine failure.
      core.isEnded = true;
      const idle = { connection: 'offline', retryInMs: null } as const;
      state.patch({ phase: 'ended', sessionEnded: 'account_suspended', ...idle });
    } else if (error === 'beta_required') {
      beta.betaDenied(core.accountId, detail === 'primary');
    } else {
      log.info('identitas chat belum bisa diambil; dicoba lagi', { error });
      failures++;
      isRetrying = true;
      // Uses the restart timer of the engine run, which then calls ensure() again. The first
      // failure waits 1000 to 1250 ms, the seventh and later ones at least 60 s. As the timer is
      // set, run() does not call fail(), so these attempts do not count towards its limit of six.
      run().restartIn(decideRestartDelay(failures, deps.random));
    }
  }

  // 'unknown' is no verdict: there is no id yet, the chat is cancelled, or the profile could not
  // be read. Only a profile that was read and names another id, or none, gives 'stale', and that
  // answer also begins the healing.
  async function checkChatId(): Promise<'same' | 'stale' | 'unknown'> {
    const { chatId } = core;
    if (chatId === null || core.isCancelled) return 'unknown';
    if (isHealing) return 'stale';
    const profile = await deps.readOwnProfile();
    if (core.isCancelled || !profile.ok) return 'unknown';
    if (profile.value.account_id === chatId) return 'same';
    // Asked again after the wait, because two callers may have been reading the profile at once.
    // The first to find the mismatch begins the healing; the second only answers 'stale'.
    if (!isHealing) {
      isHealing = true;
      recheckTimer.cancel();
      const identity = profile.value.account_id === null ? 'none' : 'other';
      log.warn('chat_id HV Chat tersimpan tidak berlaku lagi di server', { identity });
      // Not awaited, so the caller has its answer at once. The flag is cleared after a failure
      // too, which lets a later check begin another healing.
      void attemptAsync(
        () => steps.run(healChatId),
        (error) => log.warn('pemulihan chat_id HV Chat gagal', { err: errName(error) }),
      ).finally(() => {
        isHealing = false;
      });
    }
    return 'stale';
  }
  const checkSoon = () => void checkChatId().catch(() => {});

  async function healChatId() {
    // An engine that is still coming up could not yet tell its status, so the bring-up is waited
    // for first.
    await run().whenBrought();
    const { host } = core;
    if (!host || run().isBringing() || core.isCancelled) return; // the next check tries again
    const status = await host.call('status.read', {});
    // The engine may have been stopped or replaced during the call. What an earlier one said must
    // not decide whether local data is deleted.
    if (!status.ok || !core.runs(host) || run().isBringing()) return;
    // One of the three signs is enough to keep the history: the engine is enrolled, it holds the
    // account's key, or the folder is marked as once enrolled.
    if (status.value.enrolled || status.value.holds_aik || wasEnrolled(core.folder)) {
      log.warn('identitas HV Chat PC ini sudah tidak ada di server; riwayat lokal menunggu keputusan pengguna');
      run().disable('identity_removed');
      await run().stopEngine();
      return;
    }
    // A restart that is still pending would otherwise bring an engine up while the identity file
    // is being removed.
    run().stopTimers();
    await run().stopEngine();
    if (core.isCancelled) return;
    const file = join(core.folder, IDENTITY_FILE);
    attempt(
      () => rmSync(file, { force: true }),
      (error) => log.warn('identitas chat basi gagal dihapus', { err: errorCodeOf(error) }),
    );
    // A failed deletion has only been logged, so the file itself is looked at. If it is still
    // there, starting over could read the stale id again, and the chat is disabled instead.
    if (existsSync(file)) {
      run().disable('identity_stale');
      return;
    }
    log.info('HV Chat belum terdaftar dengan chat_id basi: data lokal dibuang, dimulai lagi dengan identitas dari api');
    await deps.startOver();
  }

  return Object.freeze({
    /** Null: the phase says why, or it is tried again. */
    async ensure(): Promise<string | null> {
      isRetrying = false;
      // Memory comes first, then the file, then the server. A known id is never overwritten here,
      // which keeps the rule stated at AccountCore.chatId.
      core.chatId ??= readChatId(core.folder, secrets, log);
      if (core.chatId !== null) return core.chatId;
      const profile = await readProfileWithId();
      // Nothing may be written into the folder of an account that was cancelled during the wait.
      if (core.isCancelled) return null;
      if (!profile.ok || profile.value.account_id === null) {
        // A profile that still has no id after the token request is successful in form, so
        // INTERNAL stands in for its missing error.
        takeFailure(profile.ok ? INTERNAL : profile);
        return null;
      }
      core.chatId = profile.value.account_id;
      failures = 0;
      writeChatId(core.folder, core.chatId, secrets, log);
      deps.noteOwnProfile(profile.value);
      return core.chatId;
    },
    isRetrying: () => isRetrying,

    checkChatId,
    checkSoon,
    // Asking is not without effect: through checkChatId it can begin the healing.
    isStale: async () => isHealing || (await checkChatId()) === 'stale',
    /** The user has read or changed the profile. */
    noteProfileChatId({ account_id }: HvChatProfile) {
      // A difference is only a hint. checkChatId reads the profile anew through readOwnProfile
      // before anything follows from it.
      if (core.chatId !== null && core.chatId !== account_id) checkSoon();
    },
    /** The engine says that it belongs to somebody else. */
    async afterAccountMismatch(forgetToken: () => void): Promise<HvChatFailure> {
      const outcome = await checkChatId();
      // At most one follow-up is pending, however often the engine reports the mismatch.
      if (outcome === 'unknown' && !recheckTimer.isSet() && !core.isCancelled) recheckTimer.set(RECHECK_MS, checkSoon);
      if (outcome !== 'same') return NOT_READY;
      // The server still names the stored id, so the id is not at fault and the token is dropped
      // instead.
      forgetToken();
      return INTERNAL;
    },
    stop: recheckTimer.cancel,
  });
}
