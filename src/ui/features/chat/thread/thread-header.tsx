// The head of an open conversation. It opens the details.
import { ArrowLeft, Lock, PanelRight } from 'lucide-react';
import { memo } from 'react';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { Avatar } from '../pieces/avatar';
import { CheckedName, spokenRiskSuffix } from '../pieces/checked-name';
import { toggleDetails, useDetailsShown } from '../stage/pane-width';

export type ThreadHeaderProps = {
  isGroup: boolean;
  /** As its owner wrote it; `title` may stand in a text. */
  rawTitle: string;
  title: string;
  ring: string;
  memberCount: number;
  username: string | null;
  typing: string;
  single: boolean;
  onBack: () => void;
};

export const ThreadHeader = memo(function ThreadHeader(props: ThreadHeaderProps) {
  const { isGroup, rawTitle, title, ring, memberCount, username, typing, single, onBack } = props;
  const translator = useHvChatTranslator();
  const { t, tp } = translator;
  const areDetailsShown = useDetailsShown();
  const facts = [isGroup && tp('thread.members', memberCount), !isGroup && username && `@${username}`].filter(Boolean);
  return (
    <header className="flex h-15 shrink-0 items-center gap-1.5 border-line border-b pr-3 pl-2">
      {single && (
        <Button variant="ghost" size="icon" aria-label={t('thread.back')} onClick={onBack}>
          <ArrowLeft aria-hidden />
        </Button>
      )}
      <button
        type="button"
        aria-label={t('thread.openDetails', { name: title }) + spokenRiskSuffix(translator, rawTitle)}
        onClick={toggleDetails}
        className="flex min-w-0 flex-1 items-center gap-3 rounded-lg px-2 py-1 text-left hover:bg-hover"
      >
        <Avatar name={title} ring={ring} size={40} group={isGroup} />
        <span className="min-w-0">
          <span className="flex items-center font-semibold text-body">
            <CheckedName name={rawTitle} className="truncate" />
          </span>
          <span className="flex items-center gap-1.5 truncate text-caption text-muted">
            <Lock aria-hidden className="size-3 shrink-0" />
            {[t('thread.encrypted'), ...facts].join(' · ')}
            {typing && <span className="truncate text-accent-text">{typing}</span>}
          </span>
        </span>
      </button>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('thread.details')}
        aria-pressed={areDetailsShown}
        onClick={toggleDetails}
      >
        <PanelRight aria-hidden />
      </Button>
    </header>
  );
});
