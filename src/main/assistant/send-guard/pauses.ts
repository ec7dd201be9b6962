// Pauses of automated sending: those that the user asks for, and those that signs of a restricted account begin.
import { SEND_GUARD_WINDOWS_MS, sendGuardFamily } from '../../../shared/assistant/automation-policy';
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { GuardedService } from './guarded-service';
import { latest } from './ledger/chat-history';
import { activePause } from './ledger/ledger';
import type { LedgerStore } from './ledger/ledger-store';
import { sgText } from './send-guard-texts';
import type { RestrictionReason } from './send-ticket';

/** WhatsApp signs out an account that it restricts; so soon after a send, that is no coincidence. */
const LOGOUT_SIGNAL_MS = 10 * 60_000;
const INVALID_NUMBERS_STREAK = 3;

export type PausesDeps = {
  store: Pick<LedgerStore, 'get' | 'save'>;
  findService: (id: string) => GuardedService | undefined;
  pauseHours: () => number;
  /** Not called when such a pause only gets longer. */
  onRestricted: (service: GuardedService, reason: RestrictionReason, until: number) => void;
  announceChange: () => void;
  lang: () => Lang;
  now: () => number;
  log: Logger;
};
export type Pauses = ReturnType<typeof createPauses>;

export function createPauses({
  store,
  findService,
  pauseHours,
  onRestricted,
  announceChange,
  lang,
  now,
  log,
}: PausesDeps) {
  const invalidStreaks = new Map<string, number>();
  let signedIn: ReadonlySet<string> = new Set();

  const endOfNewPause = () => now() + pauseHours() * SEND_GUARD_WINDOWS_MS.hour;

  function restrict(id: string, reason: RestrictionReason) {
    const service = findService(id);
    if (!service || sendGuardFamily(service.type) !== 'whatsapp') return;
    const running = activePause(store.get(), id, now());
    const until = Math.max(endOfNewPause(), running?.until ?? 0);
    const wasRestricted = running?.reason === 'restricted';
    if (wasRestricted && until === running.until) return;

    store.get().pauses[id] = { until, reason: 'restricted', at: now() };
    if (!store.save()) log.error('jeda pembatasan tidak tersimpan (berlaku di memori)', { id });
    log.warn('tanda pembatasan akun terdeteksi; kirim otomatis dijeda', { id, reason });
    announceChange();
    if (!wasRestricted) onRestricted(service, reason, until);
  }

  function requireWhatsApp(id: string) {
    const service = findService(id);
    if (!service) throw new CoreError('not_found', sgText(lang(), 'err.notFound'));
    if (sendGuardFamily(service.type) !== 'whatsapp')
      throw new CoreError('invalid_argument', sgText(lang(), 'err.onlyWhatsApp'));
  }

  function saveForUser() {
    announceChange(); // it holds in memory either way
    if (!store.save()) throw new CoreError('storage_failed', sgText(lang(), 'err.storage'));
  }

  return Object.freeze({
    restrict,

    async pause(id: string) {
      requireWhatsApp(id);
      if (activePause(store.get(), id, now())?.reason === 'restricted') return;
      store.get().pauses[id] = { until: endOfNewPause(), reason: 'user', at: now() };
      saveForUser();
      log.info('kirim otomatis dijeda pengguna', { id });
    },
    /** Only the person at this computer may: no command of the hub leads here. */
    async resume(id: string) {
      requireWhatsApp(id);
      if (!store.get().pauses[id]) return;
      delete store.get().pauses[id];
      invalidStreaks.delete(id);
      saveForUser();
      log.info('kirim otomatis dilanjutkan', { id });
    },

    /** A restricted account finds no numbers any more. */
    noteInvalidNumber(id: string) {
      const streak = ((invalidStreaks.get(id) ?? 0) + 1) % INVALID_NUMBERS_STREAK;
      invalidStreaks.set(id, streak);
      if (streak === 0) restrict(id, 'invalid_numbers');
    },
    noteValidNumber: (id: string) => void invalidStreaks.delete(id),

    followSignIns(states: Readonly<Record<string, { readonly loggedIn?: boolean | null }>>) {
      const signedOut = [...signedIn].filter((id) => states[id]?.loggedIn === false);
      signedIn = new Set(Object.keys(states).filter((id) => states[id]?.loggedIn === true));
      for (const id of signedOut) {
        const lastSendAt = latest((store.get().sends[id] ?? []).map(({ at }) => at));
        if (lastSendAt !== null && now() - lastSendAt <= LOGOUT_SIGNAL_MS) restrict(id, 'logout');
      }
    },

    forget: (id: string) => void invalidStreaks.delete(id),
    clear: () => invalidStreaks.clear(),
  });
}
