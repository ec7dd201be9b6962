// Cleans what a row of a chat list says.
import { clipChars, singleLine } from '../../../../shared/base/clean-text';
import { clampUnread } from '../../../../shared/services/title-unread';

/** Empty for anything that is not a text. `max` counts code points. */
export const inboxText = (value: unknown, max: number) =>
  typeof value === 'string' ? clipChars(singleLine(value.replaceAll('\0', ' ')), max) : '';

export const clampCount = (value: unknown) => (typeof value === 'number' ? clampUnread(value) : 0);
