// The chat's area of the window. Its screens load when it is first opened, together with their texts: nobody is to see
// the other language first.
import { lazy } from 'react';
import { loadHvChatEnglish } from '../../texts/chat/chat-translator';

const loadScreens = async () => {
  const [screens] = await Promise.all([import('../../features/chat/hv-chat-app'), loadHvChatEnglish()]);
  return screens;
};

export const LazyHvChatStage = lazy(async () => ({ default: (await loadScreens()).HvChatStage }));
export const LazyHvChatTopBar = lazy(async () => ({ default: (await loadScreens()).HvChatTopBar }));
