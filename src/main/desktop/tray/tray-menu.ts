// The entries of the menu at the tray icon.
import type { MenuEntry } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import { type TextKey, t } from '../../base/texts/texts';

export type TrayShare = { readonly shareId: string; readonly serviceName: string };
export type TrayMenuFacts = {
  isLocked: boolean;
  canLock: boolean;
  isPaired: boolean;
  isAiEnabled: boolean;
  isDoNotDisturb: boolean;
  isPrivacyAvailable: boolean;
  isPrivacyActive: boolean;
  /** What others see of this screen now. */
  shares: readonly TrayShare[];
};
export type TrayMenuActions = {
  show(): void;
  quit(): void;
  lock(): void;
  togglePrivacy(): void;
  toggleDoNotDisturb(): void;
  toggleAi(): void;
  openActivity(): void;
  /** One share by its id, or all of them. */
  stopShare(target: string): void;
};

type Item = Exclude<MenuEntry, { type: 'separator' }>;
const SEPARATOR: MenuEntry = { type: 'separator' };

export function buildTrayMenu(facts: TrayMenuFacts, actions: TrayMenuActions, lang: Lang): readonly MenuEntry[] {
  const { isLocked, shares } = facts;
  const item = (key: TextKey, run: () => void, params?: Record<string, string | number>): Item => ({
    label: t(lang, key, params),
    run,
  });
  if (facts.isPrivacyActive) {
    return [
      item('privacy.trayShow', actions.show),
      item('privacy.trayExit', actions.togglePrivacy),
      SEPARATOR,
      item('privacy.trayQuit', actions.quit),
    ];
  }

  const stopAll = () => actions.stopShare('all');
  function sharing(): MenuEntry[] {
    if (shares.length === 0) return [];
    if (isLocked) return [item('tray.stopShareGeneric', stopAll), SEPARATOR]; // names no service
    const each = shares.map(({ shareId, serviceName }) =>
      item('tray.stopShare', () => actions.stopShare(shareId), { service: serviceName }),
    );
    const all = shares.length > 1 ? [item('tray.stopAllShares', stopAll, { count: shares.length })] : [];
    return [...each, ...all, SEPARATOR];
  }

  const show = item('tray.show', actions.show);
  const privacy = facts.isPrivacyAvailable ? [item('privacy.trayEnter', actions.togglePrivacy)] : [];
  const quit = [SEPARATOR, item('tray.quit', actions.quit)];
  if (isLocked) {
    const status: MenuEntry = { label: t(lang, 'tray.lockedStatus'), isEnabled: false };
    return [...sharing(), status, show, ...privacy, ...quit];
  }
  return [
    ...sharing(),
    show,
    ...privacy,
    ...(facts.canLock ? [item('tray.lockNow', actions.lock)] : []),
    SEPARATOR,
    { ...item('tray.dnd', actions.toggleDoNotDisturb), isChecked: facts.isDoNotDisturb },
    ...(facts.isPaired
      ? [
          { ...item('tray.ai', actions.toggleAi), isChecked: facts.isAiEnabled },
          item('tray.activity', actions.openActivity),
        ]
      : []),
    ...quit,
  ];
}
