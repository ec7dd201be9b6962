// The privacy screen takes the whole window, before every other screen.
import { LogOut } from 'lucide-react';
import { type ComponentType, lazy, Suspense } from 'react';
import { Button } from '../../../kit/controls/button';
import { ErrorBoundary } from '../../../kit/controls/error-boundary';
import type { FullScreenSlot } from '../../../logic/model/full-screen-slot';
import { requestPrivacyScreenExit, usePrivacyScreenActive, usePrivacyScreenStore } from './privacy-screen-store';
import { usePrivacyScreenTranslator } from './privacy-screen-translator';

const MarketScreen: ComponentType = lazy(async () => ({
  default: (await import('./dashboard/market-screen')).MarketScreen,
}));
const ExitPromptDialog: ComponentType = lazy(async () => ({
  default: (await import('./exit-prompt-dialog')).ExitPromptDialog,
}));

/** The usual screen of a crash would name the application. */
function BrokenDashboard() {
  const { t } = usePrivacyScreenTranslator();
  return (
    <div className="flex h-full flex-col items-center justify-center gap-4">
      <h1 className="font-semibold text-title">{t('market.emptyTitle')}</h1>
      <Button variant="ghost" size="icon" aria-label={t('market.exit')} onClick={requestPrivacyScreenExit}>
        <LogOut aria-hidden />
      </Button>
    </div>
  );
}

function PrivacyScreen() {
  if (!usePrivacyScreenActive()) return null;
  return (
    <>
      <ErrorBoundary fallback={() => <BrokenDashboard />}>
        <Suspense>
          <MarketScreen />
        </Suspense>
      </ErrorBoundary>
      <ErrorBoundary>
        <Suspense>
          <ExitPromptDialog />
        </Suspense>
      </ErrorBoundary>
    </>
  );
}

export const privacyScreenSlot: FullScreenSlot = {
  id: 'privacy-screen',
  chrome: 'none',
  // Also while nobody knows: not even the logo may show before the dashboard.
  useActive: () => usePrivacyScreenStore(({ status }) => status?.active !== false),
  Screen: PrivacyScreen,
};
