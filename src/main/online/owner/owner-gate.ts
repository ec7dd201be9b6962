// A computer can be shared, and its data belongs to the account that made it. When another one signs in, everything is
// held until the person signs out again, wipes the data, or adopts what nobody else can own.
import { attempt } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import { createEvent } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { AccountSummary } from '../../../shared/online/account-state';
import type { OwnerChoice, OwnerStatus } from '../../../shared/online/owner-status';
import type { Logger } from '../../base/logging/log';
import type { AccountService } from '../account/contract';
import type { OwnerGate } from './contract';
import { createOwnerFile, type Owner, ownerOf } from './owner-file';
import { ownerText } from './owner-texts';

export type OwnerGateDeps = {
  userData: string;
  account: () => Pick<AccountService, 'signedInAs' | 'mayAdoptDataOf' | 'logout'>;
  /** Services, chats, or what a wipe could not remove. */
  hasData: () => boolean;
  /** Storage of a service that is not in the list, and does not wait to be swept. */
  hasStrayStorage: () => boolean;
  hasLockedServices: () => boolean;
  /** Fails when something was left behind. */
  wipeLocalData: () => Promise<void>;
  /** A device that was paired by a typed code outlives a sign-out, and would serve the former owner's assistant. */
  unpairHub: () => Promise<void>;
  lang: () => Lang;
  now: () => number;
  log: Logger;
};

const UNKNOWN: OwnerStatus = { state: 'unknown', hint: null };
/** What cannot be read must not hand one account's data to another. */
const yesInDoubt = (ask: () => boolean) => attempt(ask, () => true);

export function createOwnerGate(deps: OwnerGateDeps) {
  const { account, hasData, hasStrayStorage, hasLockedServices, wipeLocalData, unpairHub, lang, log } = deps;
  const file = createOwnerFile(deps.userData, deps.now);
  const changed = createEvent<void>((err) => log.error('pendengar pemilik data lokal gagal', { err }));
  let status = UNKNOWN;
  let evaluatedId: string | null = null;
  let queue: Promise<unknown> = Promise.resolve();
  let isWiping = false;

  const hasLocalData = () => yesInDoubt(() => hasData() || hasStrayStorage());

  function set(accountId: string | null, next: OwnerStatus) {
    // Another account is news also with the same status: it ends the wait for its evaluation.
    if (accountId === evaluatedId && next.state === status.state && next.hint === status.hint) return;
    if (next.state !== status.state) log.info('keadaan pemilik data lokal', { from: status.state, to: next.state });
    evaluatedId = accountId;
    status = next;
    changed.emit();
  }

  function adopt(owner: Owner, reason: string): OwnerStatus {
    try {
      file.write(owner);
      log.info('pemilik data lokal diisi', { reason });
    } catch (err) {
      log.error('owner.json tidak bisa ditulis', { err });
    }
    return { state: 'ok', hint: owner.hint };
  }

  function evaluate(signedIn: AccountSummary): OwnerStatus {
    const own = ownerOf(signedIn);
    const stored = file.read();
    if (stored.status === 'unreadable') {
      log.warn('owner.json ada tetapi tidak terbaca; pemilik tidak diketahui');
      return UNKNOWN;
    }
    if (stored.status === 'corrupt') {
      file.quarantine();
      log.warn('owner.json rusak disisihkan; akun yang masuk diadopsi');
    }
    if (stored.status !== 'ok') return adopt(own, stored.status === 'corrupt' ? 'corrupt' : 'adopt');
    if (stored.owner === own.owner)
      return stored.hint === own.hint ? { state: 'ok', hint: own.hint } : adopt(own, 'hint');
    return hasLocalData() ? { state: 'mismatch', hint: stored.hint } : adopt(own, 'no_data');
  }

  function followAccount() {
    if (isWiping) return; // half-wiped data must not look like none
    const signedIn = account().signedInAs();
    if (signedIn) {
      if (signedIn.id !== evaluatedId || status.state === 'unknown') set(signedIn.id, evaluate(signedIn));
      return;
    }
    set(null, UNKNOWN);
    if (file.read().status === 'missing' || hasLocalData()) return;
    file.remove();
    log.info('owner.json dihapus: tidak ada lagi data lokal');
  }

  async function wipeFor(target: AccountSummary) {
    if (yesInDoubt(hasLockedServices)) {
      log.warn('hapus data untuk pemilik baru ditolak: ada layanan terkunci');
      throw new CoreError('locked', ownerText(lang(), 'wipeLocked'));
    }
    isWiping = true;
    try {
      const failures: unknown[] = [];
      for (const step of [wipeLocalData, unpairHub]) await step().catch((error) => failures.push(error));
      if (failures.length > 0 || yesInDoubt(hasData)) {
        log.warn('hapus data untuk pemilik baru belum tuntas');
        const named = failures.find((error) => error instanceof CoreError); // says what is left
        throw named ?? new CoreError('storage_failed', ownerText(lang(), 'wipeIncomplete'));
      }
      if (account().signedInAs()?.id === target.id) set(target.id, adopt(ownerOf(target), 'wipe'));
    } finally {
      isWiping = false;
      followAccount();
    }
  }

  async function mayAdopt() {
    const stored = file.read();
    return status.state === 'mismatch' && stored.status === 'ok' && account().mayAdoptDataOf(stored.owner);
  }

  async function adoptFor(target: AccountSummary) {
    if (!(await mayAdopt())) throw new CoreError('forbidden', ownerText(lang(), 'adoptRefused'));
    if (account().signedInAs()?.id === target.id) set(target.id, adopt(ownerOf(target), 'choice'));
  }

  async function resolve(choice: OwnerChoice) {
    const target = account().signedInAs();
    if (status.state !== 'mismatch' || !target) return;
    if (choice === 'wipe') return wipeFor(target);
    if (choice === 'adopt') return adoptFor(target);
    await account().logout({ clearLocalData: false });
    log.info('pemilik data lokal: akun baru memilih keluar');
  }

  const gate: OwnerGate = Object.freeze({
    state: () => status.state,
    hint: () => status.hint,
    awaitingEvaluation: () => yesInDoubt(() => (account().signedInAs()?.id ?? evaluatedId) !== evaluatedId),
    mayAdopt,
    resolve(choice: OwnerChoice) {
      const done = queue.then(() => resolve(choice));
      queue = done.catch(() => {});
      return done;
    },
    onChange: changed.on,
  });

  /** `followAccount` is to be called after each change of the account, and after each wipe. */
  return Object.freeze({ gate, followAccount });
}
