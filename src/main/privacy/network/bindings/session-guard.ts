// A new session would take the computer's own route. That of a service lets nothing out until it is told its way.
import type { App } from '../../../../host/api';
import type { Unsubscribe } from '../../../../shared/base/event';
import type { Logger } from '../../../base/logging/log';
import { partitionOf } from '../../../services/views/hooks/hook-runner';
import { FAIL_CLOSED_PROXY } from './session-proxies';

export const installSessionGuard = (app: Pick<App, 'onSessionCreated'>, log: Logger): Unsubscribe =>
  app.onSessionCreated((session) => {
    if (!session.partition.startsWith(partitionOf(''))) return;
    session.setProxy(FAIL_CLOSED_PROXY).catch((err) => log.error('gagal-tertutup awal sesi gagal dipasang', { err }));
  });
