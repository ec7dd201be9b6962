// Remembers the chat id of an account, so that its chat starts without a network. A lost one is fetched again.
import { join } from 'node:path';
import * as v from 'valibot';
import { errName } from '../../../../shared/base/error-name';
import { AccountId } from '../../../../shared/chat/chat-forms';
import type { Logger } from '../../../base/logging/log';
import { errorCodeOf, IDENTITY_FILE, type Keyring, readIfThere, writeSealed } from './chat-folder';

const IdentitySchema = v.object({ v: v.literal(1), chat_id: AccountId });

/**
 * Gives null for a missing, unreadable, undecryptable or misshapen file alike, since the caller's
 * remedy is the same: fetch the id again. Only read and decryption or JSON errors are logged; a
 * wrong shape is passed over silently.
 */
export function readChatId(folder: string, secrets: Keyring, log: Logger): string | null {
  let sealed: Buffer | null;
  try {
    sealed = readIfThere(join(folder, IDENTITY_FILE));
  } catch (error) {
    log.warn('identitas chat tidak terbaca', { err: errorCodeOf(error) });
    return null;
  }
  if (!sealed) return null;
  try {
    // `decrypt` and `JSON.parse` may throw and end in the catch below, while `safeParse` reports a
    // wrong shape without throwing.
    const checked = v.safeParse(IdentitySchema, JSON.parse(secrets.decrypt(sealed)));
    return checked.success ? checked.output.chat_id : null;
  } catch (error) {
    log.warn('identitas chat tidak bisa dibuka', { err: errName(error) });
    return null;
  }
}

/**
 * A failed write is logged and not passed on, because the id can be fetched again at the next
 * start.
 */
export function writeChatId(folder: string, chatId: string, secrets: Keyring, log: Logger): void {
  try {
    writeSealed(join(folder, IDENTITY_FILE), { v: 1, chat_id: chatId }, secrets);
  } catch (error) {
    log.warn('identitas chat gagal disimpan', { err: errorCodeOf(error) });
  }
}
