// The panel's own storage: the dashboard may copy text there, and has no other rights.
import type { Page, Session } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { TEAM_PANEL_UA_TOKEN } from '../../../../shared/sharing/team-contract';
import type { Logger } from '../../../base/logging/log';

export type PanelPartitionDeps = {
  session: Session;
  appVersion: string;
  userAgent: () => string;
  isPanelPage: (page: Page) => boolean;
  log: Logger;
};

export function configurePanelPartition({ session, appVersion, userAgent, isPanelPage, log }: PanelPartitionDeps) {
  const mayDo = ({ page, permission }: { page: Page | null; permission: string }) =>
    permission === 'clipboard-sanitized-write' && page !== null && isPanelPage(page);
  session.permissionAsked((question) => {
    const isAllowed = mayDo(question);
    if (!isAllowed) log.debug('izin panel tim ditolak', { permission: question.permission });
    return isAllowed;
  });
  session.permissionChecked(mayDo);
  session.downloadStarted(({ download }) => {
    log.info('unduhan dari panel tim (dialog Simpan)', { origin: URL.parse(download.address)?.origin });
    download.setDialog({ title: download.suggestedName, defaultPath: download.suggestedName });
  });
  attempt(
    () => session.setUserAgent(`${userAgent()} ${TEAM_PANEL_UA_TOKEN}/${appVersion}`),
    (err) => log.warn('user agent panel tim gagal diatur', { err }),
  );
}

/** Each part by itself: one that fails keeps none of the others. */
export async function clearPanelPartition(session: Session, log: Logger): Promise<void> {
  const parts = ['clearStorage', 'clearCache', 'clearAuthCache', 'clearHostCache', 'clearCodeCache'] as const;
  await Promise.allSettled(parts.map(async (part) => session[part]()));
  log.info('data panel tim dihapus');
}
