// What stands where a large part of the page has broken, and where the page cannot reach the core. Both speak the
// system's language: the user's settings may be out of reach.
import { CircleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useOverlayLease } from '../../logic/view-host/overlay';
import { translatorFor } from '../../texts/dictionaries';
import { bootLanguage } from '../../texts/ui-translator';
import { Button } from './button';
import { ErrorBoundary } from './error-boundary';

const systemTranslator = () => translatorFor(bootLanguage());
const reloadPage = () => location.reload();

function AlertPanel({ title, children, action }: { title: string; children: ReactNode; action: ReactNode }) {
  return (
    <div
      role="alert"
      className="flex h-full w-full flex-col items-center justify-center gap-2 bg-canvas p-8 text-center"
    >
      <CircleAlert className="mb-2 size-10 text-danger" aria-hidden />
      <h1 className="font-semibold text-title">{title}</h1>
      {children}
      <div className="mt-4">{action}</div>
    </div>
  );
}

// A second crash says that trying again does not help; only a fresh page does.
let hasReset = false;

export type CrashScreenProps = { onReset: () => void; reported?: boolean };

export function CrashScreen({ onReset, reported = false }: CrashScreenProps) {
  const { t } = systemTranslator();
  const [isReloading, setIsReloading] = useState(false);
  useOverlayLease(true, 'blur');

  function recover() {
    if (hasReset) {
      setIsReloading(true);
      reloadPage();
      return;
    }
    hasReset = true;
    onReset();
  }

  const body = isReloading ? 'boot.crashReloading' : reported ? 'boot.crashBody' : 'boot.crashBodyUnsent';
  return (
    <AlertPanel
      title={t('boot.crashTitle')}
      action={
        <Button variant="primary" disabled={isReloading} onClick={recover}>
          {t('boot.reloadUi')}
        </Button>
      }
    >
      <p className="max-w-md text-muted" data-reported={reported}>
        {t(body)}
      </p>
    </AlertPanel>
  );
}

export function FatalScreen() {
  const { t } = systemTranslator();
  return (
    <div className="h-screen w-screen">
      <AlertPanel
        title={t('boot.fatalTitle')}
        action={
          <Button variant="primary" onClick={reloadPage}>
            {t('boot.reloadUi')}
          </Button>
        }
      >
        <p className="max-w-md text-muted">{t('boot.fatalBody')}</p>
        <p className="text-caption text-subtle">{t('common.appName')}</p>
      </AlertPanel>
    </div>
  );
}

export const RecoveryFrame = ({ children }: { children: ReactNode }) => <div className="h-screen">{children}</div>;

/** A crash screen in place of what broke, with a way back. */
export const CrashBoundary = ({ children }: { children: ReactNode }) => (
  <ErrorBoundary fallback={(_, reset, isReported) => <CrashScreen onReset={reset} reported={isReported} />}>
    {children}
  </ErrorBoundary>
);

/** Around everything. */
export const RootErrorBoundary = ({ children }: { children: ReactNode }) => (
  <ErrorBoundary
    fallback={(_, reset, isReported) => (
      <RecoveryFrame>
        <CrashScreen onReset={reset} reported={isReported} />
      </RecoveryFrame>
    )}
  >
    {children}
  </ErrorBoundary>
);
