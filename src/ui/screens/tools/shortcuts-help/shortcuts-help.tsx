// The list of all keyboard shortcuts.
import { Search } from 'lucide-react';
import { Fragment, useState } from 'react';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { KeysTemplate } from '../../../kit/controls/keys-template';
import { TextInput } from '../../../kit/controls/text-input';
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogRoot,
  DialogTitle,
} from '../../../kit/dialogs/dialog';
import { closeShortcuts, useIsDialogOpen } from '../../../logic/dialogs/dialog-store';
import { shortcutKeys } from '../../../logic/keyboard/key-labels';
import {
  type ShortcutCatalogItem,
  type ShortcutCatalogSection,
  shortcutCatalog,
} from '../../../logic/keyboard/shortcut-catalog';
import { hvChatAccountsExtension } from '../../../state/chat/accounts-extension';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useAppStore } from '../../../state/store/app-store';
import { translatorFor } from '../../../texts/dictionaries';
import { useTranslator } from '../../../texts/ui-translator';
import { findShortcuts } from './find-shortcuts';

/**
 * The store holds whether the help is open, and this component only ever closes it. The search
 * text lives in the body, so it lasts as long as the body stays mounted.
 */
export function ShortcutsHelp() {
  const isOpen = useIsDialogOpen('shortcuts');
  return (
    <DialogRoot open={isOpen} onOpenChange={(next) => !next && closeShortcuts()}>
      <DialogContent size="lg" placement="top" data-testid="shortcuts-help">
        <ShortcutsHelpBody />
      </DialogContent>
    </DialogRoot>
  );
}

