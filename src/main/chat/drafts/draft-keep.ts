// Remembers what was typed but not sent while the window's page is rebuilt or locked, and over a restart. It lies sealed
// in the folder of the account that typed it, and goes with that.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../shared/base/attempt';
import { type KeptDrafts, KeptDraftsSchema } from '../../../shared/bridge/requests/chat';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { ChatFolder } from '../accounts/contract';
import { errorCodeOf, type Keyring, readSmallFile, writeSealed } from '../sessions/data/chat-folder';
import type { ChatDrafts } from './contract';

export type DraftKeepDeps = {
  folders: () => readonly ChatFolder[];
  secrets: Keyring;
  /** Has the page hand over what it has not handed over yet, and say when that is done. */
  askPage: () => void;
  timers: Pick<Timers, 'after'>;
  log: Pick<Logger, 'warn'>;
};

/** Counted from the first letter: whoever types on while the computer loses power loses no more than this. */
const WRITE_DELAY_MS = 800;
/** After a failure, as on a full disk. */
const WRITE_AGAIN_MS = 30_000;
/** A page that hangs must not hold up the end. */
const PAGE_LIMIT_MS = 1_500;
const MAX_FILE_BYTES = 32 * 1_024 * 1_024;
const fileIn = (folder: string) => join(folder, 'drafts.bin');

export function createDraftKeep({ folders, secrets, askPage, timers, log }: DraftKeepDeps) {
  /** By folder, what its file does not hold yet. */
  const unwritten = new Map<string, KeptDrafts>();
  let cancelWrite: (() => void) | null = null;
  /** The page shows the chat, so somebody may be typing there. */
  let isShown = false;
  let noteHandedOver = () => {};
  /** Folders with drafts that were typed since the start. */
  const fresh = new Set<string>();

  function read({ folder, chatId }: ChatFolder): KeptDrafts | null {
    return attempt(
      () => {
        const sealed = readSmallFile(fileIn(folder), MAX_FILE_BYTES);
        const kept = sealed && v.parse(KeptDraftsSchema, JSON.parse(secrets.decrypt(sealed)));
        return kept?.accountId === chatId ? kept : null;
      },
      (error) => {
        log.warn('draf HV Chat tidak terbaca', { err: errorCodeOf(error) });
        return null;
      },
    );
  }

  function writeAll() {
    cancelWrite?.();
    cancelWrite = null;
    const holders = new Map(folders().map(({ folder, chatId }) => [folder, chatId]));
    for (const [folder, kept] of unwritten) {
      if (kept.accountId !== holders.get(folder)) unwritten.delete(folder);
      else
        attempt(
          () => {
            writeSealed(fileIn(folder), kept, secrets);
            unwritten.delete(folder);
          },
          (error) => log.warn('draf HV Chat gagal disimpan', { err: errorCodeOf(error) }),
        );
    }
    if (unwritten.size > 0) cancelWrite = timers.after(WRITE_AGAIN_MS, writeAll);
  }

  return Object.freeze({
    /** False for a slot that holds another account. */
    keepDrafts(slot: string, { accountId, drafts, replies, edits = {}, picked = {} }: KeptDrafts): boolean {
      const holder = folders().find((one) => one.slot === slot);
      if (holder?.chatId !== accountId) return false;
      const { folder } = holder;
      const ownReplies = Object.entries(replies).filter(([conversationId]) => drafts[conversationId]);
      const isEmpty = Object.keys({ ...drafts, ...edits }).length === 0;
      if (isEmpty) {
        fresh.delete(folder);
        unwritten.delete(folder);
        attempt(
          () => rmSync(fileIn(folder), { force: true }),
          (error) => log.warn('draf HV Chat gagal disimpan', { err: errorCodeOf(error) }),
        );
      } else {
        fresh.add(folder);
        unwritten.set(folder, { accountId, drafts, replies: Object.fromEntries(ownReplies), edits, picked });
        cancelWrite ??= timers.after(WRITE_DELAY_MS, writeAll);
      }
      return true;
    },
    handedDraftsOver: () => noteHandedOver(),
    async saveLast() {
      writeAll(); // the system may not wait for more
      if (!isShown) return;
      const handedOver = new Promise<void>((done) => {
        noteHandedOver = done;
      });
      askPage();
      await withTimeLimit(timers, PAGE_LIMIT_MS, handedOver, () => {});
      writeAll();
    },
    keptDrafts(): Record<string, KeptDrafts> {
      isShown = true;
      writeAll();
      return Object.fromEntries(
        folders().flatMap((holder) => {
          const kept = holder.chatId === null ? null : (unwritten.get(holder.folder) ?? read(holder));
          return kept ? [[holder.slot, kept]] : [];
        }),
      );
    },
    /** Somebody is in the middle of a message. */
    isWriting: () => folders().some(({ folder }) => fresh.has(folder)),
  }) satisfies ChatDrafts;
}
