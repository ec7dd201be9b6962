// A picture of the user's own for the service.
import { ImageUp, Undo2 } from 'lucide-react';
import { type ChangeEvent, useRef, useState } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { Button } from '../../kit/controls/button';
import { Spinner } from '../../kit/controls/spinner';
import { Tooltip } from '../../kit/controls/tooltip';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { SettingRow } from '../../kit/settings-widgets/setting-row';
import { updateService } from '../../logic/actions/services';
import { toast } from '../../logic/toasts/toast-queue';
import { getTranslator, useTranslator } from '../../texts/ui-translator';
import { ICON_FILE_ACCEPT, processIconFile } from './icon-file';

const PROBLEMS = { invalid: 'serviceSettings.iconInvalid', tooLarge: 'serviceSettings.iconTooLarge' } as const;

export function IconSetting({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const picker = useRef<HTMLInputElement>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<keyof typeof PROBLEMS | null>(null);

  async function use(file: File) {
    setProblem(null);
    setIsBusy(true);
    const icon = await processIconFile(file);
    if (!icon.ok) setProblem(icon.reason);
    else if (await updateService(service.id, { iconDataUrl: icon.dataUrl })) {
      toast.success(getTranslator().t('serviceSettings.iconSaved'));
    }
    setIsBusy(false);
  }

  function onPick({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    target.value = ''; // so that the same file can be picked again
    if (file) void use(file);
  }

  return (
    <SettingRow
      variant="stacked"
      label={t('serviceSettings.icon')}
      description={t('serviceSettings.iconBody')}
      control={() => (
        <>
          <ServiceIconTile type={service.type} name={service.name} icon={service.iconDataUrl} size={32} />
          <input ref={picker} type="file" accept={ICON_FILE_ACCEPT} hidden onChange={onPick} />
          <Button size="sm" disabled={isBusy} onClick={() => picker.current?.click()}>
            {isBusy ? <Spinner /> : <ImageUp aria-hidden />}
            {t('serviceSettings.iconUpload')}
          </Button>
          {service.iconDataUrl && (
            <Tooltip content={t('serviceSettings.iconReset')}>
              <Button
                variant="ghost"
                size="icon"
                aria-label={t('serviceSettings.iconReset')}
                onClick={() => void updateService(service.id, { iconDataUrl: null })}
              >
                <Undo2 aria-hidden />
              </Button>
            </Tooltip>
          )}
        </>
      )}
    >
      {problem && (
        <p role="alert" className="text-caption text-danger">
          {t(PROBLEMS[problem])}
        </p>
      )}
    </SettingRow>
  );
}
