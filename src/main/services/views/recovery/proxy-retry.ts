// Tries the services again that stopped for want of their network route.

import type { Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { HookRecovery } from './hook-recovery';
import type { PageRecovery } from './page-recovery';

export type ProxyRetryDeps = {
  application: Pick<ViewsDeps, 'runtime'>;
  stage: Stage;
  recovery: Pick<PageRecovery, 'retryLoad'>;
  hookRecovery: Pick<HookRecovery, 'waiting' | 'retryNow'>;
};

export function createProxyRetry({ application, stage, recovery, hookRecovery }: ProxyRetryDeps) {
  const { runtime } = application;
  return () => {
    for (const view of stage.views.values()) {
      if (view.load.step !== 'failed' || view.load.error?.kind !== 'proxy') continue;
      recovery.retryLoad(view);
    }
    for (const id of hookRecovery.waiting()) if (runtime.get(id)?.error?.kind === 'proxy') hookRecovery.retryNow(id);
  };
}
