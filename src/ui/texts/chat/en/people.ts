// Who is in a conversation, and what can be done about them: details, new chats, safety numbers, reports, blocks.
export const details = {
  label: 'Conversation details',
  close: 'Close details',
  person: 'HV Chat contact',
  security: 'Security',
  e2ee: 'Messages are end-to-end encrypted. The server cannot read them.',
  safety: 'Safety number',
  safetyOf: 'Safety number for {name}',
  membersHead: {
    one: 'Members ({count})',
    other: 'Members ({count})',
  },
  addMembers: 'Add members',
  add: 'Add',
  creator: 'Creator',
  unavailable: 'Account unavailable',
  remove: 'Remove',
  removeOf: 'Remove {name}',
  rename: 'Rename group',
  settings: 'On this device',
  muteLabel: 'Mute notifications',
  pinLabel: 'Pin to top',
  archiveLabel: 'Archive',
  mute: 'Mute',
  unmute: 'Unmute',
  pin: 'Pin',
  unpin: 'Unpin',
  archive: 'Archive',
  unarchive: 'Unarchive',
  actions: 'Actions',
  block: 'Block',
  unblock: 'Unblock',
  report: 'Report',
  reportGroup: 'Report group',
  leave: 'Leave group',
  since: 'Started {date}',
};

/**
 * One set of texts serves both direct chats and groups, with `switchGroup` and `switchDirect`
 * leading from one to the other. `notFound` covers a misspelt name and a person who has turned off
 * `settings.discoverable` in the same words, so the reader cannot tell which it was.
 */
export const newChat = {
  title: 'New chat',
  desc: 'Type your friend’s full @username. There is no partial search, so people cannot be browsed.',
  groupTitle: 'New group',
  groupDesc: 'Add members by their full @username, one at a time.',
  switchGroup: 'Create a group',
  switchDirect: 'One to one chat',
  usernameLabel: '@username',
  usernamePlaceholder: 'username',
  find: 'Find',
  start: 'Start chat',
  createGroup: 'Create group',
  groupName: 'Group name',
  notFound: '@{name} was not found. Check the spelling, or they may not want to be found.',
  sameServer: 'Only people on the same server as you can be found. Yours runs on this computer.',
  self: 'That is your own @username.',
  already: 'This person is already on the list.',
  removeChip: 'Remove {name}',
};

/**
 * The limits repeat those in `onboard.username.hint`: 2 characters are too few, 3 and 30 are
 * accepted, 31 are too many.
 */
export const username = {
  too_short: 'At least 3 characters.',
  too_long: 'At most 30 characters.',
  bad_chars: 'Only letters, numbers, and underscores.',
  bad_start: 'Cannot start with a number.',
};

/**
 * `changed` is for a number that is replaced while the user is comparing. Digits checked before
 * that say nothing about the new ones, so the text asks for another check before anything is
 * marked.
 */
export const safety = {
  title: 'Safety number with {name}',
  desc: 'Compare these digits with {name} in person or by phone. If they match, nobody else is in the middle of your conversation.',
  qrLabel: 'Safety number QR code',
  verified: 'I compared them',
  verifiedHint: 'You will be told if this number changes.',
  changed:
    '{name}’s identity changed while this screen was open. The number below is updated; check it again before marking or accepting.',
};

/**
 * `creator` and `member` are alternatives. A member's own acceptance does not bring the new device
 * into the conversation; that waits for the creator to accept the same key, or for a new
 * conversation.
 */
export const acceptIdentity = {
  title: 'Accept {name}’s new security key?',
  body: 'Next messages use the new key. If unsure, compare the new safety number below with {name} by phone first.',
  newNumber: 'New safety number',
  action: 'Accept this key',
  creator:
    'You created this conversation, so accepting also replaces {name}’s old devices with the new one here for all members.',
  member:
    '{name}’s new device only joins this conversation after its creator accepts the same key. If the creator has left or {name} created it, recreate the conversation.',
};

/**
 * The team cannot read messages, so a report holds just what the user sends. `evidenceHint`
 * promises that the message is included only when turned on; the option must therefore start out
 * off.
 */
export const report = {
  title: 'Report {name}',
  desc: 'Our team cannot read messages. A report only contains what you send here.',
  reason: 'Reason',
  reasons: {
    spam: 'Spam or scam',
    abuse: 'Harassment or threats',
    illegal: 'Illegal content',
    other: 'Something else',
  },
  evidence: 'Include this message',
  evidenceHint: 'The content of this message goes to our team, only if you turn this on.',
  send: 'Send report',
  sent: 'Report sent. Thank you.',
};

/**
 * `excludeLabel` heads the people to be left out, the reverse of `desc`, which speaks of the
 * members chosen.
 */
export const recreate = {
  title: 'Recreate group',
  desc: 'A new group is created with the same title and the members you choose. Old messages stay on this device.',
  excludeLabel: 'Leave out of the new group:',
};

/**
 * Leaving stops new messages but deletes nothing on this device, and the text says both.
 */
export const leave = {
  title: 'Leave this group?',
  body: 'You will stop receiving messages from this group. History on this device stays.',
};

/**
 * `unBody` has to mirror `body`: it lifts the same limits, but messages folded in the meantime are
 * not announced again.
 */
export const block = {
  title: 'Block {name}?',
  body: 'You will not see messages or notifications from them; they are not told that you blocked them; they cannot add you to new conversations. In groups, their messages are folded and you can open them yourself.',
  unTitle: 'Unblock {name}?',
  unBody:
    'Their messages and notifications show again, and they can add you to new conversations. Messages folded while blocked do not come back as new messages.',
};

/**
 * The promise covers new messages only; what the person has already received is not taken back.
 */
export const removeMember = {
  title: 'Remove {name}?',
  body: 'They will not be able to read new messages in this group.',
};

/**
 * Deleting locally has three wordings, by what is known of the sending. `localBody` is for a
 * message that others have, `unsentBody` for one that never left, and `unsureBody` for an unknown
 * outcome, where it must not promise that nobody received it.
 */
export const deleteMessage = {
  allTitle: 'Delete for everyone?',
  allBody: 'The message disappears from every member’s device. A "This message was deleted" note stays.',
  localTitle: 'Delete on this device?',
  localBody: 'It disappears on this device only. Others still see it.',
  unsentBody: 'This message was not sent. Deleting it removes it from this device.',
  unsureBody:
    'This message may already have been sent. Deleting it only removes it from this device; others may still receive it.',
};
