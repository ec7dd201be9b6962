// Gives chats and messages ids that stay the same while the application runs, and tell nothing about them.
import { createHmac, randomBytes } from 'node:crypto';

const SECRET_BYTES = 32;
const TAG_BYTES = 16;

export type InboxKeys = ReturnType<typeof createInboxKeys>;

/** `account` is always the id of a service. */
export function createInboxKeys(secret: Uint8Array = randomBytes(SECRET_BYTES)) {
  if (secret.length < TAG_BYTES) throw new RangeError('kunci sesi kotak masuk terlalu pendek');

  const tag = (domain: string, ...parts: Array<string | number>) =>
    createHmac('sha256', secret)
      .update(`${domain}\0${JSON.stringify(parts)}`)
      .digest()
      .toString('base64url', 0, TAG_BYTES);

  return Object.freeze({
    /** For a row that has only a name; `dup` counts the rows of that name above it. */
    rowId: (account: string, chat: string, dup: number) =>
      tag('hv-inbox-row-v1', account, chat, Math.max(0, Math.trunc(dup))),
    /** For a row that has a key of the page's own. */
    rowKey: (account: string, rawKey: string) => tag('hv-inbox-rowkey-v1', account, rawKey),
    messageKey: (account: string, rawId: string) => tag('hv-msg-key-v1', account, rawId),
  });
}

let ofThisRun: InboxKeys | undefined;

/** One for all, so that a sent message names its chat by the id of that chat's row. */
export function sessionInboxKeys(): InboxKeys {
  ofThisRun ??= createInboxKeys();
  return ofThisRun;
}
