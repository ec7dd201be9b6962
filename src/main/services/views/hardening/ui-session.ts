// What the application's own pages may do. Their session grants next to nothing, and that to the UI page alone.
import type { Page, PermissionQuestion, Session } from '../../../../host/api';

export type UiSessionDeps = {
  session: Pick<Session, 'permissionAsked' | 'permissionChecked'>;
  isUiPage: (page: Page) => boolean;
  /** The settings page may read the names of cameras and microphones for a moment. */
  mayReadDeviceNames?: () => boolean;
};

export function hardenUiSession({ session, isUiPage, mayReadDeviceNames = () => false }: UiSessionDeps) {
  const isFromUi = ({ page }: PermissionQuestion) => page !== null && isUiPage(page);
  const mayCopy = (question: PermissionQuestion) =>
    question.permission === 'clipboard-sanitized-write' && isFromUi(question);

  session.permissionAsked(mayCopy);
  // A check that throws is answered with no.
  session.permissionChecked((question) => {
    if (question.permission !== 'media') return mayCopy(question);
    return (
      isFromUi(question) && question.isMainFrame && question.mediaKinds.length > 0 && mayReadDeviceNames() === true
    );
  });
}
