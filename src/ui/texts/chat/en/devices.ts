// The user's own devices, profile and privacy, and the first steps on this PC.
export const revoke = {
  title: 'Remove {label}?',
  body: 'That device can no longer read or send messages. This cannot be undone.',
};

/**
 * There are two sets of wording. For one device, `title` and `desc` carry its {label}, so `notMe`
 * needs no name. For several, `titleMany` gives only the {count} and `descMany` names nobody, so
 * `notMeFor` has to say which device it removes. `elsewhere` is for a PC that cannot remove
 * devices: it sends the reader to the first device instead, under the same restriction that
 * `settings.linkNoAik` explains.
 */
export const deviceAlert = {
  title: 'A new device was added to your account',
  desc: '"{label}" can now read your new messages and send messages as you. If this was not you, remove it now.',
  added: 'Added',
  itsMe: 'Yes, this was me',
  notMe: 'Not me, remove it',
  elsewhere:
    'This PC cannot remove devices. If this was not you, remove it now from your first device (the one that signed up for HV Chat first).',
  understood: 'Got it',
  titleMany: '{count} new devices were added to your account',
  descMany: 'These devices can now read your new messages and send messages as you. Remove any that are not yours now.',
  allMe: 'Yes, these were all me',
  notMeFor: 'Not me, remove {label}',
  more: 'Another new device was added to this list.',
};

/**
 * {count} has two meanings here. In `linkCount` it is the number of digits typed so far, as in "12
 * of 20 digits"; in `linkTooLong` it is the surplus, so 22 digits give 2 and the `other` form. The
 * length of 20 is written out in `linkHint`, `linkCodeHint` and `linkCount`, which must change
 * together. `readReceiptsHint` and `blockedNote` tell the user exactly how far a choice reaches,
 * so a change in that behaviour needs new wording here. `linkDone` reports an approval only, as
 * the new device has yet to finish linking.
 */
export const settings = {
  title: 'Profile and devices',
  tabs: {
    profile: 'Profile',
    devices: 'Devices',
    privacy: 'Privacy',
  },
  usernameWeb:
    'Your @username can only be changed on the Security page on the web, so a stolen session cannot take your name.',
  openSecurity: 'Open Security page',
  claimHint: 'Claim an @username so friends can find you. After that, it can only be changed on the web.',
  claim: 'Claim',
  editName: 'Change display name',
  discoverable: 'Findable by @username',
  discoverableHint: 'When off, new people cannot start a chat by searching for your @username.',
  readReceipts: 'Read receipts',
  readReceiptsHint:
    'When off, others cannot see when you read their messages, and you cannot see when they read yours. Receipts that arrive meanwhile never show; delivered ticks still do. Read status is not synced to your other devices. This applies to all chats of this account on this device.',
  devicesHead: 'Linked devices',
  thisDevice: 'This device',
  addedAt: 'Linked {date}',
  revoke: 'Remove',
  linkHead: 'Link a new device',
  linkHint: 'Open HV Chat on the new device and choose to link it to another device. Type the 20 digits shown there.',
  linkWarn:
    'Only for your own device that you are holding now. HV Chat never asks for this code by chat, phone or email.',
  linkPasted:
    'What you pasted has other text besides the code. Codes sent by other people in messages are a scam pattern: continue only if this code shows on your own device.',
  linkNoAik:
    'This PC was linked from another device, so it cannot link or remove devices. Do it from your first device, the one that signed up for HV Chat first.',
  linkCode: 'Code from the new device',
  linkCodeHint: '20 digits, pasting works. Spaces are added for you.',
  linkCount: '{count} of 20 digits',
  linkComplete: 'Code complete. Continue to see the device.',
  linkTooLong: {
    one: '{count} digit too many. Compare again with the new device screen.',
    other: '{count} digits too many. Compare again with the new device screen.',
  },
  linkDigitsOnly: 'The code only has digits. Letters are ignored.',
  linkNext: 'Continue',
  linkDone: '{label} approved. It shows in the list once it finishes linking.',
  blockedHead: 'Blocked people',
  blockedNone: 'Nobody yet.',
  blockedNote:
    'This list covers this device only. Blocks made on your other devices still apply on the server but do not show here, and their messages are only hidden here when you block them here too.',
  resetHaveCode: 'Already have a one-time code?',
  resetHead: 'Lost all your devices',
  resetHint:
    'An identity reset starts on the Security page on the web and takes 24 hours. The people you talk to will be told.',
};

/**
 * The titles of the three points end in a space, which keeps title and body apart when they run on
 * in one line; trimming it would join the sentences. The 3 to 30 characters in `username.hint` are
 * stated again by the messages of `username` in people.ts, so both places must agree.
 * `deviceNameHint` tells the user, while the name is being chosen, that the programs of chat
 * partners can read it too. `stepOf` takes the current step first: 2 and 3 give "Step 2 of 3".
 */
