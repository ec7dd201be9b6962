// What the list, the thread and the composer say.
export const common = {
  you: 'You',
  youSubject: 'You',
  youObject: 'you',
  retry: 'Try again',
  cancel: 'Cancel',
  close: 'Close',
  back: 'Back',
  save: 'Save',
  delete: 'Delete',
  understood: 'Got it',
};

/**
 * A bare string and not an object, so code reads it directly from the dictionary, with no inner
 * key and no placeholder to fill.
 */
export const starting = 'Getting HV Chat ready…';

/**
 * offlineQueued needs its form picked by {count}: 1 gives "Not connected, 1 message waiting" and 3
 * gives "Not connected, 3 messages waiting". With nothing queued, offline is the fitting text,
 * because the other form would read "0 messages waiting".
 */
export const top = {
  encrypted: 'End-to-end encrypted',
  connected: 'Connected',
  connecting: 'Connecting…',
  offline: 'Not connected',
  offlineQueued: {
    one: 'Not connected, {count} message waiting',
    other: 'Not connected, {count} messages waiting',
  },
  settings: 'Profile and devices',
};

/**
 * Only these two days have words. A date further back finds no text here and has to be formatted
 * as a date.
 */
export const time = {
  today: 'Today',
  yesterday: 'Yesterday',
};

/**
 * Several of these look alike but tell different things. queued waits for a connection, held waits
 * for the server, and confirming means the outcome is not known yet, so it must not be shown as
 * failed. readBy has one slot for all readers: the names are joined before filling, so "Ana, Budi"
 * gives "Read by Ana, Budi".
 */
export const status = {
  queued: 'Waiting for signal',
  sending: 'Sending',
  sent: 'Sent',
  delivered: 'Delivered',
  read: 'Read',
  failed: 'Failed to send',
  confirming: 'Confirming…',
  held: 'Waiting for the server',
  readBy: 'Read by {names}',
};

/**
 * In countUnread the form follows {count}, the conversations, and not {unread}: 1 conversation
 * with 5 unread gives "1 conversation · 5 new". unreadCount has the same words in both forms, yet
 * keeps one and other so that it is read like any other counted text. you is a template around a
 * message preview here, unlike the plain word in common. noResults is for a search or filter
 * without a match; empty is for having no conversations at all.
 */
export const list = {
  title: 'Conversations',
  count: {
    one: '{count} conversation',
    other: '{count} conversations',
  },
  countUnread: {
    one: '{count} conversation · {unread} new',
    other: '{count} conversations · {unread} new',
  },
  new: 'New chat',
  search: 'Search names or messages',
  clearSearch: 'Clear search',
  filter: 'Filter conversations',
  filters: {
    all: 'All',
    unread: 'Unread',
    mentions: 'Mentions',
    archived: 'Archived',
  },
  messagesHead: 'Messages',
  noMessages: 'No messages yet',
  groupUpdate: 'Group update',
  chatUpdate: 'Chat update',
  you: 'You: {text}',
  draft: 'Draft: {text}',
  muted: 'Muted',
  pinned: 'Pinned',
  needsAttention: 'Needs attention',
  unnamedGroup: 'Unnamed group',
  unknownPerson: 'HV Chat user',
  typing: 'typing',
  typingName: '{name} is typing',
  offline: 'HV Chat isn’t connected. Messages send as soon as it is.',
  offlineQueued: {
    one: 'HV Chat isn’t connected. {count} message will send once it is.',
    other: 'HV Chat isn’t connected. {count} messages will send once it is.',
  },
  connecting: 'Reconnecting…',
  failed: 'Conversations could not be opened. Try again shortly.',
  noResults: 'Nothing matches.',
  unreadCount: {
    one: '{count} unread',
    other: '{count} unread',
  },
  empty: {
    title: 'No conversations yet',
    body: 'Find a friend by their @username and write the first message.',
    action: 'Start a chat',
  },
  keys: {
    move: 'move',
    open: 'open',
    search: 'search',
    new: 'new chat',
  },
};

/**
 * empty promises that only two people can read the chat, which would be untrue in a group, so
 * emptyGroup must be used there, with the group's title as {name}. gapCount needs a known number
 * of lost messages, for example 4 gives "4 messages did not arrive"; gap is the wording without a
 * number. typingMany names nobody, so it stays short however many are typing.
 */
export const thread = {
  none: {
    title: 'Pick a conversation',
    emptyTitle: 'Start your first conversation',
    body: 'Your messages stay locked on this device and the other person’s device.',
  },
  encrypted: 'Encrypted',
  members: {
    one: '{count} member',
    other: '{count} members',
  },
  typingName: '{name} is typing',
  typingMany: 'Several people are typing',
  back: 'Back to the list',
  details: 'Conversation details',
  openDetails: 'Open details for {name}',
  unreadLine: 'Unread',
  gap: 'Some messages did not reach this device',
  gapCount: {
    one: '{count} message did not arrive',
    other: '{count} messages did not arrive',
  },
  gapHint: 'This can happen because of network or server trouble. Your other messages are safe.',
  toBottom: 'Go to latest messages',
  failed: 'Messages could not be opened.',
  gone: 'This conversation no longer exists.',
  empty: 'Start a conversation with {name}. Only you two can read it.',
  emptyGroup: 'Start the conversation in {name}. Only its members can read it.',
  messagesLabel: 'Messages with {name}',
};

/**
 * pendingNote holds {name} twice, so filling must replace every occurrence; a plain string replace
 * that stops at the first would leave a raw placeholder in a security notice. failed and
 * failedUnsure are not interchangeable: the second promises that a retry does not send twice,
 * which holds only if a resend is recognized as the same message. deleteAll and deleteLocal differ
 * in reach, so the labels must stay tied to the right action. reactionCount takes two values, with
 * the form chosen by {count}.
 */
