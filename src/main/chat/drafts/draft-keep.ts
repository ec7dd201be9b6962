// Remembers what was typed but not sent while the window's page is rebuilt or locked, and over a restart. It lies sealed
// in the folder of the account that typed it, and goes with that.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../shared/base/attempt';
import { type KeptDrafts, KeptDraftsSchema } from '../../../shared/bridge/requests/chat';
import type { Logger } from '../../base/logging/log';
import type { ChatFolder } from '../accounts/contract';
import { errorCodeOf, type Keyring, readSmallFile, writeSealed } from '../sessions/data/chat-folder';
import type { ChatDrafts } from './contract';

export type DraftKeepDeps = {
  folders: () => readonly ChatFolder[];
  secrets: Keyring;
  log: Pick<Logger, 'warn'>;
};

const MAX_FILE_BYTES = 32 * 1_024 * 1_024;
const fileIn = (folder: string) => join(folder, 'drafts.bin');

export function createDraftKeep({ folders, secrets, log }: DraftKeepDeps) {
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

  return Object.freeze({
    /** False for a slot that holds another account. */
    keepDrafts(slot: string, { accountId, drafts, replies, edits = {}, picked = {} }: KeptDrafts): boolean {
      const holder = folders().find((one) => one.slot === slot);
      if (holder?.chatId !== accountId) return false;
      const { folder } = holder;
      const ownReplies = Object.entries(replies).filter(([conversationId]) => drafts[conversationId]);
      const isEmpty = Object.keys({ ...drafts, ...edits }).length === 0;
      if (isEmpty) fresh.delete(folder);
      else fresh.add(folder);
      attempt(
        () =>
          isEmpty
            ? rmSync(fileIn(folder), { force: true })
            : writeSealed(
                fileIn(folder),
                { accountId, drafts, replies: Object.fromEntries(ownReplies), edits, picked },
                secrets,
              ),
        (error) => log.warn('draf HV Chat gagal disimpan', { err: errorCodeOf(error) }),
      );
      return true;
    },
    keptDrafts(): Record<string, KeptDrafts> {
      return Object.fromEntries(
        folders().flatMap((holder) => {
          const kept = holder.chatId === null ? null : read(holder);
          return kept ? [[holder.slot, kept]] : [];
        }),
      );
    },
    /** Somebody is in the middle of a message. */
    isWriting: () => folders().some(({ folder }) => fresh.has(folder)),
  }) satisfies ChatDrafts;
}
