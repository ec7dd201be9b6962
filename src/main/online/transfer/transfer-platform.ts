// All that a transfer does to the browser's partitions.
import { join } from 'node:path';
import type { CookieDetails, Host } from '../../../host/api';
import { INSTANCE_ID_PATTERN } from '../../../shared/base/identifiers';
import { clearSession } from '../../services/sessions/clear-session';
import type { OriginCapture } from '../../services/sessions/page-session';
import type { SessionKeeper } from '../../services/sessions/session-keeper';
import type { SessionSnapshots } from '../../services/sessions/session-snapshots';
import { partitionOf } from '../../services/views/hooks/hook-runner';

export type TransferPlatform = ReturnType<typeof createTransferPlatform>;
export type TransferPlatformDeps = {
  host: Pick<Host, 'session'>;
  userData: string;
  keeper: Pick<SessionKeeper, 'attach' | 'round'>;
  snapshots: Pick<SessionSnapshots, 'waitingFor' | 'writeNow' | 'adopt'>;
};

function checked(serviceId: string) {
  if (!INSTANCE_ID_PATTERN.test(serviceId)) throw new Error('id layanan tidak sah');
  return serviceId;
}

export function createTransferPlatform({ host, userData, keeper, snapshots }: TransferPlatformDeps) {
  const sessionOf = (serviceId: string) => host.session(partitionOf(checked(serviceId)));

  return Object.freeze({
    /** The only operation that leaves the partition untouched. */
    partitionDir: (serviceId: string) => join(userData, 'Partitions', `svc-${checked(serviceId)}`),
    flushStorage: (serviceId: string) => sessionOf(serviceId).flushStorage(),
    getCookies: (serviceId: string) => sessionOf(serviceId).cookies.list(),
    /** What the pages of a sleeping service held in Session Storage. It is on the disk then: a transfer may take days. */
    getPages(serviceId: string) {
      snapshots.writeNow();
      return snapshots.waitingFor(serviceId);
    },

    async setCookies(serviceId: string, list: readonly CookieDetails[]) {
      const { cookies } = sessionOf(serviceId);
      let failed = 0;
      for (const details of list) await cookies.set(details).catch(() => failed++);
      return { set: list.length - failed, failed };
    },

    /** For a registered service: its cookies outlive the application, even if it ends before the service is opened. */
    async keepCookies(serviceId: string) {
      const session = sessionOf(serviceId);
      keeper.attach(serviceId, session);
      await keeper.round(serviceId, true);
      await session.cookies.flush({ always: true });
    },

    /** For a registered service whose pages have not opened yet. */
    keepPages(serviceId: string, origins: readonly OriginCapture[]) {
      if (!snapshots.adopt({ id: serviceId, url: null, origins })) throw new Error('sesi halaman gagal disimpan');
    },

    clearSession: (serviceId: string) => clearSession(sessionOf(serviceId)),
  });
}
