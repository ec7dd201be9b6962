// What all lists of the palette are made of.

import type { ReactNode } from 'react';
import type { CommandName } from '../../../shared/bridge/keyboard-commands';
import { KeyCaps } from '../../kit/controls/key-caps';
import { shortcutKeys } from '../../logic/keyboard/key-labels';
import type { PaletteEntry } from '../../logic/model/palette-entry';
import type { AppState } from '../../state/store/app-state';
import { translatorFor } from '../../texts/dictionaries';
import type { Dictionary } from '../../texts/id/dictionary';
import type { TextKey, Translator } from '../../texts/translator';

/** In the order in which they are shown. */
export const PALETTE_GROUPS = ['services', 'workspaces', 'actions', 'tools', 'appearance'] as const;
export type PaletteGroup = (typeof PALETTE_GROUPS)[number];

export type PaletteItem = PaletteEntry & {
  disabled?: boolean;
  /** Another dialog takes the palette's place. */
  opensDialog?: boolean;
};

export type PaletteContext = { app: AppState; translator: Translator<Dictionary> };

/** People search in either language, whatever the page speaks. Until English has arrived both texts are Indonesian. */
export const bilingualTexts = (key: TextKey<Dictionary>) => [translatorFor('id').t(key), translatorFor('en').t(key)];

/** Between the parts of a line, which a screen reader else reads as one word. */
export const WORD_END = <span className="sr-only">&nbsp;</span>;

type Command = Pick<PaletteItem, 'onSelect' | 'disabled' | 'opensDialog'> & {
  value: string;
  /** Of its label, below `palette.actions`. */
  key: keyof Dictionary['palette']['actions'];
  icon: ReactNode;
  /** The label's other form, where it tells what the command would change. */
  otherKey?: keyof Dictionary['palette']['actions'];
  words?: readonly string[];
  shortcut?: CommandName;
};

export function commandItem(group: PaletteGroup, { app, translator }: PaletteContext, command: Command): PaletteItem {
  const { key, otherKey, words = [], shortcut, ...rest } = command;
  return {
    ...rest,
    group,
    label: translator.t(`palette.actions.${key}`),
    keywords: [
      ...bilingualTexts(`palette.actions.${key}`),
      ...(otherKey ? bilingualTexts(`palette.actions.${otherKey}`) : []),
      ...words,
    ],
    right: shortcut && <KeyCaps keys={shortcutKeys(shortcut, app.appInfo.platform)} />,
  };
}
