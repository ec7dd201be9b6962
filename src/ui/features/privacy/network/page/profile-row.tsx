// One profile on the network page: what it is, how it is doing, and what can be done with it.
import { ListChecks, Pencil, Star, StarOff, Trash2 } from 'lucide-react';
import type { NetworkProfile, NetworkProfileStatus } from '../../../../../shared/privacy/network-profile';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { MenuItem, MenuSeparator } from '../../../../kit/controls/menu';
import { ProfileTypeIcon } from '../../../../kit/icons/profile-type-icon';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { OverflowMenu } from '../../../../kit/settings-widgets/overflow-menu';
import { endpointText, proxyTypeLabel } from '../../../../logic/formatters/network';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { testNetworkProfile } from '../network-actions';
import { IconTile, ProfileState } from '../profile-marks';
import { TestButton, useConnectionTest } from '../test-button';
import { NetworkErrorBox, TestedAt, TestOutcomeView, TestResultView } from '../test-results';
import { setDefaultProfile } from './default-profile';
import { ProfileUsersLine, TunnelStatusLine } from './profile-facts';
import { useProfileUsers } from './profile-users';

/**
 * Draws one profile with its status, its users and its actions. A test result can come from two
 * places: a test started in this row, held by `useConnectionTest`, or the last one in the store's
 * status. The row's own outcome wins while there is one. Editing, assigning and removing are left
 * to the page through callbacks, whereas testing and setting the default are started here.
 */
export type ProfileRowProps = {
  profile: NetworkProfile;
  justCreated: boolean;
  onDismissCreated: () => void;
  onEdit: () => void;
  onAssign: () => void;
  onRemove: () => void;
};

/**
 * Shows one thing at most: the current error if there is one, otherwise the last test, otherwise
 * nothing.
 */
function LastNews({ status: { error, lastTest } }: { status: NetworkProfileStatus }) {
  const { t } = useTranslator();
  if (!error) return lastTest && <TestResultView result={lastTest} />;
  // The time is added only if the last test failed too. After a passed test, its time next to the
  // error would suggest that the test had found it.
  const meta = lastTest?.ok === false && <TestedAt time={lastTest.testedAt} />;
  return <NetworkErrorBox error={error} title={t('network.statusError')} meta={meta} />;
}

/**
 * The hint for a new profile gives way as soon as a test fails, so that success and failure do not
 * stand side by side. If a later test passes while `justCreated` still holds, the hint returns.
 */
export function ProfileRow({ profile, justCreated, onDismissCreated, onEdit, onAssign, onRemove }: ProfileRowProps) {
  const { t } = useTranslator();
  const { id, name, type } = profile;
  // Undefined while the store has no status for this id, which is why each use below allows for
  // that.
  const status = useAppStore(({ networkStatuses }) => networkStatuses[id]);
  // A default can have no users, when every service names another profile, so the badge and the
  // list of users are independent.
  const { users, isDefault } = useProfileUsers(id);
  const test = useConnectionTest();
  // Two levels can fail: the call to the core (`outcome.ok`) and the connection it tested
  // (`value.ok`). An outcome of `{ ok: true, value: { ok: false } }` is thus a failure. Without an
  // outcome the stored test decides, and a profile never tested does not count as failed.
  const hasFailed = test.outcome ? !test.outcome.ok || !test.outcome.value.ok : status?.lastTest?.ok === false;
  // Tests the stored profile by its id. Both the row's test button and the hint for a new profile
  // use it, so they share one running state and one outcome.
  const startTest = () => void test.run(() => testNetworkProfile(id));

  // At the bottom, an outcome from this row replaces the stored news entirely, including an error
  // in the status.
  return (
    <div className="flex flex-col gap-3 px-4 py-3.5" data-testid="profile-row">
      <div className="flex items-start gap-3">
        <IconTile>
          <ProfileTypeIcon type={type} />
        </IconTile>
        <div className="min-w-0 flex-1">
          <div className="flex flex-wrap items-center gap-1.5">
            <span className="truncate font-medium text-body-sm">{name}</span>
            <StatusBadge>{proxyTypeLabel(type)}</StatusBadge>
            {isDefault && <StatusBadge tone="accent">{t('network.defaultBadge')}</StatusBadge>}
            {profile.hasPassword && <StatusBadge>{t('network.authBadge')}</StatusBadge>}
          </div>
          <p className="select-text truncate font-mono text-caption text-muted">{endpointText(profile) || '—'}</p>
          <div className="mt-1 flex flex-wrap items-center gap-x-3 gap-y-1 text-caption text-muted">
            <ProfileState status={status} />
            <ProfileUsersLine users={users} />
            {status?.tunnel && <TunnelStatusLine {...status.tunnel} />}
          </div>
        </div>
        <div className="flex items-center gap-1">
          <TestButton
            label={t(test.outcome || status?.lastTest ? 'network.test.again' : 'network.test.action')}
            isRunning={test.isRunning}
            onClick={startTest}
          />
          <Button variant="ghost" size="icon-sm" aria-label={`${t('network.actions.edit')} · ${name}`} onClick={onEdit}>
            <Pencil aria-hidden />
          </Button>
          <OverflowMenu label={t('network.actions.more', { name })}>
            <MenuItem icon={<Pencil aria-hidden />} onSelect={onEdit}>
              {t('network.actions.edit')}
            </MenuItem>
            <MenuItem icon={<ListChecks aria-hidden />} onSelect={onAssign}>
              {t('network.actions.assign')}
            </MenuItem>
            <MenuItem
              icon={isDefault ? <StarOff aria-hidden /> : <Star aria-hidden />}
              onSelect={() => void setDefaultProfile(isDefault ? null : id)}
            >
              {t(isDefault ? 'network.actions.unsetDefault' : 'network.actions.makeDefault')}
            </MenuItem>
            <MenuSeparator />
            <MenuItem icon={<Trash2 aria-hidden />} destructive onSelect={onRemove}>
              {t('network.actions.remove')}
            </MenuItem>
          </OverflowMenu>
        </div>
      </div>
      {justCreated && !hasFailed && (
        <Callout
          tone="success"
          title={t('network.assign.createdTitle', { name })}
          action={
            <>
              <Button size="sm" variant="primary" onClick={onAssign}>
                {t('network.assign.cta')}
              </Button>
              <Button size="sm" disabled={test.isRunning} onClick={startTest}>
                {t('network.test.action')}
              </Button>
              <Button size="sm" variant="ghost" onClick={onDismissCreated}>
                {t('common.close')}
              </Button>
            </>
          }
        >
          {t('network.assign.createdBody')}
        </Callout>
      )}
      {test.outcome ? <TestOutcomeView outcome={test.outcome} /> : status && <LastNews status={status} />}
    </div>
  );
}