export const msg = {
  blocked: 'Message from an account you blocked',
  blockedShow: 'Show',
  blockedHide: 'Hide',
  block: 'Block {name}',
  unblock: 'Unblock {name}',
  pending: 'identity not accepted',
  pendingNote:
    'This message is from a {name} device whose new key you have not accepted, so it may not really be from {name}.',
  pendingCheck: 'Check safety number',
  pendingAccept: 'Accept new key',
  pendingShort: 'New device',
  deleted: 'This message was deleted',
  undecryptable: 'This message cannot be opened on this device',
  edited: 'edited',
  reply: 'Reply',
  react: 'React',
  moreEmoji: 'More emoji',
  more: 'More',
  actions: 'Message actions',
  copy: 'Copy text',
  copied: 'Text copied',
  edit: 'Edit',
  deleteAll: 'Delete for everyone',
  deleteLocal: 'Delete on this device',
  report: 'Report',
  failed: 'Not sent',
  failedUnsure: 'Not confirmed as sent. Retrying won’t send it twice.',
  failedTooLarge: 'This message is too long to send',
  showAll: 'Show all',
  showLess: 'Show less',
  quoteUnknown: 'Message',
  quoteNotLoaded: 'Original message is not loaded',
  reactionCount: {
    one: '{emoji}, {count} person',
    other: '{emoji}, {count} people',
  },
};

/**
 * {actor} is who acted and {name} is who it happened to, so swapping them reverses the meaning.
 * The verbs are in the past tense and fit "You" as well as a name: "You added Ana", "Ana removed
 * you". In memberLeft {name} opens the sentence and therefore needs the subject form. The two
 * reset lines have no {actor}, because they give an identity reset as the cause.
 */
export const system = {
  memberAdded: '{actor} added {name}',
  memberRemoved: '{actor} removed {name}',
  memberLeft: '{name} left the group',
  titleChanged: '{actor} renamed the group to {title}',
  groupCreated: '{actor} created this group',
  groupRecreated: 'This group was recreated',
  chatRecreated: 'This chat replaces an earlier one',
  memberRemovedReset: "{name}'s old devices were removed after an identity reset",
  memberAddedReset: "{name}'s new device was added after an identity reset",
};

export const banner = {
  someone: 'A member',
  someoneInText: 'a member',
  identity: {
    title: '{name}’s security key changed',
    body: 'They may have a new device, or someone may be pretending to be them. Check the safety number before you continue.',
    check: 'See safety number',
    accept: 'Accept and continue',
  },
  broken: {
    title: 'This group is broken',
    body: 'Messages can no longer be sent here. Recreate the group to continue with the same members.',
    action: 'Recreate group',
  },
  lostKeys: {
    title: 'The keys of this chat no longer work on this device',
    body: 'What was written stays here to read. Start a new chat with {name} to go on.',
    action: 'Start a new chat',
  },
  serverProblem: {
    title: 'The server is having trouble with this conversation',
    body: 'Your messages wait on this device and send by themselves once the server recovers.',
  },
  orderViolation:
    'Messages from {name} arrived out of order. This may be server trouble. Compare safety numbers if unsure.',
  unverifiedLeave:
    '{name} left the group, but this device could not confirm it on its own. Check with other members if unsure.',
  rosterMismatch:
    'This group’s member list does not match what the server reports. Check the members before sending anything important.',
  rejected: {
    title: 'Invalid key for {name} was rejected',
    body: 'The server sent a key for {name} that does not prove itself, so HV Chat keeps using the old one. Compare safety numbers if unsure.',
  },
  rejectedSelf:
    'The server sent an invalid device list for your account, so it was rejected and HV Chat keeps using the old list. If this keeps happening, tell support.',
  storage: {
    title: 'Security warning',
    body: 'An unexpected file was found beside your chat data and set aside before the chats were opened. If you did not put it there, check who can use this PC.',
  },
  securityOther:
    'There is a security warning about {name} in this conversation. Check their safety number before sending anything important, and tell support if it keeps happening.',
};

/**
 * The blocked texts each tell the user what would lift the hold, so the reason has to be matched
 * exactly. blockedIdentity and blockedAfterReset point in opposite directions: in the first the
 * user must accept a key, in the second the other person must accept the user's. Mixing them up
 * would leave someone waiting for a step that is their own. blockedLeft and blockedRemoved also
 * stay apart, since one was the user's choice.
 */
export const composer = {
  label: 'Write a message',
  placeholder: 'Write a message…',
  placeholderTo: 'Write to {name}…',
  send: 'Send',
  save: 'Save edit',
  emoji: 'Insert emoji',
  editing: 'Editing message',
  replyingTo: 'Replying to {name}',
  cancelContext: 'Cancel',
  mentionList: 'Mention a member',
  tooLong: 'This message is too long. Split it into several messages.',
  hintSend: 'send',
  hintLine: 'new line',
  hintEdit: 'edit last',
  blockedIdentity: 'Sending is on hold until you accept the new security key.',
  blockedRoster: 'Sending is on hold because the member list could not be confirmed.',
  blockedBroken: 'This group is broken. Recreate it to write again.',
  blockedServer: 'Sending is on hold until the server recovers.',
  blockedLeft: 'You left this group.',
  blockedEnded: 'This conversation has ended. Start a new chat to write again.',
  blockedAfterReset: 'You can write again once this person accepts your new security key.',
  blockedRemoved: 'You were removed from this group.',
  blockedUnavailable: 'This person no longer uses HV Chat.',
};
