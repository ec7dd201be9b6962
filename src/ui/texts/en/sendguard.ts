import type { sendguard as twin } from '../id/sendguard';

export const sendguard: typeof twin = {
  activity: {
    automation_disabled: 'Automation temporarily turned off by Halvana',
    consent_required: 'The WhatsApp risk has not been accepted on this PC',
    send_paused: 'Automated sending is paused',
    approval_declined: 'Declined on this PC',
    approval_timeout: 'Not approved in time',
    new_contact_blocked: 'New contacts are not allowed',
    reply_window_closed: 'This chat has not contacted you within the reply window',
    unanswered_limit: 'Too many messages without a reply',
    duplicate_text_limit: 'The same text was already sent to many chats',
  },
};
