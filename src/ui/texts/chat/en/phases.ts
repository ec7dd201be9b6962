// What stands in the place of the chats while they cannot be shown.
export const beta = {
  join: {
    title: 'HV Chat beta program',
    body: 'HV Chat is still being tested. Join the beta to chat privately with other members.',
    action: 'Join the beta',
    busy: 'Joining…',
  },
  waitlist: {
    title: "You're on the waitlist, position {position}",
    titleNoPosition: "You're on the waitlist",
    body: 'HV Chat opens here by itself when it is your turn.',
  },
  revoked: {
    title: 'Your HV Chat beta access was revoked',
    body: 'Your history stays on this PC and opens again if your access returns.',
  },
};

/**
 * Each inner block gives the title and body for one reason the chats cannot be opened, while
 * resetLocal, resetConfirm and resetKey serve every case that ends in deleting the data. The
 * bodies keep apart what can still be saved: keyUnavailable, dbRejected and engineFailed say the
 * data was not changed and suggest another try, whereas keyMissing and keyCorrupt send the user to
 * a backup first. noKeyring and integrity leave deletion out, since neither a keyring nor a
 * damaged program is mended by it. The file name db-key.bin is written out in two bodies, so it
 * has to change there if the file is renamed.
 */
export const disabled = {
  resetLocal: 'Delete chat data on this PC',
  resetConfirm: {
    title: 'Delete chat data on this PC?',
    body: 'The chat history and keys on this PC are deleted for good. Your other devices keep theirs.',
    action: 'Delete data',
  },
  resetKey:
    'If this is the device that signed up for HV Chat, you can chat here again only after an identity reset from the web, which takes 24 hours.',
  noKeyring: {
    title: 'Key storage is not available',
    body: 'This system has no secure storage for keys, and chat keys are never stored in the open. Turn on the system’s keyring, then restart the app.',
  },
  keyUnavailable: {
    title: 'The chat key cannot be opened yet',
    body: 'Your system’s key storage did not open the chat key. Your data was not changed. Unlock the key storage, then try again. On another computer, or with a new key storage, you can only delete the chat data and start over.',
  },
  keyMissing: {
    title: 'The chat key on this PC is missing',
    body: 'The chat history is still here, but the file with its key (db-key.bin) is gone. Put it back from a backup and try again, or delete the chat data and start over.',
  },
  keyCorrupt: {
    title: 'The chat key on this PC is damaged',
    body: 'The file with the chat key (db-key.bin) cannot be read. Put it back from a backup and try again, or delete the chat data and start over.',
  },
  dbRejected: {
    title: 'Chat history cannot be opened',
    body: 'The chat key does not open the history on this PC. Your data was not changed. Try again, or delete the chat data and start over.',
  },
  wrongAccount: {
    title: 'This chat history belongs to another account',
    body: 'Sign in with the account it belongs to, or delete the chat data on this PC to use this account.',
  },
  identityStale: {
    title: 'HV Chat needs to start over on this PC',
    body: 'Your chat identity was started over on another device. Delete the old data here, then link this PC again.',
  },
  identityRemoved: {
    title: 'Your HV Chat identity was removed',
    body: 'The server no longer knows the identity that this PC holds. Delete the chat data here to register again.',
  },
  integrity: {
    title: 'A chat component failed its check',
    body: 'The program that keeps your chats was changed or damaged, so it was not started. Install the app again.',
  },
  engineFailed: {
    title: 'HV Chat stopped several times',
    body: 'It is no longer started by itself. Your data was not changed. Try again, or restart the app.',
  },
};

/**
 * The remedies differ, so these blocks cannot stand in for each other: revoked asks for the data
 * to be deleted, while replaced only asks to close the other copy. Here revoked means this device;
 * in beta it means the access to the program. identityReset carries several labels because it
 * depends on what the PC holds. relink is a plain removal followed by linking, but wipe leads to
 * wipeConfirm, which spells out that the account's identity key goes too and that the way back
 * takes 24 hours. Showing relink where the key is held would hide that loss.
 */
export const ended = {
  revoked: {
    title: 'This device was removed',
    body: 'Another of your devices removed this PC from your account. Delete the chat data here to link it again.',
  },
  suspended: {
    title: 'Account suspended',
    body: 'This account cannot use HV Chat at the moment. Contact support if you think this is a mistake.',
  },
  replaced: {
    title: 'Session is in use elsewhere',
    body: 'The chat data of this PC was opened by another copy of the app. Close that one, then try again.',
  },
  identityReset: {
    title: 'Security warning: account identity does not match',
    body: 'The server reports a new chat identity for your account that this device did not agree to.',
    keep: 'Do not remove the data on this PC. Contact Halvana support, then check the Security page on the web for any reset you did not ask for.',
    security: 'Open Security page',
    relink: 'Remove data on this PC and link again',
    wipe: 'Remove data on this PC…',
    wipeConfirm: {
      title: 'Throw away your account identity key?',
      body: 'This PC holds the key of your account’s identity. Without it, devices can no longer be linked or removed, and the only way back is an identity reset from the web, which takes 24 hours.',
      action: 'Throw away key and remove data',
    },
  },
};
