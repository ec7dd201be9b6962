// What closing the window does. Without a tray it quits whatever the switch says, and the row tells so.
import { useEffect, useState } from 'react';
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { updateSettings } from '../../../logic/actions/settings';
import { settleAction } from '../../../logic/actions/settle-action';
import { getBridge } from '../../../state/bridge/bridge';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

export function CloseToTraySetting() {
  const { t } = useTranslator();
  const isOn = useAppStore((state) => state.settings.closeToTray);
  const [lacksTray, setLacksTray] = useState(false);
  // Asked anew: the desktop's panel may have started after the page.
  useEffect(() => {
    void settleAction(() => getBridge().invoke('app:info')).then((info) =>
      setLacksTray(info.ok && info.value.platform !== 'darwin' && info.value.hasTray === false),
    );
  }, []);
  return (
    <SwitchSetting
      anchor="general.closeToTray"
      label={t('settings.general.closeToTray')}
      description={t(lacksTray ? 'settings.general.closeToTrayNoTray' : 'settings.general.closeToTrayBody')}
      checked={isOn}
      onChange={(closeToTray) => void updateSettings({ closeToTray })}
    />
  );
}
