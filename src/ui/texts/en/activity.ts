import type { activity as activityTwin, capability as capabilityTwin } from '../id/activity';

export const capability: typeof capabilityTwin = {
  messageSend: 'send messages',
  conversationRead: 'read conversations',
  unreadList: 'list unread',
  serviceList: 'list services',
};

export const activity: typeof activityTwin = {
  cleared: 'Activity log cleared',
  type: {
    messageSend: 'Send message',
    conversationRead: 'Read conversation',
    unreadList: 'List unread',
    serviceList: 'List services',
    serviceReload: 'Reload service',
    appLock: 'Lock app',
    aiSetPaused: 'Pause/resume AI',
    appStatus: 'App status',
    updateApp: 'Update app',
  },
  status: {
    received: 'Received',
    running: 'Running',
    succeeded: 'Succeeded',
    failed: 'Failed',
    rejected: 'Rejected',
  },
  errors: {
    paused: 'AI control is paused',
    permission_denied: 'AI permission not granted for this service',
    service_not_found: 'Service not found',
    unsupported: 'The service doesn’t support this command',
    not_logged_in: 'The service isn’t signed in',
    invalid_payload: 'Invalid command content',
    chat_not_found: 'Chat or number not found',
    rate_limited: 'Sending limit exceeded',
    timeout: 'The service didn’t respond in time',
    expired: 'The command expired',
    interrupted: 'Interrupted because the app closed',
    failed: 'Failed to run',
    ambiguous_chat: 'Several chats share that name; the AI needs a phone number or @username',
  },
};
