// A message that the search found.
import { displayLabel } from '../../../../shared/chat/label-check';
import type { SearchHit } from '../store/chat-store';
import { jumpToMessage } from '../store/selection';
import { highlightTerms } from '../text/highlight-terms';

export type SearchHitRowProps = { hit: SearchHit; title: string; time: string; term: string };

export const SearchHitRow = ({ hit, title, time, term }: SearchHitRowProps) => (
  <button
    type="button"
    onClick={() => void jumpToMessage(hit.conversation_id, hit.client_msg_id, hit.seq)}
    className="mx-2 block h-[72px] w-[calc(100%-16px)] rounded-lg px-2.5 text-left outline-offset-[-2px] hover:bg-hover"
  >
    <span className="flex items-baseline justify-between gap-3">
      <bdi className="truncate font-medium text-body-sm">{title}</bdi>
      <span className="shrink-0 text-micro text-muted">{time}</span>
    </span>
    <bdi className="mt-0.5 line-clamp-2 text-caption text-muted">
      {highlightTerms(displayLabel(hit.snippet.replace(/\s+/g, ' ')), term).map(({ v, hit: isHit }, at) =>
        isHit ? (
          <mark key={at} className="rounded-xs bg-warning-soft text-foreground">
            {v}
          </mark>
        ) : (
          v
        ),
      )}
    </bdi>
  </button>
);
