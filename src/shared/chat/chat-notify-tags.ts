// How the chat's notifications are told from others.
export const HVCHAT_NOTIFY_TAG_PREFIX = 'hv-chat-';
export const HVCHAT_NOTIFY_GROUP = 'hv-chat';
