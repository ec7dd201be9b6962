// Screen sharing in the command palette.
import { ScreenShareOff, Settings } from 'lucide-react';
import type { PaletteEntry } from '../../../../logic/model/palette-entry';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { shareServiceName, stopScreenShare, useScreenShares } from '../screen-share-status';
import { useScreenShareTranslator } from '../screen-share-translator';

/**
 * Builds the palette's entries for ending shares and for opening the sharing settings. The list is
 * made anew from the current shares on each render, and the stop entries all go through one local
 * helper, while the settings entry is there even when nothing is shared.
 */
const KEYWORDS = [
  'berbagi layar',
  'bagikan layar',
  'share screen',
  'screen share',
  'presentasi',
  'present',
  'hentikan',
  'stop',
  'layar',
  'screen',
];
/**
 * Added to the settings entry alone, so that a search for "camera" doesn't offer to stop a share.
 */
const DEVICE_KEYWORDS = ['panggilan', 'call', 'mikrofon', 'microphone', 'kamera', 'camera', 'speaker'];

export function useScreenSharePaletteEntries(): readonly PaletteEntry[] {
  const { t } = useScreenShareTranslator();
  const shares = useScreenShares();
  const stop = (value: string, label: string, target: string, more: readonly string[] = []): PaletteEntry => ({
    group: 'actions',
    value,
    label,
    keywords: [...KEYWORDS, ...more],
    icon: <ScreenShareOff aria-hidden />,
    onSelect: () => void stopScreenShare(target),
  });
  // One share gives just "stop all", as a second entry would do the same. Three shares give "stop
  // all" and three single ones.
  return [
    ...(shares.length > 0 ? [stop('screenshare:stop-all', t('palette.stopAll'), 'all')] : []),
    ...(shares.length > 1 ? shares : []).map((share) => {
      const service = shareServiceName(share);
      // The share's id keeps the values apart when two services have the same name.
      return stop(`screenshare:stop:${share.shareId}`, t('palette.stopOne', { service }), share.shareId, [service]);
    }),
    {
      group: 'tools',
      value: 'screenshare:settings',
      label: t('palette.settings'),
      keywords: [...KEYWORDS, ...DEVICE_KEYWORDS],
      icon: <Settings aria-hidden />,
      onSelect: () => openSettingsAt('calls', 'calls.screenShare'),
    },
  ];
}
