// How large the service's page is drawn. The keys change it too, so the slider follows the record.
import { useState } from 'react';
import type { ServiceInstance } from '../../../../shared/services/service';
import { Button } from '../../../kit/controls/button';
import { SettingRow } from '../../../kit/settings-widgets/setting-row';
import { SettingsSlider } from '../../../kit/settings-widgets/settings-slider';
import { updateService } from '../../../logic/actions/services';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * The slider counts in tenths of the zoom factor, so 5 to 20 means 0.5 to 2.
 */
const TENTHS = { min: 5, max: 20 };
/**
 * Zoom factors are fractions, which need not be exact. A difference of up to 0.001 counts as none:
 * 1.0004 is the same as 1.
 */
const isSameZoom = (one: number, other: number) => Math.abs(one - other) <= 0.001;

export function ServiceZoomRow({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  // Holds the slider's position while it is being moved; null lets it follow the record.
  const [heldTenths, setHeldTenths] = useState<number | null>(null);
  const tenths = heldTenths ?? service.zoom * 10;
  // A zoom of 1.25 is 12.5 tenths and is written as 125.
  const text = t('serviceSettings.appearance.zoomValue', { value: Math.round(tenths * 10) });

  function save(zoom: number) {
    // Letting go comes first, so the slider returns to the record even if nothing is sent. A
    // release at 12.4 tenths is rounded to 12 and saved as 1.2.
    setHeldTenths(null);
    if (!isSameZoom(zoom, service.zoom)) void updateService(service.id, { zoom });
  }

  return (
    <SettingRow
      label={t('serviceSettings.appearance.zoom')}
      description={t('serviceSettings.appearance.zoomBody')}
      control={() => (
        <>
          <span className="font-medium text-body-sm tabular-nums">{text}</span>
          <Button size="sm" disabled={isSameZoom(service.zoom, 1)} onClick={() => save(1)}>
            {t('common.reset')}
          </Button>
        </>
      )}
    >
      <SettingsSlider
        {...TENTHS}
        label={t('serviceSettings.appearance.zoom')}
        valueText={text}
        value={tenths}
        onChange={setHeldTenths}
        onCommit={(released) => save(Math.round(released) / 10)}
      />
    </SettingRow>
  );
}
