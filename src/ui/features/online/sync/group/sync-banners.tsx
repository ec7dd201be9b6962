// Everything about sync that needs the user, or that the user should know.
import type { SizeReport, SyncStatus } from '../../../../../shared/online/sync-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { formatBytes } from '../../../../logic/formatters/byte-sizes';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { useAccountStatus } from '../../../../state/live-resources/account-status';
import { useTranslator } from '../../../../texts/ui-translator';
import { SyncGoneNotice, SyncHoldNotice, SyncOtherAccountNotice } from './decision-notices';
import { Explained } from './explained';
import { type AccountIssue, resolveStatusFacts } from './status-facts';
import type { GroupSetup } from './use-group-setup';

type SyncBannersProps = {
  status: SyncStatus;
  setup: Pick<GroupSetup, 'joined' | 'dropJoined'>;
  onLeave: () => void;
  onNewCode: () => void;
};

export function SyncBanners({ status, setup: { joined, dropJoined }, onLeave, onNewCode }: SyncBannersProps) {
  const { t, tp } = useTranslator();
  const { isHeld, accountIssue } = resolveStatusFacts(status, false);
  const { error, hold, sizeReport, warning, unapplied = 0, recovering = [] } = status;
  const kinds = recovering.map((kind) => t(`sync.kinds.${kind}`)).join(', ');
  return (
    <>
      {isHeld && <SyncHoldNotice items={hold?.items ?? []} />}
      {error?.code === 'group_gone' && <SyncGoneNotice onLeave={onLeave} />}
      {error?.code === 'group_other_account' && <SyncOtherAccountNotice onLeave={onLeave} onNewCode={onNewCode} />}
      {accountIssue && <SyncAccountIssueNotice issue={accountIssue} />}
      {error?.code === 'too_large' && <SyncSizeReport report={sizeReport} />}
      {warning === 'rollback' && (
        <Callout>
          <Explained text={t('sync.rollback')} info={t('sync.rollbackInfo')} />
        </Callout>
      )}
      {unapplied > 0 && <Callout tone="warning">{tp('sync.unapplied', unapplied)}</Callout>}
      {kinds !== '' && (
        <Callout>
          <Explained text={t('sync.recovering', { kinds })} info={t('sync.recoveringInfo')} />
        </Callout>
      )}
      {joined && (
        <Callout
          tone="success"
          title={t('sync.joinedTitle')}
          action={
            <Button size="sm" onClick={dropJoined}>
              {t('common.close')}
            </Button>
          }
        >
          {joined.routingKept > 0 ? tp('sync.routingKept', joined.routingKept) : t('sync.joinNote')}
        </Callout>
      )}
    </>
  );
}

const ISSUE_TEXTS = {
  account_inactive: ['accountInactiveBody', 'accountInactiveInfo'],
  account_required: ['accountRequiredBody', 'accountRequiredInfo'],
  not_connected: ['accountRequiredSignedIn', 'accountRequiredSignedInInfo'],
  device_auth: ['deviceAuthBody', 'deviceAuthInfo'],
} as const;

function SyncAccountIssueNotice({ issue }: { issue: AccountIssue }) {
  const { t } = useTranslator();
  const isSignedIn = useAccountStatus()?.phase === 'signed_in';
  const [body, info] = ISSUE_TEXTS[issue === 'account_required' && isSignedIn ? 'not_connected' : issue];
  return (
    <Callout
      tone={issue === 'device_auth' ? 'warning' : 'info'}
      title={t(`sync.errors.${issue}`)}
      action={
        <Button size="sm" onClick={() => openSettingsAt('account', undefined, { tab: 'profile' })}>
          {t('sync.account.openAccount')}
        </Button>
      }
    >
      <Explained text={t(`sync.account.${body}`)} info={t(`sync.account.${info}`)} />
    </Callout>
  );
}

function SyncSizeReport({ report }: { report: SizeReport | undefined }) {
  const { t, lang } = useTranslator();
  if (!report) return <Callout tone="danger" title={t('sync.errors.too_large')} />;
  const sizes = { size: formatBytes(report.bytes, lang), limit: formatBytes(report.limit, lang) };
  const names = report.top.flatMap(({ name }) => name || []).join(', ');
  return (
    <Callout tone="danger" title={t('sync.sizeReport.title', sizes)}>
      {names && t('sync.sizeReport.reduce', { names })}
    </Callout>
  );
}
