// What HV Chat adds to the shell for several accounts. It loads only when something needs it.
import { lazy, Suspense, useEffect } from 'react';
import type { Platform } from '../../../../shared/app/app-info';
import type { Lang } from '../../../../shared/base/language';
import { displayLabel } from '../../../../shared/chat/label-check';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { indexedShortcutKeys } from '../../../logic/keyboard/key-labels';
import {
  bumpHvChatTexts,
  type HvChatAccountsExtension,
  type HvChatPaletteEntry,
  setHvChatDialog,
} from '../../../state/chat/accounts-extension';
import { openHvChat, selectHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useAppStore } from '../../../state/store/app-store';
import { hvChatTranslatorFor, loadHvChatEnglish } from '../../../texts/chat/chat-translator';
import { AccountsGroup } from './accounts-group';
import { SendNotices } from './send-notices';
import { SwitchAnnouncer } from './switch-announcer';

const MAX_SHORTCUTS = 5;

const LazyDeviceAlert = lazy(async () => ({ default: (await import('../devices/device-alert')).DeviceAlert }));
const LazyAccountDialogs = lazy(async () => ({ default: (await import('./account-dialogs')).AccountDialogs }));

let hasAskedForEnglish = false;

/** Until the English texts are there, the Indonesian ones; then the shell draws again. */
function hvChatTextsFor(lang: Lang) {
  const translator = hvChatTranslatorFor(lang);
  if (lang === 'en' && translator.lang !== 'en' && !hasAskedForEnglish) {
    hasAskedForEnglish = true;
    void loadHvChatEnglish(lang).then(bumpHvChatTexts);
  }
  return translator;
}

/** A running flow gets its dialog back after a reload of the page. */
function useAddFlowDialog() {
  const flow = useHvChatShellStore(({ accounts }) => (accounts?.adding ? (accounts.adding.relogin ?? '') : null));
  useEffect(() => {
    if (flow !== null && !useHvChatShellStore.getState().dialog)
      setHvChatDialog({ type: 'add', relogin: flow || null });
  }, [flow]);
}

function Overlay() {
  const hasAlert = useHvChatShellStore((state) => state.deviceAlert !== null);
  const hasDialog = useHvChatShellStore((state) => state.dialog !== null);
  useAddFlowDialog();
  return (
    <>
      <SendNotices />
      <SwitchAnnouncer />
      <Suspense>{hasAlert && <LazyDeviceAlert />}</Suspense>
      <Suspense>{hasDialog && <LazyAccountDialogs />}</Suspense>
    </>
  );
}

function palette(lang: Lang): readonly HvChatPaletteEntry[] {
  const state = useHvChatShellStore.getState();
  const accounts = selectHvChatAccounts(state);
  const { platform } = useAppStore.getState().appInfo;
  const several = accounts.map(
    ({ slot, label, username }, index): HvChatPaletteEntry => ({
      group: 'services',
      value: `hvchat:open:${index}`,
      label: `HV Chat · ${displayLabel(label)}`,
      ...(username && { keywords: [`@${username}`] }),
      ...(index < MAX_SHORTCUTS && {
        right: <KeyCaps keys={indexedShortcutKeys('hvchat-account', index + 1, platform)} />,
      }),
      onSelect: () => void openHvChat(slot),
    }),
  );
  const one: HvChatPaletteEntry = {
    group: 'services',
    value: 'hvchat:open',
    label: 'HV Chat',
    onSelect: () => void openHvChat(),
  };
  const add: HvChatPaletteEntry = {
    group: 'actions',
    value: 'hvchat:add',
    label: hvChatTextsFor(lang).t('accounts.paletteAdd'),
    onSelect: () => setHvChatDialog({ type: 'add', relogin: null }),
  };
  return [...(accounts.length > 1 ? several : [one]), ...(state.accounts?.canAdd ? [add] : [])];
}

function help(lang: Lang, platform: Platform) {
  const count = Math.min(MAX_SHORTCUTS, selectHvChatAccounts(useHvChatShellStore.getState()).length);
  if (count < 2) return null;
  return {
    label: hvChatTextsFor(lang).t('accounts.shortcut', { n: count }),
    keys: indexedShortcutKeys('hvchat-account', `1–${count}`, platform),
  };
}

export const ext: HvChatAccountsExtension = Object.freeze({ Group: AccountsGroup, Overlay, palette, help });
