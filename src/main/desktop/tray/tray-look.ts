// What the tray icon tells without a click.
import type { Lang } from '../../../shared/base/language';
import { t } from '../../base/texts/texts';

export type TrayFacts = {
  unread: number;
  /** Something is unread that nobody can count. */
  hasDot: boolean;
  /** The chat has something to say. */
  hasNotice: boolean;
  isPrivacyActive: boolean;
  isScreenShared: boolean;
  isLiveViewActive: boolean;
};
export type TrayLook = {
  tooltip: string;
  text: string; // beside the icon, on macOS
  isUnread: boolean;
};

export function resolveTrayLook(facts: TrayFacts, lang: Lang): TrayLook {
  const { unread, hasDot, hasNotice } = facts;
  if (facts.isPrivacyActive) return { tooltip: t(lang, 'privacy.neutralTitle'), text: '', isUnread: false };
  const parts = [
    facts.isScreenShared && t(lang, 'tray.screenShare'),
    facts.isLiveViewActive && t(lang, 'tray.liveView'),
    describeUnread(facts, lang),
  ];
  return {
    tooltip: parts.filter(Boolean).join(' · '),
    text: unread > 0 ? String(unread) : hasDot || hasNotice ? '•' : '',
    isUnread: unread > 0 || hasDot || hasNotice,
  };
}

function describeUnread({ unread, hasDot, hasNotice }: TrayFacts, lang: Lang): string {
  if (unread > 0) return t(lang, 'tray.tooltipUnread', { count: unread });
  if (hasDot) return t(lang, 'tray.tooltipNew');
  return t(lang, hasNotice ? 'tray.tooltipHvChatNotice' : 'tray.tooltip');
}
