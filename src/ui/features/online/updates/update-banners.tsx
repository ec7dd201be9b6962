// Under the top bar: that the application was updated, or that an update was refused.
import { PartyPopper, ShieldAlert } from 'lucide-react';
import { useEffect } from 'react';
import { rejectionOffersDownloads, type UpdateRejectReason } from '../../../../shared/online/release-manifest';
import type { UpdateStatus } from '../../../../shared/online/update-status';
import { Button } from '../../../kit/controls/button';
import { InlineBanner } from '../../../kit/controls/inline-banner';
import { openInBrowser } from '../../../logic/actions/core-requests';
import { useAppStore } from '../../../state/store/app-store';
import { createUiStore } from '../../../state/store/ui-store';
import { RemoteInstallCountdown } from './dashboard-request';
import { isDueToday, isFirstTime } from './once-a-day';
import { showReleaseNotes, useReleaseNotes } from './release-notes-dialog';
import { rejectedAdvice, rejectedReasonText, useSitePages, useUpdatesTranslator } from './update-words';

type Rejected = NonNullable<UpdateStatus['rejected']>;
type Notices = { updated: { from: string; to: string } | null; rejected: Rejected | null };

const useUpdateNoticeStore = createUiStore<Notices>({ updated: null, rejected: null });
const keyOf = ({ version, reason }: Rejected) => `${version}|${reason}`;

function noteUpdated(from: string | null | undefined, to: string) {
  if (!from || !to || from === to || !isFirstTime('hv.updates.updatedNotice', `${from}>${to}`)) return;
  useUpdateNoticeStore.setState({ updated: { from, to } });
}

function noteRejected(next: Rejected | null | undefined) {
  const { rejected: shown } = useUpdateNoticeStore.getState();
  if (!next) return shown && useUpdateNoticeStore.setState({ rejected: null });
  if (shown && keyOf(shown) === keyOf(next)) return;
  if (isDueToday('hv.updates.rejectedSeen', keyOf(next), Date.now())) useUpdateNoticeStore.setState({ rejected: next });
}

export function UpdateBanners() {
  const { updated, rejected } = useUpdateNoticeStore();
  const version = useAppStore(({ appInfo }) => appInfo.version);
  const justUpdatedFrom = useAppStore(({ update }) => update.justUpdatedFrom);
  const newlyRejected = useAppStore(({ update }) => update.rejected);
  useEffect(() => noteUpdated(justUpdatedFrom, version), [justUpdatedFrom, version]);
  useEffect(() => void noteRejected(newlyRejected), [newlyRejected]);
  return (
    <>
      <RemoteInstallCountdown />
      {rejected && <RejectedUpdateBanner rejected={rejected} />}
      {updated && <UpdatedToast {...updated} />}
    </>
  );
}

function RejectedUpdateBanner({ rejected: { version, reason } }: { rejected: Rejected }) {
  const translator = useUpdatesTranslator();
  const { t } = translator;
  const site = useSitePages();
  const needsDownload = rejectionOffersDownloads(reason as UpdateRejectReason);
  return (
    <InlineBanner
      tone="warning"
      role="alert"
      icon={<ShieldAlert aria-hidden />}
      testId="update-rejected"
      dismissLabel={t('rejected.dismiss')}
      onDismiss={() => useUpdateNoticeStore.setState({ rejected: null })}
      actions={
        needsDownload && (
          <Button size="xs" onClick={() => void openInBrowser(site.downloads)}>
            {t('rejected.openDownloads')}
          </Button>
        )
      }
    >
      <span className="font-semibold">
        {t('rejected.banner', { version, reason: rejectedReasonText(translator, reason) })}.
      </span>{' '}
      <span className="text-muted">
        {rejectedAdvice(translator, { version, reason }, 'bannerBody', site.downloadsName)}
      </span>
    </InlineBanner>
  );
}

function UpdatedToast({ from, to }: { from: string; to: string }) {
  const { t } = useUpdatesTranslator();
  const hasNotes = useReleaseNotes(to).length > 0;
  const close = () => useUpdateNoticeStore.setState({ updated: null });
  return (
    <InlineBanner
      tone="success"
      icon={<PartyPopper aria-hidden />}
      testId="updated"
      dismissLabel={t('updated.dismiss')}
      onDismiss={close}
      actions={
        hasNotes && (
          <Button
            size="xs"
            onClick={() => {
              showReleaseNotes(to);
              close();
            }}
          >
            {t('updated.whatsNew')}
          </Button>
        )
      }
    >
      <span className="font-semibold">{t('updated.title', { version: to })}.</span>{' '}
      <span className="text-muted">{t('updated.body', { from })}</span>
    </InlineBanner>
  );
}
