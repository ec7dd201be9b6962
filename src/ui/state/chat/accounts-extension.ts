// The part of the chat screens that manages accounts and shows device alerts. It loads when something first needs it.
import type { ComponentType, ReactNode } from 'react';
import type { Platform } from '../../../shared/app/app-info';
import type { Lang } from '../../../shared/base/language';
import { loadOnce } from '../../../shared/base/load-once';
import { type HvChatDialog, useHvChatShellStore } from './hv-chat-shell-store';

/** Of the sidebar's items: their side, the space between them, and their corners. */
export type HvChatSidebarMetrics = { readonly item: number; readonly gap: number; readonly radius: number };

/** Fits the entries of the command palette. */
export type HvChatPaletteEntry = {
  readonly group: string;
  readonly value: string;
  readonly label: string;
  readonly keywords?: readonly string[];
  readonly right?: ReactNode;
  readonly onSelect: () => void;
};

export type HvChatAccountsExtension = {
  /** Draws the open dialog or alert. */
  readonly Overlay: ComponentType;
  /** The accounts in the sidebar, when there are several. */
  readonly Group: ComponentType<{ metrics: HvChatSidebarMetrics }>;
  readonly palette: (lang: Lang) => readonly HvChatPaletteEntry[];
  /** For the list of shortcuts; null when there is nothing to switch. */
  readonly help: (
    lang: Lang,
    platform: Platform,
  ) => { readonly label: string; readonly keys: readonly string[] } | null;
};

type Loader = () => Promise<HvChatAccountsExtension>;
let loader: Loader = () => Promise.reject(new Error('no chat screens'));
let extension: HvChatAccountsExtension | null = null;

/** The chat screens name their loader here while the page starts. */
export const setHvChatAccountsLoader = (load: Loader) => {
  loader = load;
};

export const hvChatAccountsExtension = () => extension;
export const bumpHvChatTexts = () => useHvChatShellStore.setState(({ texts }) => ({ texts: texts + 1 }));

export const loadHvChatAccountsExtension = loadOnce(async () => {
  extension = await loader();
  bumpHvChatTexts();
  return extension;
});

/** What is shown needs the extension soon; its own screens tell of a failure. */
export const loadSoon = () => void loadHvChatAccountsExtension().catch(() => {});

export function setHvChatDialog(dialog: HvChatDialog | null) {
  useHvChatShellStore.setState({ dialog });
  if (dialog) loadSoon();
}
