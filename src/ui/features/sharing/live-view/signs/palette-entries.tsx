// Live view in the command palette.
import { MonitorSmartphone, Pause, Play, Settings } from 'lucide-react';
import type { PaletteEntry } from '../../../../logic/model/palette-entry';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { toast } from '../../../../logic/toasts/toast-queue';
import { stopLiveView } from '../live-view-actions';
import { isControlSession, useLiveViewAvailability, useLiveViewSessions } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import { pauseLiveViewSessions } from '../pause-button';

/**
 * Builds the live view commands for the palette from the current sessions. Ending needs any
 * session, pausing and resuming need a control session in the matching state, and the settings
 * entry needs live view to be available. Each command acts on the sessions of the render that
 * built it.
 */
export function useLiveViewPaletteEntries(): readonly PaletteEntry[] {
  const { t } = useLiveViewTranslator();
  const sessions = useLiveViewSessions();
  const isAvailable = useLiveViewAvailability() !== 'unavailable';
  // Mixes the translated title with fixed English and Indonesian words, so a search finds the
  // commands in either language.
  const keywords = [t('page.title'), 'live view', 'tampilan langsung', 'remote', 'jarak jauh', 'web'];
  const controlKeywords = [...keywords, 'jeda', 'pause', 'kendali', 'control'];
  // With one paused and one running control session both lists are filled, so the palette offers
  // resume and pause side by side. Sessions that can't control are in neither list.
  const paused = sessions.filter((session) => isControlSession(session) && session.remotePaused);
  const unpaused = sessions.filter((session) => isControlSession(session) && !session.remotePaused);

  // Called without an id, so it ends all sessions. Only a failure is reported here.
  async function endAll() {
    if (!(await stopLiveView())) toast.error(t('sessions.endFailed'));
  }

  // A condition that doesn't hold leaves false in its place. The filter at the end removes these,
  // and the order of the rest stays as written.
  const entries: Array<PaletteEntry | false> = [
    sessions.length > 0 && {
      group: 'actions',
      value: 'liveview:end',
      label: t('palette.end'),
      keywords,
      icon: <MonitorSmartphone aria-hidden />,
      onSelect: () => void endAll(),
    },
    unpaused.length > 0 && {
      group: 'actions',
      value: 'liveview:pause',
      label: t('palette.pause'),
      keywords: controlKeywords,
      icon: <Pause aria-hidden />,
      onSelect: () => void pauseLiveViewSessions(unpaused, true),
    },
    paused.length > 0 && {
      group: 'actions',
      value: 'liveview:resume',
      label: t('palette.resume'),
      keywords: [...controlKeywords, 'lanjutkan', 'resume'],
      icon: <Play aria-hidden />,
      onSelect: () => void pauseLiveViewSessions(paused, false),
    },
    isAvailable && {
      group: 'tools',
      value: 'liveview:settings',
      label: t('palette.settings'),
      keywords,
      icon: <Settings aria-hidden />,
      onSelect: () => openSettingsAt('liveView'),
    },
  ];
  return entries.filter((entry) => entry !== false);
}
