// The name, the address and the workspace of a service.
import { Settings2 } from 'lucide-react';
import type { ServiceInstance } from '../../../shared/services/service';
import { Button } from '../../kit/controls/button';
import { SelectField } from '../../kit/controls/select-field';
import { Tooltip } from '../../kit/controls/tooltip';
import { WorkspaceAvatar } from '../../kit/icons/workspace-avatar';
import { SettingAnchor, SettingRow } from '../../kit/settings-widgets/setting-row';
import { updateService } from '../../logic/actions/services';
import { normalizeServiceUrl } from '../../logic/model/service-address';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../state/store/app-store';
import { useCatalogEntry } from '../../state/store/use-catalog-entry';
import { useTranslator } from '../../texts/ui-translator';
import { isCustomEntry } from '../add-service/entry-texts';
import { ServiceTextField, type TextVerdict } from './service-text-field';

type SettingProps = { service: ServiceInstance };

export function NameSetting({ service }: SettingProps) {
  const { t } = useTranslator();
  function check(typed: string): TextVerdict {
    const name = typed.trim();
    return name === '' ? { ok: false, problem: t('serviceSettings.nameEmpty') } : { ok: true, value: name };
  }
  return (
    <ServiceTextField
      label={t('serviceSettings.name')}
      value={service.name}
      maxLength={64}
      check={check}
      onSave={(name) => void updateService(service.id, { name })}
    />
  );
}

export function AddressSetting({ service }: SettingProps) {
  const { t } = useTranslator();
  const entry = useCatalogEntry(service.type);
  if (!entry?.allowCustomUrl && !isCustomEntry({ id: service.type })) {
    return (
      <SettingRow
        label={t('serviceSettings.url')}
        description={t('serviceSettings.urlLocked')}
        control={({ labelId }) => (
          <output
            aria-labelledby={labelId}
            title={service.url}
            className="selectable w-64 truncate text-right font-mono text-caption text-muted"
          >
            {service.url}
          </output>
        )}
      />
    );
  }

  function check(typed: string): TextVerdict {
    const address = normalizeServiceUrl(typed);
    return address.ok ? { ok: true, value: address.url } : { ok: false, problem: t(`urlError.${address.reason}`) };
  }
  return (
    <SettingAnchor id="service.url">
      <ServiceTextField
        label={t('serviceSettings.url')}
        value={service.url}
        inputMode="url"
        className="font-mono text-caption"
        check={check}
        onSave={(url) => void updateService(service.id, { url })}
      />
    </SettingAnchor>
  );
}

const NO_WORKSPACE = '';

export function WorkspaceSetting({ service }: SettingProps) {
  const { t } = useTranslator();
  const workspaces = useAppStore((state) => state.workspaces);
  const current = workspaces.find(({ id }) => id === service.workspaceId)?.id ?? NO_WORKSPACE;
  const options = workspaces.map((workspace) => ({
    value: workspace.id,
    label: workspace.name,
    icon: <WorkspaceAvatar workspace={workspace} size={18} />,
  }));
  return (
    <SettingRow
      label={t('serviceSettings.workspace')}
      description={t('serviceSettings.workspaceBody')}
      control={({ labelId, descriptionId }) => (
        <>
          <SelectField
            ariaLabelledBy={labelId}
            ariaDescribedBy={descriptionId}
            value={current}
            onChange={(id) => id !== current && void updateService(service.id, { workspaceId: id || null })}
            groups={[
              { options: [{ value: NO_WORKSPACE, label: t('serviceSettings.workspaceNone') }] },
              ...(options.length > 0 ? [{ options }] : []),
            ]}
            className="w-48"
          />
          <Tooltip content={t('serviceSettings.workspaceManage')}>
            <Button
              variant="ghost"
              size="icon"
              aria-label={t('serviceSettings.workspaceManage')}
              onClick={() => openSettingsAt('workspaces')}
            >
              <Settings2 aria-hidden />
            </Button>
          </Tooltip>
        </>
      )}
    />
  );
}
