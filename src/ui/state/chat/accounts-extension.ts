// The part of the chat screens that manages accounts and shows device alerts. It loads when something first needs it.
import type { ComponentType } from 'react';
import type { Lang } from '../../../shared/base/language';
import { type HvChatDialog, useHvChatShellStore } from './hv-chat-shell-store';

export type HvChatAccountsExtension = {
  /** Draws the open dialog or alert. */
  readonly Overlay: ComponentType;
  /** The accounts in the sidebar, when there are several. */
  readonly Group: ComponentType;
  readonly palette: (lang: Lang) => readonly unknown[];
};

type Loader = () => Promise<HvChatAccountsExtension>;
let loader: Loader = () => Promise.reject(new Error('no chat screens'));
let running: Promise<HvChatAccountsExtension> | null = null;
let extension: HvChatAccountsExtension | null = null;

/** The chat screens name their loader here while the page starts. */
export const setHvChatAccountsLoader = (load: Loader) => {
  loader = load;
};

export const hvChatAccountsExtension = () => extension;
export const bumpHvChatTexts = () => useHvChatShellStore.setState(({ texts }) => ({ texts: texts + 1 }));

/** All who ask share one load; after a failure the next one tries again. */
export function loadHvChatAccountsExtension(): Promise<HvChatAccountsExtension> {
  running ??= loader().then(
    (loaded) => {
      extension = loaded;
      bumpHvChatTexts();
      return loaded;
    },
    (error: unknown) => {
      running = null;
      throw error;
    },
  );
  return running;
}

/** What is shown needs the extension soon; its own screens tell of a failure. */
export const loadSoon = () => void loadHvChatAccountsExtension().catch(() => {});

export function setHvChatDialog(dialog: HvChatDialog | null) {
  useHvChatShellStore.setState({ dialog });
  if (dialog) loadSoon();
}
