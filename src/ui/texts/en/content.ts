import type { content as twin } from '../id/content';

export const content: typeof twin = {
  aiBusy: 'The AI is {action} in {name}…',
  aiBusyAction: {
    send: 'sending a message',
    read: 'reading a conversation',
    other: 'running a command',
  },
};
