// Which services a viewer may watch or control.

import { Lock } from 'lucide-react';
import { useRef } from 'react';
import type { ServiceInstance, ServiceLiveView } from '../../../../../shared/services/service';
import { resolveLiveViewPermission } from '../../../../../shared/services/service-options';
import type { LiveViewStatus } from '../../../../../shared/sharing/live-view-status';
import { Callout } from '../../../../kit/controls/callout';
import { cn } from '../../../../kit/controls/class-names';
import { SegmentedControl } from '../../../../kit/controls/segmented-control';
import { ServiceIconTile } from '../../../../kit/icons/service-icon-tile';
import { SettingAnchor, SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { dismissLiveViewPermissionsPrompt, setLiveViewPermission } from '../live-view-actions';
import { useLiveViewStore } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import { LiveViewAllowAllAction, LiveViewPermissionsPrompt } from './allow-all';
import { usePendingChoice } from './save-options';

/**
 * Lets the user set, for each service, whether live view may show it, control it or leave it out,
 * and which permission new services get. The section reads the services from the app store and
 * gives each one a row. A row and the row for new services share one choice element, which turns
 * into plain text when the value can't be changed. Rows save through setLiveViewPermission and
 * show a pending value from the live view store first. The row for new services saves through
 * usePendingChoice, and it appears once a PIN is set.
 */
const PERMISSIONS = ['off', 'view', 'control'] as const;

/**
 * The list stays visible while live view is off, so the permissions can still be read. A callout
 * then says that they have no effect yet, in one wording when a PIN exists and another before the
 * first one. The action that allows everything needs live view on and at least one service.
 */
export function LiveViewPermissionsSection({ status, isPromptDue }: { status: LiveViewStatus; isPromptDue: boolean }) {
  const { t } = useLiveViewTranslator();
  const services = useAppStore((state) => state.services);
  // Takes the focus when the prompt is answered, since the button that had it may go away with the
  // prompt. The tabIndex of -1 lets code focus the element without adding a stop for the Tab key.
  const head = useRef<HTMLDivElement>(null);
  const { enabled, pinSet } = status;
  return (
    <div className="flex flex-col gap-3">
      <div ref={head} tabIndex={-1} className="flex min-h-8 items-center gap-3 outline-none">
        <p className="flex-1 text-body-sm text-muted">{t('perms.description')}</p>
        {enabled && services.length > 0 && <LiveViewAllowAllAction />}
      </div>
      {isPromptDue && <LiveViewPermissionsPrompt onAnswered={() => head.current?.focus()} />}
      {!enabled && <Callout tone="neutral">{t(pinSet ? 'perms.inactive' : 'perms.inactiveFirst')}</Callout>}
      <SettingsSection>
        {services.length === 0 && <p className="px-4 py-6 text-center text-body-sm text-muted">{t('perms.empty')}</p>}
        {services.map((service) => (
          <LiveViewPermissionRow key={service.id} service={service} isOn={enabled} />
        ))}
      </SettingsSection>
      {pinSet && <LiveViewNewServicesRow status={status} />}
    </div>
  );
}

type ChoiceProps = {
  label: string;
  value: ServiceLiveView;
  isFixed: boolean;
  onChange: (value: ServiceLiveView) => void;
};

/**
 * A fixed value is drawn as text, not as a disabled control. The label is then repeated for screen
 * readers, because the bare word would not say which service it belongs to.
 */
function PermissionChoice({ label, value, isFixed, onChange }: ChoiceProps) {
  const { t } = useLiveViewTranslator();
  if (isFixed) {
    return (
      <span className="text-body-sm text-muted">
        <span className="sr-only">{`${label}: `}</span>
        {t(`perms.${value}`)}
      </span>
    );
  }
  const options = PERMISSIONS.map((permission) => ({ value: permission, label: t(`perms.${permission}`) }));
  return <SegmentedControl size="sm" label={label} value={value} options={options} onChange={onChange} />;
}

function LiveViewPermissionRow({ service, isOn }: { service: ServiceInstance; isOn: boolean }) {
  const { t } = useLiveViewTranslator();
  const { id, name, type, iconDataUrl } = service;
  // Without a list of locked services the optional chain gives undefined, and the comparison turns
  // that into false, so the row counts as unlocked.
  const isLocked = useAppStore((state) => state.lock.lockedServices?.includes(id) === true);
  // A choice that is still being saved wins over the stored one. The fallback applies to null and
  // undefined alone, so a pending 'off' is kept.
  const value = useLiveViewStore((state) => state.pendingPerms[id]) ?? resolveLiveViewPermission(service);
  // Either reason is enough: live view is off for all rows, or this one service is locked. The
  // lock note below appears for the second reason only.
  const isFixed = !isOn || isLocked;
  // Keeps no local state: the shown value comes from the store or the service, so a failure needs
  // no rollback here. The toast names the permission passed in, not the one currently shown.
  async function choose(permission: ServiceLiveView) {
    const result = await setLiveViewPermission(id, permission);
    if (result.ok) toast.success(t('perms.saved', { name, permission: t(`perms.${permission}`) }));
    else toast.error(t('perms.failed', { name }), undefined, { description: result.detail });
  }
  return (
    <div className="flex items-center gap-3 px-4 py-2.5">
      <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={30} className={cn(isFixed && 'opacity-55')} />
      <div className="min-w-0 flex-1">
        <p className={cn('truncate font-medium text-body-sm', isFixed && 'text-muted')}>{name}</p>
        {isLocked && (
          <p className="flex items-center gap-1 text-caption text-muted">
            <Lock aria-hidden className="size-3" />
            {t('perms.locked')}
          </p>
        )}
      </div>
      <PermissionChoice label={t('perms.label', { name })} value={value} isFixed={isFixed} onChange={choose} />
    </div>
  );
}

function LiveViewNewServicesRow({ status }: { status: LiveViewStatus }) {
  const { t } = useLiveViewTranslator();
  // Shows the choice at once and sends it under the option name given here. The callback runs for
  // the newest of several quick choices, so one toast appears and not one for each click.
  const [value, choose] = usePendingChoice(status, 'newServicePermission', {
    saved(permission) {
      // Saving a default answers the question that the prompt asks, so the prompt is dismissed as
      // well. This happens after success, which leaves the prompt in place when saving fails.
      dismissLiveViewPermissionsPrompt();
      toast.success(t('newServices.saved', { permission: t(`perms.${permission}`) }));
    },
    failedTitle: t('newServices.failed'),
  });
  const label = t('newServices.label');
  return (
    <SettingsSection>
      <SettingAnchor id="liveView.newServicePermission">
        <SettingRow
          label={label}
          description={t('newServices.description')}
          info={t('newServices.info')}
          disabled={!status.enabled}
          control={() => <PermissionChoice label={label} value={value} isFixed={!status.enabled} onChange={choose} />}
        />
      </SettingAnchor>
    </SettingsSection>
  );
}
