// The send guard's place under the top bar. Most of the time it has nothing to say, and its banners are not loaded.
import { lazy, Suspense } from 'react';
import type { SendGuardStatus } from '../../../../../shared/assistant/send-guard-status';
import { useSendGuardStatus } from '../../../../state/live-resources/send-guard-status';

const BannerList = lazy(async () => ({ default: (await import('./banner-list')).BannerList }));

const hasNews = ({ pendingApprovals, ledgerLockedUntil, instances }: SendGuardStatus) =>
  pendingApprovals.length > 0 ||
  ledgerLockedUntil !== null ||
  instances.some((one) => one.pausedUntil || one.kill || one.legacyPermissionWithoutConsent);

export function SendGuardBanners() {
  const status = useSendGuardStatus();
  if (!status || !hasNews(status)) return null;
  return (
    <Suspense>
      <BannerList status={status} />
    </Suspense>
  );
}
