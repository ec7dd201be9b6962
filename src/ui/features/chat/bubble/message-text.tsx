// The text of a message, with its links and mentions. A long one is folded.
import { type MouseEvent, useMemo, useState } from 'react';
import { clipCodePoints } from '../../../../shared/base/cut-text';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { openInBrowser } from '../../../logic/actions/core-requests';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { type ChatMessage, useHvChatClientStore } from '../store/chat-store';
import { type MessageToken, tokenizeMessageText } from '../text/message-tokens';

const FOLD_AFTER = 1_800;

/** The first characters of a text. Its links are whole: they were found before. */
export function foldTokens(tokens: readonly MessageToken[], max: number): MessageToken[] {
  let left = max;
  return tokens.flatMap((token) => {
    if (left <= 0) return [];
    const v = clipCodePoints(token.v, left);
    left = v.length < token.v.length ? 0 : left - v.length;
    return { ...token, v };
  });
}

function Link({ href, text, tabIndex }: { href: string; text: string; tabIndex: number }) {
  function open(event: MouseEvent) {
    event.preventDefault(); // never in this window
    if (event.type === 'click') void openInBrowser(href);
  }
  return (
    <a
      href={href}
      tabIndex={tabIndex}
      onClick={open}
      onAuxClick={open}
      className="text-accent-text underline underline-offset-2"
    >
      {text}
    </a>
  );
}

/** `tabIndex`: its links can be reached by Tab only while the message has the focus. */
export function MessageText({ message, tabIndex, id }: { message: ChatMessage; tabIndex: number; id: string }) {
  const { t } = useHvChatTranslator();
  const [isOpen, setIsOpen] = useState(false);
  const text = message.text ?? '';
  const isLong = text.length > FOLD_AFTER;
  const me = useHvChatClientStore(({ status }) => status.accountId);
  // One text, so that names of others that arrive draw nothing again.
  const names = useHvChatClientStore(({ users }) =>
    message.mentions.map((account) => `${users[account]?.username ?? ''} ${account}`).join('\n'),
  );
  const tokens = useMemo(() => {
    const mentioned = names.split('\n').map((line) => line.split(' ') as [string, string]);
    return tokenizeMessageText(
      text,
      new Map(mentioned.filter(([name]) => name).map(([name, id]) => [name.toLowerCase(), id])),
    );
  }, [text, names]);

  return (
    <>
      <p
        id={id}
        dir="auto"
        className="selectable whitespace-pre-wrap text-body leading-[22px] [overflow-wrap:anywhere]"
      >
        {(isLong && !isOpen ? foldTokens(tokens, FOLD_AFTER) : tokens).map((token, at) => {
          if (token.t === 'link') return <Link key={at} href={token.href} text={token.v} tabIndex={tabIndex} />;
          if (token.t === 'text') return token.v;
          const isMe = token.accountId === me;
          return (
            <span
              key={at}
              data-mention={isMe ? 'self' : 'other'}
              className={cn('rounded-xs font-medium text-accent-text', isMe && 'bg-accent-soft px-0.5')}
            >
              {token.v}
            </span>
          );
        })}
        {isLong && !isOpen && '…'}
      </p>
      {isLong && (
        <Button variant="link" size="xs" tabIndex={tabIndex} onClick={() => setIsOpen(!isOpen)}>
          {t(isOpen ? 'msg.showLess' : 'msg.showAll')}
        </Button>
      )}
    </>
  );
}
