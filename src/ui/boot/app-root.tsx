// Everything on the page, with what holds for all of it: theme, look and language.
import { useEffect } from 'react';
import { applyAppearance, useTheme } from '../logic/theme/use-theme';
import { RootLayout } from '../shell/root-layout';
import { useAppStore } from '../state/store/app-store';
import { selectUiLanguage } from '../texts/ui-translator';

function useDocumentFacts() {
  const lang = useAppStore(selectUiLanguage);
  const isReady = useAppStore((state) => state.phase === 'ready');
  const hasLiteEffects = useAppStore((state) => state.appInfo.effectsLite === true);
  useEffect(() => {
    if (isReady) document.documentElement.lang = lang;
  }, [isReady, lang]);
  useEffect(() => {
    if (hasLiteEffects) document.documentElement.dataset['effects'] = 'lite';
    else delete document.documentElement.dataset['effects'];
  }, [hasLiteEffects]);
}

export function AppRoot() {
  useTheme();
  applyAppearance();
  useDocumentFacts();
  return <RootLayout />;
}
