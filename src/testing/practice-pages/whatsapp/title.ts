// What WhatsApp calls a chat: somebody who was never saved has only a number.
import { type Chat, writePhone } from '../model/chat';
import { CHATS, type ChatName } from '../model/named-chats';

export const titleOf = (chat: Chat) =>
  CHATS[chat.key as ChatName]?.isListed === false ? writePhone(chat.phone) : chat.title;
