// One service's live chat list, or why there is none.
import { RotateCw } from 'lucide-react';
import { Button } from '../../../../ui/kit/controls/button';
import { Spinner } from '../../../../ui/kit/controls/spinner';
import { TextInput } from '../../../../ui/kit/controls/text-input';
import type { InboxCopy, InventoryService } from '../../contract';
import { RefusalNote } from '../parts/refusal-note';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';
import { command, type Target } from './command';
import { FurtherChats } from './further-chats';
import { ListRow, PANE_HEAD } from './list-row';

export type InboxProps = {
  target: Target;
  service: InventoryService;
  /** A team's member may not, nor ask for more of the list. */
  canReload: boolean;
  inbox: InboxCopy | null;
  chosen?: string;
  onChoose: (chat: string) => void;
};

/** The service counts unread chats that its page does not draw. Muted ones are not counted. */
function countMissing({ unread, unread_unit: unit, chats }: InboxCopy): number {
  const shown = chats.filter((chat) => chat.unread > 0 && !chat.muted).length;
  return unit === 'chats' ? Math.max(0, (unread ?? 0) - shown) : 0;
}

export function Inbox({ target, service, canReload, inbox, chosen, onChoose }: InboxProps) {
  const { run, isBusy, refused } = useAction();
  const words = texts.dashboard;
  const hasChats = service.capabilities.includes('conversation.read');
  const missing = inbox ? countMissing(inbox) : 0;
  const reason = hasChats ? (inbox ? inbox.reason : 'loading') : 'unsupported';

  return (
    <section className="flex min-h-0 min-w-0 flex-col">
      <div className={`${PANE_HEAD} pr-2`}>
        <h2 className="flex-1 truncate font-semibold">{service.name}</h2>
        {canReload && (
          <Button
            variant="ghost"
            size="icon"
            title={words.reload}
            aria-label={words.reload}
            onClick={() => isBusy || run(() => command(target, 'service.reload'))}
          >
            {isBusy ? <Spinner /> : <RotateCw />}
          </Button>
        )}
      </div>
      <div className="flex flex-col gap-2 px-2 pt-2 empty:hidden">
        <RefusalNote refused={refused} />
        {hasChats && (
          <TextInput
            aria-label={words.openChat}
            placeholder={words.openChat}
            maxLength={256}
            onKeyDown={({ key, currentTarget: { value } }) => key === 'Enter' && value.trim() && onChoose(value.trim())}
          />
        )}
      </div>
      {!inbox?.chats.length && missing === 0 && (
        <p className="p-5 text-muted">{reason ? texts.inboxReasons[reason] : words.noChats}</p>
      )}
      <div className="overflow-auto max-lg:max-h-72">
        <ul aria-label={words.chats} className="p-2 empty:hidden">
          {inbox?.chats.map(({ id, chat, preview, time, unread, muted }) => (
            <ListRow
              key={id}
              name={chat}
              detail={preview}
              time={time}
              unread={unread}
              isMuted={muted}
              isChosen={chat === chosen}
              onChoose={() => onChoose(chat)}
            />
          ))}
        </ul>
        <FurtherChats
          target={target}
          missing={missing}
          shown={inbox?.chats.map(({ chat }) => chat) ?? []}
          canAsk={canReload}
          chosen={chosen}
          onChoose={onChoose}
        />
      </div>
    </section>
  );
}
