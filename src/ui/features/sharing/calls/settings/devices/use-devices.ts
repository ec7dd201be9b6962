// Reads the devices of this computer while their settings are open. Only the core knows their names.
import { useCallback, useEffect, useState } from 'react';
import { getBridge } from '../../../../../state/bridge/bridge';
import { buildDeviceLists, type DeviceLists } from './device-lists';

const NO_DEVICES = buildDeviceLists([]);

export function useDevices() {
  const [lists, setLists] = useState<DeviceLists>(NO_DEVICES);
  const [isLoading, setIsLoading] = useState(true);

  const refresh = useCallback(async () => {
    setIsLoading(true);
    const devices = await getBridge()
      .invoke('media:devices:names')
      .catch(() => []);
    setLists(buildDeviceLists(devices));
    setIsLoading(false);
  }, []);

  useEffect(() => {
    void refresh();
    // The page hears that a device came or went, but not which.
    navigator.mediaDevices?.addEventListener('devicechange', refresh);
    return () => navigator.mediaDevices?.removeEventListener('devicechange', refresh);
  }, [refresh]);

  return { lists, isLoading, refresh };
}
