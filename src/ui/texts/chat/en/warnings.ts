// Names that may deceive, and what went wrong.
export const labelRisk = {
  badge: 'Unusual characters',
  spoken: 'name has unusual characters',
  title: 'This name has look-alike or unusual characters. Make sure you recognize it.',
  reason: {
    confusable: 'Some letters look like ordinary letters or digits but are different characters (e.g. Cyrillic).',
    styled: 'Some letters are styled or full-width imitations of ordinary letters.',
    mixed: 'Letters from different scripts are mixed, e.g. Latin with Cyrillic or Greek.',
    invisible: 'It contains invisible characters (not shown here).',
    bidi: 'It contains text-direction characters that can scramble the letter order (not shown here).',
  },
  chars: 'Characters to check:',
  looksLike: 'looks like "{char}"',
  blank: '(no visible letters)',
  account:
    'An account name is chosen by that account’s owner and can be made to imitate another account. Recognize this account by its email and @username, not by its name.',
  device:
    'A device name is chosen by the device itself and can be made to imitate a device you know. Don’t assume this device is yours just because the name looks right.',
  added: 'This account’s name has look-alike or unusual characters. Check its email in Manage accounts.',
};

/**
 * Nearly every entry is a plain string, but rateLimitedFor is a pair of plural forms, so a lookup
 * by key cannot assume it gets a string. Its {count} is in minutes: a wait of 120 seconds has to
 * be passed as 2. Two texts repeat limits as fixed words, 5 wrong codes every 10 minutes in
 * linkCodeInvalid and 3 to 30 characters in usernameInvalid, and would mislead if the enforced
 * limits changed without them. conversationBlocked points to a notice above the messages, so it
 * makes sense only while such a notice is on screen.
 */
export const err = {
  notReady: 'HV Chat is still getting ready. Try again shortly.',
  notEnrolled: 'This device is not registered yet.',
  notConnected: 'Not connected to the server right now. Try again in a moment.',
  unknownConversation: 'This conversation no longer exists.',
  conversationBlocked: 'Sending in this conversation is on hold. See the notice above the messages.',
  conversationBroken: 'This group is broken. Recreate it to continue.',
  left: 'You are no longer in this conversation.',
  forbidden: 'This action is not allowed.',
  removeNotAdmin: 'Only the group creator can remove members.',
  rateLimited: 'Too many attempts. Wait a moment and try again.',
  rateLimitedFor: {
    one: 'Too many attempts. Try again in {count} minute.',
    other: 'Too many attempts. Try again in {count} minutes.',
  },
  linkCodeInvalid:
    'The code does not match. Compare the digits with the new device screen again. Wrong codes are limited to 5 every 10 minutes.',
  linkExpired: 'The code has expired. Create a new code on the new device.',
  linkChanged: 'The new device has made another code. Start again with the code shown now.',
  linkRestart: 'Start again: enter the code from the new device once more.',
  linkAlreadyUsed: 'That device is already linked to your account.',
  identityChangedAgain: 'This person’s identity changed again. Check the new safety number before continuing.',
  aikNotOnDevice:
    'This PC was linked from another device, so it cannot link or remove devices. Do it from your first device.',
  quotaExceeded: 'A temporary limit was reached. Try again later.',
  tooLarge: 'This message is too long.',
  noKeyPackages: 'This person cannot be reached right now.',
  dbKeyRejected: 'The chat key does not match the data on this PC.',
  identityMismatch: 'Chat data on this PC belongs to another account.',
  resetListUnavailable: 'Your devices could not be checked right now. Try again in a moment.',
  extraScope:
    "An added account can't do this on this PC. Do it on the web or on the PC where this account is the main account.",
  busy: 'HV Chat is busy. Try again shortly.',
  invalidArgument: 'Something in the form is not right.',
  unavailable: 'HV Chat is not ready. Try again shortly.',
  internal: 'Something went wrong. Try again.',
  usernameUnavailable: 'That @username is not available. Try another one.',
  usernameTooSoon: 'Your @username can be changed again later.',
  usernameInvalid:
    'That @username does not fit the rules: lowercase letters, numbers, underscores, 3 to 30 characters.',
  usernameWebOnly: 'You already have an @username. It can only be changed on the Security page on the web.',
  displayNameRequired: 'Approve a display name before registering.',
  displayNameInvalid: 'That display name cannot be used. Try another one.',
  displayNameReserved: 'That name looks like a brand or official role, so it cannot be used. Try another one.',
  notFound: 'Not found.',
  suspended: 'Your account is suspended.',
  resetNotReady: 'The reset is not ready. Finish its steps on the Security page on the web first.',
  resetCodeInvalid: 'That code is wrong, expired, or already used. Get a new one from the Security page.',
  resetAlreadyIssued: 'This reset already went ahead and may have happened. Check your devices.',
  emailRequired:
    'This step needs a security email, and our server cannot send one right now. Try again later or contact support.',
  betaRequired: 'HV Chat is only for beta program members.',
  quotaClosed: 'The beta program is not taking new members right now.',
  betaRevoked: 'HV Chat beta access for this account was revoked.',
};
