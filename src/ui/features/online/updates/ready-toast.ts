// Says once, while the window is in use, that an update is ready; and opens the settings for whoever clicked the
// desktop's notice.
import { useEffect, useRef } from 'react';
import type { UiBridge } from '../../../../shared/bridge/ui-bridge';
import { toast } from '../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../state/store/app-store';
import { installUpdate, openUpdatesSettings } from './update-actions';
import { getUpdatesTranslator, readyToastId } from './update-words';

const SHOWN_MS = 12_000;

export function UpdateReadyToast() {
  const status = useAppStore(({ update }) => update);
  const { notifiedVersion: told = null } = status;
  const last = useRef(told); // what was told before the frame came is old news
  useEffect(() => {
    if (!told || told === last.current) return;
    last.current = told;
    const { state, version, remoteRequest } = status;
    if (state !== 'downloaded' || version !== told || remoteRequest?.install === 'ask') return;
    const { t } = getUpdatesTranslator();
    toast.info(t('toast.ready', { version }), {
      id: readyToastId(version),
      description: t('toast.readyBody'),
      duration: SHOWN_MS,
      action: { label: t('toast.restart'), onClick: () => void installUpdate() },
    });
  }, [told, status]);
  return null;
}

export const listenOpenUpdates = (bridge: UiBridge) =>
  bridge.on('ui:openUpdates', () => {
    if (!useAppStore.getState().lock.locked) openUpdatesSettings();
  });
