// All Indonesian texts of the chat. Each has its twin in ../en.

import { accounts } from './accounts';
import { deviceAlert, link, linkApprove, onboard, reset, revoke, settings } from './devices';
import {
  acceptIdentity,
  block,
  deleteMessage,
  details,
  leave,
  newChat,
  recreate,
  removeMember,
  report,
  safety,
  username,
} from './people';
import { beta, disabled, ended } from './phases';
import { banner, common, composer, list, msg, starting, status, system, thread, time, top } from './talk';
import { err, labelRisk } from './warnings';

/**
 * The shorthand makes each export name a key of the dictionary, so renaming an export changes the
 * key and the type as well. A new group of texts must be both imported and listed here, or it
 * cannot be reached through id.
 */
export const id = {
  common,
  starting,
  top,
  time,
  status,
  list,
  thread,
  msg,
  system,
  banner,
  composer,
  details,
  newChat,
  username,
  safety,
  acceptIdentity,
  report,
  recreate,
  leave,
  block,
  removeMember,
  deleteMessage,
  revoke,
  deviceAlert,
  settings,
  onboard,
  linkApprove,
  link,
  reset,
  beta,
  disabled,
  ended,
  accounts,
  labelRisk,
  err,
};

/**
 * Taken from the object, so the Indonesian texts set the required keys. Without "as const" the
 * texts widen to string: another language annotated with this type may have different words, but a
 * missing key at any depth fails to compile. Placeholders are not checked, so a lost {name} goes
 * unnoticed by the compiler.
 */
export type ChatDictionary = typeof id;
