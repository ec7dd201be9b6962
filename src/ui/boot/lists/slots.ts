// The places of the main window that features fill. A feature exports its piece and is listed here; the frame itself
// never changes for it.

import type { ComponentType, ReactNode } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { SendGuardBanners } from '../../features/assistant/send-guard/banners/send-guard-banners';
import { SendGuardHost } from '../../features/assistant/send-guard/consent/send-guard-host';
import { HvChatAlertHost } from '../../features/chat/shell/alert-host';
import { hvChatPalette } from '../../features/chat/shell/palette-entries';
import { HvChatSidebarSlot } from '../../features/chat/shell/sidebar-entry';
import { AccountBanner } from '../../features/online/account/account-banner';
import { accountGateSlot } from '../../features/online/account/gate/gate-slot';
import { ownerMismatchSlot } from '../../features/online/owner/owner-status';
import { TelemetryNotice } from '../../features/online/telemetry-notice';
import { TransferMenuItem, useTransferPaletteCommands } from '../../features/online/transfer/transfer-commands';
import { TransferHost } from '../../features/online/transfer/transfer-host';
import { DashboardQuestion } from '../../features/online/updates/dashboard-request';
import { mandatoryUpdateSlot } from '../../features/online/updates/mandatory-update-slot';
import { UpdateReadyToast } from '../../features/online/updates/ready-toast';
import { ReleaseNotesDialog } from '../../features/online/updates/release-notes-dialog';
import { UpdateBanners } from '../../features/online/updates/update-banners';
import { UpdatePill } from '../../features/online/updates/update-pill';
import { lockSlot } from '../../features/privacy/lock/lock-slot';
import { ServiceLockMenuItems, useServiceLockPaletteCommands } from '../../features/privacy/lock/service-lock-commands';
import { privacyScreenPalette } from '../../features/privacy/privacy-screen/palette-entries';
import { privacyScreenSlot } from '../../features/privacy/privacy-screen/privacy-screen-slot';
import { CallsBannerRegion } from '../../features/sharing/calls/signs/call-banners';
import { CallsTitlebarChip } from '../../features/sharing/calls/signs/calls-titlebar-chip';
import { LiveViewBannerSlot, LiveViewLockBanners } from '../../features/sharing/live-view/signs/banner-slots';
import { useLiveViewPaletteEntries } from '../../features/sharing/live-view/signs/palette-entries';
import { LiveViewTitlebarChip } from '../../features/sharing/live-view/signs/title-bar-chip';
import { useScreenSharePaletteEntries } from '../../features/sharing/screen-share/signs/palette-entries';
import { ShareBannerSlot, ShareLockBanners } from '../../features/sharing/screen-share/signs/share-banners';
import { ShareTitlebarItem } from '../../features/sharing/screen-share/signs/share-titlebar-menu';
import { TeamPinHost } from '../../features/sharing/team/pin-prompt-host';
import { TeamSidebarSections } from '../../features/sharing/team/sidebar/sections';

export type FullScreenSlot = {
  id: string;
  /** The lowest active one is shown. */
  order: number;
  /** Runs as a hook on every render of the frame, whatever else is active. */
  useActive: () => boolean;
  /** Usually loaded on demand. */
  Screen: ComponentType;
  /** How much of the title bar stays: nothing, or the brand alone. */
  chrome?: 'none' | 'brand';
};

/** A piece without properties that decides by itself whether it shows anything. If it breaks, only it is gone. */
export type Slot = { id: string; Component: ComponentType };

/** Screens in place of the whole frame below the title bar. */
export const FULL_SCREEN_SLOTS: readonly FullScreenSlot[] = [
  lockSlot,
  privacyScreenSlot,
  ownerMismatchSlot,
  mandatoryUpdateSlot,
  accountGateSlot,
];
/** Lines above the lock screen: what others see of this computer must not be hidden by it. */
export const LOCK_BANNER_SLOTS: readonly Slot[] = [
  { id: 'liveview-lock-banners', Component: LiveViewLockBanners },
  { id: 'screen-share-lock-banners', Component: ShareLockBanners },
];
/** Lines below the top bar. */
export const BANNER_SLOTS: readonly Slot[] = [
  { id: 'liveview-banner', Component: LiveViewBannerSlot },
  { id: 'screen-share-banner', Component: ShareBannerSlot },
  { id: 'calls-banner', Component: CallsBannerRegion },
  { id: 'sendguard-banners', Component: SendGuardBanners },
  { id: 'account-banner', Component: AccountBanner },
  { id: 'update-banners', Component: UpdateBanners },
  { id: 'telemetry-notice', Component: TelemetryNotice },
];
/** Dialogs, announcers and watchers without a place of their own. They live while the frame is shown. */
export const HOST_SLOTS: readonly Slot[] = [
  { id: 'sendguard-host', Component: SendGuardHost },
  { id: 'transfer-host', Component: TransferHost },
  { id: 'hvchat-alert', Component: HvChatAlertHost },
  { id: 'team-lock-pin', Component: TeamPinHost },
  { id: 'update-ready', Component: UpdateReadyToast },
  { id: 'update-request', Component: DashboardQuestion },
  { id: 'release-notes', Component: ReleaseNotesDialog },
];
/** In the sidebar, before the services and after the button that adds one. */
export const SIDEBAR_ITEMS_ABOVE: readonly Slot[] = [{ id: 'hvchat', Component: HvChatSidebarSlot }];
export const SIDEBAR_ITEMS_BELOW: readonly Slot[] = [{ id: 'team-sections', Component: TeamSidebarSections }];

/** Chips and buttons at the right of the title bar, before its own. */
export const TITLEBAR_ITEMS: readonly Slot[] = [
  { id: 'liveview-titlebar', Component: LiveViewTitlebarChip },
  { id: 'screen-share-titlebar', Component: ShareTitlebarItem },
  { id: 'calls-titlebar', Component: CallsTitlebarChip },
  { id: 'update-pill', Component: UpdatePill },
];

/** Items in the menu of a service in the sidebar. */
export type ServiceMenuSlot = { id: string; Items: ComponentType<{ service: ServiceInstance }> };
export const SERVICE_MENU_ITEMS: readonly ServiceMenuSlot[] = [
  { id: 'service-lock', Items: ServiceLockMenuItems },
  { id: 'transfer', Items: TransferMenuItem },
];

export type PaletteEntry = {
  /** The heading it stands under, such as "actions" or "services". */
  group: string;
  /** Unique among all entries. */
  value: string;
  label: string;
  /** Further words that find it. */
  keywords?: readonly string[];
  icon?: ReactNode;
  /** At the right edge, for example the keys that do the same. */
  right?: ReactNode;
  /** Runs after the palette has closed. */
  onSelect: () => void;
};
/** Commands of features in the command palette, after its own. `useEntries` is a hook. */
export type PaletteProvider = { id: string; useEntries: () => readonly PaletteEntry[] };
export const PALETTE_PROVIDERS: readonly PaletteProvider[] = [
  privacyScreenPalette,
  { id: 'service-lock', useEntries: useServiceLockPaletteCommands },
  { id: 'transfer', useEntries: useTransferPaletteCommands },
  { id: 'liveview', useEntries: useLiveViewPaletteEntries },
  { id: 'screen-share', useEntries: useScreenSharePaletteEntries },
  hvChatPalette,
];
