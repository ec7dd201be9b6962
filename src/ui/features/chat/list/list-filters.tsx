// Narrows the list to what is unread, to mentions, or to the archive.
import { Archive } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { unreadCountText } from '../../../logic/formatters/short-texts';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { setChatState, useHvChatClientStore } from '../store/chat-store';

/**
 * The order is that on the screen. Apart from `all`, each name must also be a field of ListCounts,
 * as the counts are looked up by it. The archive is not among them, since it has a button of its
 * own.
 */
export const LIST_FILTERS = ['all', 'unread', 'mentions'] as const;

/**
 * Numbers of conversations, not of messages.
 */
export type ListCounts = { readonly unread: number; readonly mentions: number; readonly archived: number };

/**
 * The choice is kept in the store, where the rows read it too, so this only shows and sets it.
 */
export function ListFilters({ counts }: { counts: ListCounts }) {
  const { t } = useHvChatTranslator();
  const filter = useHvChatClientStore((state) => state.filter);
  // Keeps the archive button in place while the archive is open, even when its last conversation
  // has just been taken out and the count is 0. Pressing it again leads to `all`, not to the
  // filter used before.
  const isArchive = filter === 'archived';
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set is for forms
    <div role="group" aria-label={t('list.filter')} className="flex items-center gap-1 px-3 pb-2">
      {LIST_FILTERS.map((name) => {
        // `all` gets no number, and an empty text leaves out the badge.
        const count = name === 'all' ? '' : unreadCountText(counts[name]);
        return (
          <button
            key={name}
            type="button"
            aria-pressed={filter === name}
            onClick={() => setChatState({ filter: name })}
            className={cn(
              'flex h-7 items-center gap-1.5 rounded-full px-3 font-medium text-caption transition-colors',
              filter === name ? 'bg-selected text-accent-text' : 'bg-hover text-muted hover:text-foreground',
            )}
          >
            {t(`list.filters.${name}`)}
            {count && <span className="text-micro">{count}</span>}
          </button>
        );
      })}
      {(counts.archived > 0 || isArchive) && (
        <Button
          variant="ghost"
          size="xs"
          className="ml-auto"
          aria-pressed={isArchive}
          aria-label={t('list.filters.archived')}
          title={t('list.filters.archived')}
          onClick={() => setChatState({ filter: isArchive ? 'all' : 'archived' })}
        >
          <Archive aria-hidden />
          {counts.archived > 0 && counts.archived}
        </Button>
      )}
    </div>
  );
}
