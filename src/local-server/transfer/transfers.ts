// A transfer is one sealed package on its way from one desktop of an account to another. The server cannot open it.
import { randomUUID } from 'node:crypto';
import { createEvent } from '../../shared/base/event';
import { isFinalState, type TransferReason, type TransferState } from '../../shared/online/transfer-status';
import type { Login } from '../account/logins';
import { DAY_MS } from '../frame/clock';
import { createForgetting } from '../frame/forgetting';
import type { Frame } from '../frame/frame';
import { Refusal } from '../frame/refusal';
import type { ChunkFiles } from './chunk-files';

export type Envelope = { enc: string; manifest: string; chunk_sha256: string[] };
export type Offer = {
  idempotencyKey: string;
  keyFingerprint: string;
  mode: string;
  totalBytes: number;
  envelope: Envelope;
};
export type Transfer = Omit<Offer, 'envelope'> & {
  id: string;
  accountId: string;
  senderId: string;
  targetId: string;
  /** As JSON: the two computers' names, which an ended login no longer has. */
  parties: string;
  /** As JSON; null once the transfer is closed. */
  envelope: string | null;
  chunkCount: number;
  status: TransferState;
  reason: TransferReason | null;
  importProof: string | null;
  createdAt: number;
  readyAt: number | null;
  acceptedAt: number | null;
  finishedAt: number | null;
  expiresAt: number;
};
export type Transfers = ReturnType<typeof createTransfers>;

/** A sender that was switched off must still find the proof on which it deletes its copy. */
const REMEMBERED_MS = 90 * DAY_MS;
const MAX_OPEN_PER_ACCOUNT = 50;
const MAX_STORED_BYTES = 20 * 1_024 ** 3;

const partyOf = ({ id, name, platform }: Login) => ({ desktop_client_id: id, name, platform });

export function createTransfers(frame: Frame, chunks: ChunkFiles) {
  const { database, clock, onError } = frame;
  database.migrate('transfers', [
    `CREATE TABLE transfers (
      id TEXT PRIMARY KEY, accountId TEXT NOT NULL, senderId TEXT NOT NULL, targetId TEXT NOT NULL, parties TEXT NOT NULL,
      idempotencyKey TEXT NOT NULL, keyFingerprint TEXT NOT NULL, mode TEXT NOT NULL, totalBytes INTEGER NOT NULL,
      chunkCount INTEGER NOT NULL, envelope TEXT, status TEXT NOT NULL, reason TEXT, importProof TEXT,
      createdAt INTEGER NOT NULL, readyAt INTEGER, acceptedAt INTEGER, finishedAt INTEGER, expiresAt INTEGER NOT NULL,
      forgetAt INTEGER NOT NULL, UNIQUE (senderId, idempotencyKey))`,
  ]);
  const changed = createEvent<Transfer>(onError);
  const forgetting = createForgetting(frame, 'transfers');

  const get = (id: string) => database.get<Transfer>('SELECT * FROM transfers WHERE id = ?', id);
  const open = () => database.all<Transfer>('SELECT * FROM transfers WHERE finishedAt IS NULL ORDER BY createdAt');

  /** A closed transfer stays as it is. */
  function move(
    id: string,
    status: TransferState,
    { reason, proof }: { reason?: TransferReason; proof?: string } = {},
  ) {
    const isFinal = isFinalState(status);
    const time = isFinal ? 'finishedAt' : status === 'ready' ? 'readyAt' : 'acceptedAt';
    const sql = `UPDATE transfers SET status = ?, reason = ?, importProof = ?, ${time} = ?
      ${isFinal ? ', envelope = NULL' : ''} WHERE id = ? AND finishedAt IS NULL`;
    if (database.run(sql, status, reason ?? null, proof ?? null, clock.now(), id) > 0) {
      if (isFinal) chunks.remove(id);
      changed.emit(get(id)!);
    }
    return get(id)!;
  }

  const expireInTime = ({ id, expiresAt }: Transfer) => clock.at(expiresAt, () => get(id) && move(id, 'expired'));

  function checkRoom(bytes: number) {
    if (bytes > MAX_STORED_BYTES) {
      throw new Refusal(507, 'transfer_storage_full', 'There is no room for this package now.');
    }
  }

  /** What an account only announces takes no room from the others. */
  function checkOffer(accountId: string, totalBytes: number) {
    const own = open().filter((other) => other.accountId === accountId);
    if (own.length >= MAX_OPEN_PER_ACCOUNT) {
      throw new Refusal(403, 'quota_exceeded', 'This account has too many open transfers.');
    }
    const others = open().filter((other) => other.accountId !== accountId);
    const announced = own.reduce((sum, other) => sum + other.totalBytes, totalBytes);
    checkRoom(announced + chunks.arrivedBytes(others.map(({ id }) => id)));
  }

  return Object.freeze({
    start() {
      forgetting.start();
      chunks.keepOnly(open().map(({ id }) => id));
      for (const transfer of open()) expireInTime(transfer);
    },
    get,
    open,
    /** The newest first. */
    of: (loginId: string) =>
      database.all<Transfer>(
        'SELECT * FROM transfers WHERE ? IN (senderId, targetId) ORDER BY createdAt DESC',
        loginId,
      ),
    madeBefore: (senderId: string, idempotencyKey: string) =>
      database.get<Transfer>(
        'SELECT * FROM transfers WHERE senderId = ? AND idempotencyKey = ?',
        senderId,
        idempotencyKey,
      ),
    create(sender: Login, target: Login, { envelope, ...offer }: Offer) {
      checkOffer(sender.accountId, offer.totalBytes);
      const [id, createdAt] = [randomUUID(), clock.now()];
      chunks.begin(id);
      database.insert('transfers', {
        ...offer,
        id,
        accountId: sender.accountId,
        senderId: sender.id,
        targetId: target.id,
        parties: JSON.stringify({ sender: partyOf(sender), target: partyOf(target) }),
        envelope: JSON.stringify(envelope),
        chunkCount: envelope.chunk_sha256.length,
        status: 'uploading',
        createdAt,
        expiresAt: createdAt + DAY_MS,
        forgetAt: createdAt + REMEMBERED_MS,
      });
      const transfer = get(id)!;
      forgetting.expect(createdAt + REMEMBERED_MS);
      expireInTime(transfer);
      changed.emit(transfer);
      return transfer;
    },
    move,
    /** So many bytes more are about to be stored. */
    checkRoom: (bytes: number) => checkRoom(bytes + chunks.arrivedBytes(open().map(({ id }) => id))),
    forgetAccount(accountId: string) {
      for (const transfer of open()) if (transfer.accountId === accountId) chunks.remove(transfer.id);
      database.run('DELETE FROM transfers WHERE accountId = ?', accountId);
    },
    /** A new transfer, or a new status. */
    onChange: changed.on,
  });
}
