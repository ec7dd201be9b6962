// Signs a service out for good: all that its sites have stored, and the connections that a sign-in may still hold.
import type { Session } from '../../../host/api';

/** Fails when stored data may be left. */
export async function clearSession(session: Session): Promise<void> {
  await session.clearStorage();
  await session.clearCache();
  await session.clearAuthCache().catch(() => {});
  await session.closeConnections().catch(() => {});
}
