// The unread chats that the service counts, though its page does not draw them. The desktop looks for them when asked.
import { useEffect, useState } from 'react';
import type { UnreadChat, UnreadListResult } from '../../../../shared/assistant/command-results';
import { Button } from '../../../../ui/kit/controls/button';
import { RefusalNote } from '../parts/refusal-note';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';
import { command, type Target } from './command';
import { ListRow } from './list-row';

export type FurtherChatsProps = {
  target: Target;
  /** So many are unread beside the `shown` ones. */
  missing: number;
  shown: string[];
  /** A team's member may not. */
  canAsk: boolean;
  chosen?: string;
  onChoose: (chat: string) => void;
};

export function FurtherChats({ target, missing, shown, canAsk, chosen, onChoose }: FurtherChatsProps) {
  const { deviceId, account } = target;
  const [isOpen, setIsOpen] = useState(false);
  const [found, setFound] = useState<UnreadChat[]>([]);
  const { run, isBusy, refused } = useAction();
  const words = texts.dashboard;

  // Once opened, it follows the service's count.
  useEffect(() => {
    if (!isOpen || missing === 0) return;
    void run(async () => {
      const { services } = await command<UnreadListResult>({ deviceId, account }, 'unread.list', {
        include_chats: true,
      });
      setFound(services[0]?.chats ?? []);
    });
  }, [isOpen, missing, deviceId, account, run]);

  if (missing === 0) return null;
  const further = found.filter(({ chat }) => !shown.includes(chat));
  return (
    <>
      <ul aria-label={words.furtherChats} className="px-2 empty:hidden">
        {further.map(({ chat, preview, time, unread }, index) => (
          <ListRow
            key={`${index} ${chat}`}
            name={chat}
            detail={preview}
            time={time}
            unread={unread}
            isChosen={chat === chosen}
            onChoose={() => onChoose(chat)}
          />
        ))}
      </ul>
      {further.length < missing && (
        <div className="flex flex-col items-start gap-2 px-5 py-3 text-muted">
          <p>{words.moreUnread(missing - further.length)}</p>
          <RefusalNote refused={refused} />
          {canAsk && !isOpen && (
            <Button size="sm" disabled={isBusy} onClick={() => setIsOpen(true)}>
              {words.showFurther}
            </Button>
          )}
        </div>
      )}
    </>
  );
}
