// The chat's area of the window. Its screens load when it is first opened, together with their texts: nobody is to see
// the other language first.
import { lazy, Suspense } from 'react';
import { CrashScreen } from '../kit/controls/crash-screen';
import { ErrorBoundary } from '../kit/controls/error-boundary';
import { loadHvChatEnglish } from '../texts/chat/chat-translator';

const loadScreens = async () => {
  const [screens] = await Promise.all([import('../features/chat/hv-chat-app'), loadHvChatEnglish()]);
  return screens;
};

const HvChatStageLazy = lazy(async () => ({ default: (await loadScreens()).HvChatStage }));
const HvChatTopBarLazy = lazy(async () => ({ default: (await loadScreens()).HvChatTopBar }));

/** Its module may still be on its way, or broken. */
export const ChatTopBar = () => (
  <ErrorBoundary fallback={() => <div className="h-topbar shrink-0" />}>
    <Suspense fallback={<div className="h-topbar shrink-0" />}>
      <HvChatTopBarLazy />
    </Suspense>
  </ErrorBoundary>
);
export const ChatStage = () => (
  <ErrorBoundary fallback={(_, reset, isReported) => <CrashScreen onReset={reset} reported={isReported} />}>
    <Suspense>
      <HvChatStageLazy />
    </Suspense>
  </ErrorBoundary>
);
