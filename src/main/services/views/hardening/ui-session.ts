// What the application's own pages may do. Their session grants next to nothing, and that to the UI page alone.
import type { Page, PermissionQuestion, Session } from '../../../../host/api';

export type UiSessionDeps = {
  session: Pick<Session, 'permissionAsked' | 'permissionChecked'>;
  isUiPage: (page: Page) => boolean;
};

export function hardenDefaultSession({ session, isUiPage }: UiSessionDeps) {
  const mayCopy = ({ permission, page }: PermissionQuestion) =>
    permission === 'clipboard-sanitized-write' && page !== null && isUiPage(page);
  session.permissionAsked(mayCopy);
  session.permissionChecked(mayCopy);
}
