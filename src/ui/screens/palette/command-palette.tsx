// One field from which everything can be reached: services, workspaces, commands and looks.
import { Command } from 'cmdk';
import { CornerDownLeft, Sparkles } from 'lucide-react';
import { memo, type ReactNode, useState } from 'react';
import { KeyCap, KeyCaps } from '../../kit/controls/key-caps';
import { KeysTemplate } from '../../kit/controls/keys-template';
import { DialogContent, DialogRoot, DialogTitle } from '../../kit/dialogs/dialog';
import { leaveFocusElsewhere } from '../../kit/dialogs/focus-return';
import { closePalette, useIsDialogOpen } from '../../logic/dialogs/dialog-store';
import { paletteUiKeys } from '../../logic/keyboard/key-labels';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { PALETTE_GROUPS, type PaletteItem, WORD_END } from './palette-item';
import { rankPaletteEntries } from './ranking';
import { usePaletteEntries } from './use-palette-entries';

/**
 * Shows the palette as a dialog whose open state lives in the dialog store. The items come from
 * usePaletteEntries, go through the search and end as rows, either ranked in one list or, without
 * a query, under their groups. Choosing a row closes the palette unless the item opens a dialog
 * itself, and then runs the item's own action. The query is local to the search, so typing renders
 * that part and not the component that gathers the items.
 */
export function CommandPalette() {
  const isOpen = useIsDialogOpen('palette');
  const { t } = useTranslator();
  return (
    <DialogRoot open={isOpen} onOpenChange={(next) => !next && closePalette()}>
      <DialogContent
        placement="top"
        hideClose
        aria-describedby={undefined}
        data-testid="palette"
        className="w-[min(640px,100vw-48px)]"
        onCloseAutoFocus={leaveFocusElsewhere}
      >
        <DialogTitle className="sr-only">{t('palette.label')}</DialogTitle>
        <PaletteContent />
      </DialogContent>
    </DialogRoot>
  );
}

/** Apart from the search, so that typing does not make all items anew. */
const PaletteContent = () => <PaletteSearch items={usePaletteEntries()} />;

/**
 * Takes finished items and decides just their order and visibility. An item whose group is missing
 * from PALETTE_GROUPS would turn up in a search but not in the grouped view.
 */
function PaletteSearch({ items }: { items: readonly PaletteItem[] }) {
  const { t } = useTranslator();
  const [query, setQuery] = useState('');
  // Blanks alone do not count as a search, so typing a space leaves the groups in place.
  const isSearching = query.trim() !== '';
  // A ranked list has no headings, since the best matches may come from different groups and must
  // stand in the order of their rank.
  const found = isSearching ? rankPaletteEntries(items, query) : items;
  // cmdk would filter and sort the rows by itself. That is switched off because the ranking has
  // already been done, and a second filter could hide or move its results. With loop, the arrow
  // keys go from the last row to the first. Without vimBindings, Ctrl with N, J, P or K does not
  // move the selection.
  return (
    <Command label={t('palette.label')} loop vimBindings={false} shouldFilter={false} className="flex min-h-0 flex-col">
      <div className="flex shrink-0 items-center gap-3 border-line border-b px-4">
        <Sparkles aria-hidden className="size-4 shrink-0 text-accent-text" />
        <Command.Input
          value={query}
          onValueChange={setQuery}
          placeholder={t('palette.placeholder')}
          className="h-13 min-w-0 flex-1 bg-transparent text-body outline-none placeholder:text-subtle"
        />
        <KeyCap>Esc</KeyCap>
      </div>
      {/* Beside the list: a list may hold nothing but its choices. */}
      {found.length === 0 && (
        <p role="status" className="wrap-anywhere px-6 py-12 text-center text-body-sm text-muted">
          {t('palette.empty', { query })}
        </p>
      )}
      <Command.List
        label={t('palette.label')}
        hidden={found.length === 0}
        className="max-h-[min(440px,60vh)] min-h-0 overflow-y-auto p-2"
      >
        {isSearching
          ? found.map((item) => <PaletteRow key={item.value} item={item} />)
          : PALETTE_GROUPS.map((group) => (
              <PaletteSection key={group} title={t(`palette.groups.${group}`)}>
                {items
                  .filter((item) => item.group === group)
                  .map((item) => (
                    <PaletteRow key={item.value} item={item} />
                  ))}
              </PaletteSection>
            ))}
      </Command.List>
      <PaletteFooter />
    </Command>
  );
}

