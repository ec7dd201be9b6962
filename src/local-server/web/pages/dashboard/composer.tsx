// Where a message is written. The text stays until the desktop has said that it left.
import { SendHorizontal } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import type { MessageSendResult } from '../../../../shared/assistant/command-results';
import { Button } from '../../../../ui/kit/controls/button';
import { cn } from '../../../../ui/kit/controls/class-names';
import { Spinner } from '../../../../ui/kit/controls/spinner';
import { FIELD_CLASS } from '../../../../ui/kit/controls/text-input';
import { RefusalNote } from '../parts/refusal-note';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';

export type Sent = Pick<MessageSendResult, 'status' | 'text_changed'>;

export type ComposerProps = {
  send: (text: string) => Promise<Sent>;
  /** A team's owner may change it while somebody writes. */
  canSend: boolean;
  /** Under this name the text outlives the field, and a load of the page. */
  draftKey: string;
  /** What stands here unsent, for whoever outlives this field. */
  unsent: RefObject<string>;
};

export function Composer({ send: deliver, canSend, draftKey, unsent }: ComposerProps) {
  const [text, setText] = useState(() => sessionStorage.getItem(draftKey) ?? '');
  const [sent, setSent] = useState<Sent | null>(null);
  const { run, isBusy, isDone, refused } = useAction();
  const words = texts.dashboard;

  useEffect(() => {
    const left = isBusy ? '' : text; // what is on its way is not to be sent again
    unsent.current = left.trim();
    sessionStorage.setItem(draftKey, left);
  }, [draftKey, unsent, text, isBusy]);

  const isForbidden = !canSend && !isBusy && !refused?.maybeSent;

  function send() {
    if (isBusy || !canSend || !text.trim()) return;
    void run(async () => {
      try {
        setSent(await deliver(text));
        setText('');
      } catch (error) {
        sessionStorage.setItem(draftKey, text); // the person may be in another chat by now
        throw error;
      }
    });
  }

  if (!canSend && !text) return <p className="border-line border-t p-3 text-muted">{texts.team.readOnly}</p>;
  return (
    <div className="flex flex-col gap-2 border-line border-t p-3">
      {isForbidden ? <p role="alert">{texts.team.notSent}</p> : <RefusalNote refused={refused} />}
      {isDone && sent?.status === 'pending' && <output className="text-caption text-muted">{words.pending}</output>}
      {isDone && sent?.text_changed && <output className="text-caption text-muted">{words.textChanged}</output>}
      <div className="flex items-end gap-2">
        <textarea
          dir="auto"
          aria-label={words.message}
          placeholder={words.message}
          rows={1}
          maxLength={4_096}
          value={text}
          readOnly={isBusy || !canSend}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
            event.preventDefault();
            send();
          }}
          className={cn(FIELD_CLASS, 'field-sizing-content max-h-40 min-h-9 min-w-0 flex-1 resize-none px-3 py-[7px]')}
        />
        <Button variant="primary" aria-disabled={isBusy || !canSend || !text.trim()} onClick={send}>
          {isBusy ? <Spinner /> : <SendHorizontal />}
          {words.send}
        </Button>
      </div>
    </div>
  );
}
