// For errors that no boundary caught: React has then thrown the whole page away.
import type { Root } from 'react-dom/client';
import { CrashScreen, RecoveryFrame } from '../kit/controls/crash-screen';
import { reportUiError } from '../state/bridge/error-report';

export function createUncaughtErrorRecovery(getRoot: () => Root | undefined, reload = () => location.reload()) {
  let hasRecovered = false;
  return (error: unknown, componentStack?: string) => {
    const isReported = reportUiError('boundary', error, componentStack);
    if (hasRecovered) return;
    hasRecovered = true;
    // React is still busy with the root at this moment.
    queueMicrotask(() =>
      getRoot()?.render(
        <RecoveryFrame>
          <CrashScreen onReset={reload} reported={isReported} />
        </RecoveryFrame>,
      ),
    );
  };
}