/**
 * An empty group gives false, which React does not draw, so no heading stands without rows. The
 * children are typed as an array because their number is what counts here.
 */
const PaletteSection = ({ title, children }: { title: string; children: ReactNode[] }) =>
  children.length > 0 && (
    <Command.Group
      heading={title}
      className="[&_[cmdk-group-heading]]:px-2.5 [&_[cmdk-group-heading]]:pt-2.5 [&_[cmdk-group-heading]]:pb-1 [&_[cmdk-group-heading]]:font-medium [&_[cmdk-group-heading]]:text-micro [&_[cmdk-group-heading]]:text-subtle"
    >
      {children}
    </Command.Group>
  );

/**
 * memo compares the item by reference. As long as the same object arrives, a key press in the
 * search does not draw the row again, but an item changed in place would keep its old look.
 */
const PaletteRow = memo(function PaletteRow({ item }: { item: PaletteItem }) {
  // The value must be unique among all items: it is the React key, and cmdk tells the selected row
  // by it. Prefixes such as 'theme:' and 'wake:' keep the kinds apart.
  const { value, label, icon, right, disabled, opensDialog, onSelect } = item;
  return (
    <Command.Item
      value={value}
      disabled={disabled}
      onSelect={() => {
        // Closing comes before the action, so the action finds the palette already gone. An item
        // with opensDialog leaves this out and lets its own call change the dialog:
        // 'tool:downloads' runs openDownloads alone, while 'theme:dark' closes the palette and
        // then sets the theme.
        if (!opensDialog) closePalette();
        onSelect();
      }}
      className="group flex h-10 cursor-default select-none items-center gap-3 rounded-md px-2.5 text-body-sm data-[disabled=true]:opacity-40 data-[selected=true]:bg-selected"
    >
      <span aria-hidden className="flex size-6 shrink-0 items-center justify-center text-muted [&>svg]:size-4">
        {icon}
      </span>
      <span className="min-w-0 flex-1 truncate">{label}</span>
      {WORD_END}
      <span className="flex min-w-0 max-w-[55%] items-center gap-2 text-caption text-muted">{right}</span>
      <CornerDownLeft
        aria-hidden
        className="invisible size-3.5 shrink-0 text-muted group-data-[selected=true]:visible"
      />
    </Command.Item>
  );
});

function PaletteFooter() {
  const { t } = useTranslator();
  // Needed for the last hint, whose keys depend on the platform. The keys of the other hints are
  // the same everywhere.
  const platform = useAppStore((state) => state.appInfo.platform);
  // The text is also the React key below, so the hints must differ from each other in every
  // language.
  const hints = [
    { keys: ['↑', '↓'], text: t('palette.hints.navigate') },
    { keys: ['↵'], text: t('palette.hints.select') },
    { keys: ['Esc'], text: t('palette.hints.close') },
  ];
  // The line may wrap in a narrow window. The shortcut hint is a template, so each translation can
  // put the keys where its sentence needs them.
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-x-4 gap-y-1 border-line border-t bg-sunken px-4 py-2 text-micro text-muted">
      {hints.map(({ keys, text }) => (
        <span key={text} className="flex items-center gap-1.5">
          <KeyCaps keys={keys} />
          {text}
        </span>
      ))}
      <span className="ml-auto">
        <KeysTemplate template={t('palette.hints.uiShortcut')} keys={paletteUiKeys(platform)} />
      </span>
    </div>
  );
}
