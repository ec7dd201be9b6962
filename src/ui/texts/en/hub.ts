import type { hub as twin } from '../id/hub';

export const hub: typeof twin = {
  short: {
    unpaired: 'Not connected',
    disconnected: 'Disconnected',
    connecting: 'Connecting…',
    connected: 'Server connected',
    replaced: 'In use elsewhere',
    revoked: 'Revoked',
    paused: 'Paused',
  },
  long: {
    unpaired: 'Connect your AI server to read and reply to chats from one place.',
    disconnected: 'Lost connection to the Halvana server. The app will reconnect automatically.',
    connecting: 'Connecting to the Halvana server…',
    connected: 'This app is linked to the Halvana server. An assistant that you connect there can send it commands.',
    replaced:
      'Halvana in another window or on another computer is using this AI connection. Choose “Take over here” to use it here.',
    revoked: 'This computer was removed from your Halvana account. Pair it again to continue.',
    paused:
      'AI control is paused. Every command from the AI is rejected, and the AI doesn’t receive your service list, unread counts, or incoming messages until you resume it.',
  },
  retryIn: 'Retrying {time}',
  retryNow: 'Trying to connect…',
};
