import type { diagnostics as twin } from '../id/diagnostics';

export const diagnostics: typeof twin = {
  telemetry: {
    notice: 'Halvana sends technical reports without content.',
    noticeBody:
      'Only crashes, freezes, and versions, without messages or screen content. You can turn this off in Settings › Privacy.',
    noticeAction: 'Privacy settings',
    noticeDismiss: 'Got it',
    title: 'Technical reports',
    label: 'Send technical reports without content',
    body: 'Only crashes, freezes, and versions. No messages, numbers, or screen content.',
    info: 'Helps us find crashes and freezes. Only technical data such as versions, operating system, and error type; never messages, numbers, chat names, web addresses, or screen content.',
    queued: { one: '{count} report waiting to be sent', other: '{count} reports waiting to be sent' },
    lastUpload: 'Last sent {time}',
    never: 'Nothing sent yet',
    off: 'Off: no reports are collected or sent.',
    unavailable: 'Technical reports are not available in this version of the app.',
    policy: 'Privacy Policy',
    saved: 'Technical report setting saved',
    failed: 'The technical report setting could not be saved',
  },
  report: {
    title: 'Help & problem reports',
    description: 'Collect logs for the support team. Nothing is sent automatically; you send them yourself.',
    openLogs: 'Open log folder',
    export: 'Export problem report',
    exportTitle: 'Export problem report',
    exportBody:
      'The report contains the app logs (personal data already masked), versions, operating system, automation versions, and non-secret settings. The folder is saved in Documents and then opened.',
    minidumps: 'Include crash files (may contain screen content or the chat that was open)',
    minidumpsWarning:
      'Crash files can contain parts of your screen. Only send them to the official Halvana support team.',
    chatMinidumps: 'I understand crash files can contain HV Chat messages',
    chatMinidumpsWarning:
      'HV Chat has been used on this PC. Crash files from any part of the app can contain pieces of messages that are locked to your device. Without this tick, crash files are left out.',
    exportAction: 'Export',
    exported: 'Problem report saved',
    exportedBody: 'It is in the folder {dir}.',
    exportFailed: 'The problem report could not be exported',
    logsFailed: 'The log folder could not be opened',
  },
};
