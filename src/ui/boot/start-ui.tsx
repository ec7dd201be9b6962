// Starts the page: connects it to the core, waits a moment for the user's language, and draws.
import { createRoot, type Root } from 'react-dom/client';
import { FatalScreen, RootErrorBoundary } from '../kit/controls/crash-screen';
import { getBridge, hasBridge } from '../state/bridge/bridge';
import { installErrorReporting } from '../state/bridge/error-report';
import { cleanErrorText } from '../state/bridge/error-text';
import { withTimeout } from '../state/bridge/with-timeout';
import { useAppStore } from '../state/store/app-store';
import { loadDictionary } from '../texts/dictionaries';
import { bootLanguage, selectUiLanguage } from '../texts/ui-translator';
import { AppRoot } from './app-root';
import { bootUi } from './boot-ui';
import { ensureUiLanguage, watchUiLanguage } from './ui-language';
import { createUncaughtErrorRecovery } from './uncaught-errors';

const LANGUAGE_WAIT_MS = 1_500;

async function showFatalScreen(element: HTMLElement) {
  await withTimeout(loadDictionary(bootLanguage()), LANGUAGE_WAIT_MS).catch(() => {});
  createRoot(element).render(<FatalScreen />);
}

function createPageRoot(element: HTMLElement): Root {
  const recover = createUncaughtErrorRecovery(() => root);
  const root = createRoot(element, {
    onUncaughtError(error, { componentStack }) {
      console.error('[ui] galat tak tertangkap batas mana pun', error);
      recover(error, componentStack);
    },
    onCaughtError() {}, // the boundary has told of it
  });
  return root;
}

export async function startUi() {
  const element = document.getElementById('root') as HTMLElement;
  if (!hasBridge()) return showFatalScreen(element);

  installErrorReporting();
  const root = createPageRoot(element);
  watchUiLanguage();
  const { langReady } = bootUi(getBridge());
  try {
    await withTimeout(langReady, LANGUAGE_WAIT_MS);
  } catch (error) {
    console.warn(`[boot] bahasa belum siap sebelum render pertama: ${cleanErrorText(error)}`);
    void ensureUiLanguage();
  }
  document.documentElement.lang = selectUiLanguage(useAppStore.getState());
  root.render(
    <RootErrorBoundary>
      <AppRoot />
    </RootErrorBoundary>,
  );
}