function ShortcutsHelpBody() {
  const { t } = useTranslator();
  const [query, setQuery] = useState('');
  const platform = useAppStore((state) => state.appInfo.platform);
  // Gives null while the global shortcut is switched off, so the catalog is built without its
  // accelerator.
  const accelerator = useAppStore(({ settings: { globalShortcut } }) =>
    globalShortcut.enabled ? globalShortcut.accelerator : null,
  );
  // The chat row is not part of the catalog and is searched on its own. This has to come before
  // findShortcuts, which needs to know whether the row fits.
  const chat = useChatShortcut(query);
  // Both languages are searched whatever language the interface is in. Passing 'navigation' as
  // kept saves that section when only the chat row fits: its items are filtered down to none, yet
  // it stays in the list, so the row has a place and the "nothing found" text does not appear.
  // Without a fitting chat row kept is null and empty sections are dropped as usual.
  const sections = findShortcuts(shortcutCatalog(platform, accelerator), query, {
    translators: [translatorFor('id'), translatorFor('en')],
    kept: chat && 'navigation',
  });
  return (
    <>
      <DialogHeader className="pb-3">
        <DialogTitle>{t('shortcuts.title')}</DialogTitle>
        <DialogDescription>{t('shortcuts.subtitle')}</DialogDescription>
      </DialogHeader>
      <div className="shrink-0 px-6 pb-4">
        <div className="relative">
          <Search aria-hidden className="pointer-events-none absolute top-2.5 left-3 size-4 text-subtle" />
          <TextInput
            value={query}
            placeholder={t('shortcuts.search')}
            aria-label={t('shortcuts.search')}
            onChange={(event) => setQuery(event.target.value)}
            className="pl-9"
          />
        </div>
        <p className="mt-2 text-caption text-muted">{t('shortcuts.legend')}</p>
      </div>
      <section
        aria-label={t('shortcuts.title')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: there is nothing else in it that the keyboard could scroll by.
        tabIndex={0}
        className="max-h-[min(560px,100vh-300px)] min-h-0 overflow-y-auto border-line border-t px-6 py-4 -outline-offset-2"
      >
        {sections.length === 0 ? (
          <p role="status" className="wrap-anywhere py-10 text-center text-body-sm text-muted">
            {t('shortcuts.empty', { query: query.trim() })}
          </p>
        ) : (
          <div className="gap-x-10 sm:columns-2">
            {sections.map((section) => (
              <Section key={section.id} section={section} chat={section.id === 'navigation' ? chat : null} />
            ))}
          </div>
        )}
      </section>
      <DialogFooter className="justify-center text-caption text-muted">
        <KeysTemplate template={t('shortcuts.footer')} keys={shortcutKeys('shortcuts-help', platform)} />
      </DialogFooter>
    </>
  );
}

/**
 * Here keys is a single combination, one text per key. A catalog item holds a list of combinations
 * instead, which is why Row loops over them and the chat row does not.
 */
type ChatShortcut = { label: string; keys: readonly string[] };

/** Switching between several chat accounts, if the search finds it. */
function useChatShortcut(typed: string): ChatShortcut | null {
  const { lang } = useTranslator();
  const platform = useAppStore((state) => state.appInfo.platform);
  const isAvailable = useHvChatShellStore((state) => state.available);
  // The results of this read and the next are not used, but both subscribe the component. The help
  // entry comes from a plain function call that React cannot follow, so without them the row could
  // go stale when accounts or texts change.
  useHvChatShellStore((state) => state.accounts);
  useHvChatShellStore((state) => state.texts);
  // Can be null without chat, or undefined without the extension. Both end as null below.
  const entry = isAvailable ? hvChatAccountsExtension()?.help(lang, platform) : null;
  // Trimmed and lowercased just as in findShortcuts, so the chat row answers a search the way the
  // other rows do. An empty search is contained in every text and so shows it.
  const query = typed.trim().toLowerCase();
  // The && binds before the ?, so a missing entry and one that does not fit take the same branch
  // to null.
  return entry && [entry.label, ...entry.keys].some((text) => text.toLowerCase().includes(query)) ? entry : null;
}

/**
 * The caller passes chat to the navigation section alone. Its row comes after the catalog items
 * and needs no key, being outside the mapped list.
 */
function Section({ section: { id, items }, chat }: { section: ShortcutCatalogSection; chat: ChatShortcut | null }) {
  const { t } = useTranslator();
  return (
    <section className="mb-5 break-inside-avoid">
      <h3 className="mb-1 font-semibold text-caption text-subtle">{t(`shortcuts.groups.${id}`)}</h3>
      <ul className="divide-y divide-line">
        {items.map((item) => (
          <Row key={item.id} item={item} />
        ))}
        {chat && (
          <li className="flex min-h-9 items-center justify-between gap-4 py-1.5">
            <div className="min-w-0">
              <p className="text-body-sm">{chat.label}</p>
              <p className="text-micro text-subtle">{t('shortcuts.notes.ui')}</p>
            </div>
            <KeyCaps keys={chat.keys} />
          </li>
        )}
      </ul>
    </section>
  );
}

/**
 * Several combinations for one shortcut are joined by the word for "or", which is put before each
 * one but the first. The joined keys serve as the React key, so a shortcut must not list the same
 * combination twice.
 */
function Row({ item: { id, keys, anywhere, context } }: { item: ShortcutCatalogItem }) {
  const { t } = useTranslator();
  // Shortcuts that work anywhere, and those of an overlay, carry no note. Of the rest, context
  // 'find' gets its own note and the others the general one.
  const hasNote = !anywhere && context !== 'overlay';
  return (
    <li className="flex min-h-9 items-center justify-between gap-4 py-1.5">
      <div className="min-w-0">
        <p className="text-body-sm">{t(`shortcuts.items.${id}`)}</p>
        {hasNote && (
          <p className="text-micro text-subtle">
            {t(context === 'find' ? 'shortcuts.notes.find' : 'shortcuts.notes.ui')}
          </p>
        )}
      </div>
      <span className="flex shrink-0 items-center gap-1.5 text-micro text-subtle">
        {keys.map((combination, place) => (
          <Fragment key={combination.join()}>
            {place > 0 && t('shortcuts.or')}
            <KeyCaps keys={combination} />
          </Fragment>
        ))}
      </span>
    </li>
  );
}