export const onboard = {
  title: 'Welcome to HV Chat',
  lead: 'Private chat right inside Halvana. Your messages stay locked on your device.',
  point1: {
    title: 'Only you two can read it. ',
    body: 'Messages are locked before they leave your device; even our server cannot open them.',
  },
  point2: {
    title: 'The keys are yours. ',
    body: 'Keys stay on this device, protected by your operating system.',
  },
  point3: {
    title: 'One account, many devices. ',
    body: 'Link another device any time from settings.',
  },
  start: 'Get started',
  haveDevice: 'Already using HV Chat on another device?',
  lostDevices: 'Lost all your devices?',
  accountHasDevice: 'This account already uses HV Chat on another device. Link this PC from that device.',
  stepOf: 'Step {at} of {total}',
  enrolling: 'Registering this device…',
  labelWindows: 'Windows PC',
  labelMac: 'Mac',
  labelLinux: 'Linux PC',
  deviceName: 'Name of this device',
  deviceNameHint: 'It stands in your list of devices. The programs of people you chat with can read it, too.',
  deviceNameTooLong: 'The device name is too long.',
  deviceNameEmpty: 'Enter a device name.',
  name: {
    title: 'The name friends see',
    lead: 'Use a name your friends recognize. You can change it later.',
    label: 'Display name',
    hint: 'A nickname is fine.',
    submit: 'Use this name',
  },
  username: {
    title: 'Pick your @username',
    lead: 'Friends find you by this name. Always lowercase.',
    label: '@username',
    hint: '3 to 30 characters: letters, numbers, underscores. Once claimed, it can only be changed on the web.',
    submit: 'Claim and finish',
  },
};

/**
 * The name on show was chosen by the device that asks, so `deviceHint` says that it proves
 * nothing, and `official` warns about names that pose as the service itself. `wait` and
 * `approveIn` tell of the same countdown, one as a sentence and one on the button: with 3 seconds
 * left the button reads "Approve (3)", and afterwards `approve` takes over. {time} in `expires` is
 * a point in time, because the sentence says "until".
 */
export const linkApprove = {
  title: 'Approve a new device?',
  device: 'Device asking to link',
  deviceHint:
    'The device chose the name above itself, so it proves nothing. Approve only if you are holding that device.',
  official:
    'This device name uses words like "HV Chat", "official" or "support". HV Chat and its team never link devices to your account. This is almost certainly a scam: cancel.',
  expires: 'The code is valid until {time}.',
  warn: 'Only approve a device you are holding yourself. Never enter a code someone else sent you.',
  reads:
    'An approved device can read all your new chats and send messages as you, in every group too. HV Chat never asks for this code by chat, phone or email.',
  held: 'I am holding this new device right now',
  wait: 'The approve button turns on in {seconds} seconds.',
  approve: 'Approve device',
  approveIn: 'Approve ({seconds})',
};

/**
 * Here {time} in `expires` is the time left ("Valid for 5 minutes more"), unlike in `linkApprove`,
 * where it is the moment at which the code ends. `registering` says that linking can neither be
 * cancelled nor given a new code at that stage, so `cancel` and `newCode` would contradict it. The
 * failures ask for a new code, but `failedStore` adds a step: the PC may already stand in the
 * device list, and that entry has to be revoked first. `stalled` does not call the link failed,
 * because the registration may still turn out to have worked.
 */
export const link = {
  title: 'Link this PC',
  rename: 'Rename',
  renameSave: 'Use this name',
  lead: 'On your old device, open HV Chat › Profile and devices › Devices, then type this code. Phones can scan the QR code.',
  qrLabel: 'QR code that links this PC',
  codeLabel: 'Link code',
  expires: 'Valid for {time} more.',
  waiting: 'Waiting for approval on your old device…',
  registering: "This PC is finishing the link, so it can't be cancelled or given a new code. Please wait a moment.",
  completed: 'Linked. Getting chat ready…',
  expired: 'The code has expired. Create a new code to try again.',
  failedTransfer:
    'The data from your old device does not match this code, so it was not used. Create a new code and try again.',
  failedRegister: 'This PC could not be registered yet. Wait a moment, then create a new code.',
  failedIdentity:
    'The chat identity of this account changed while waiting, so this code is no longer valid. Create a new code.',
  failedStore:
    'This PC could not save its registration. Create a new code and try again; if this PC already shows in the device list on your old device, revoke that one first.',
  failed: 'Linking failed. Create a new code and try again.',
  stalled:
    'Linking has not finished and is not making progress. Start again to create a new code; if this PC turns out to be registered already, HV Chat opens by itself.',
  restart: 'Start again',
  where: 'Old history does not move to the new device.',
  sameServer: 'Only devices on the same server as this one can approve it. Yours runs on this computer.',
  newCode: 'Create a new code',
  cancel: 'Cancel linking',
};

/**
 * The texts follow a fixed order: the request starts on the web, `pending` covers the wait, and
 * only then is there a code to enter. The 24 hours stand in `lead` and `pending` and also in
 * `settings.resetHint`, so a different wait means changing all three. `warn` names what the user
 * cannot take back and belongs before `submit`: old devices are removed and contacts are told of
 * the new key. `cancelElsewhere` serves a PC that cannot cancel the request itself.
 */
export const reset = {
  title: 'Start your chat identity over',
  lead: 'Start on the Security page on the web. After a 24 hour wait, that page gives you a one-time code to enter here.',
  pending: 'Your reset request is in its 24 hour wait. After that, get the one-time code from the Security page.',
  codeLabel: 'One-time code',
  warn: 'All old devices are removed and the people you talk to are told that your key changed.',
  submit: 'Start identity over',
  done: 'Your chat identity was started over on this PC.',
  cancelRequest: 'Cancel reset request',
  cancelled: 'Reset request cancelled.',
  cancelElsewhere: 'Cancel the reset on the web or on the PC where this account is the main account.',
};
