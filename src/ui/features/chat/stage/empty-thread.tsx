// Fills the room of the thread while no conversation is open.
import { KeyCaps } from '../../../kit/controls/key-caps';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { BrandRibbon } from '../pieces/brand-ribbon';
import { useHvChatClientStore } from '../store/chat-store';

export function EmptyThread() {
  const { t } = useHvChatTranslator();
  const isFirst = useHvChatClientStore(
    ({ listLoaded, conversations }) => listLoaded && Object.keys(conversations).length === 0,
  );
  const hints = [
    [['↑', '↓'], t('list.keys.move')],
    [['Ctrl', 'F'], t('list.keys.search')],
    [['Ctrl', 'N'], t('list.keys.new')],
  ] as const;
  return (
    <section
      aria-label={t('thread.none.title')}
      className="flex min-w-0 flex-1 flex-col items-center justify-center px-8 text-center"
    >
      <BrandRibbon size={88} />
      <h2 className="mt-5 font-semibold text-title">{t(isFirst ? 'thread.none.emptyTitle' : 'thread.none.title')}</h2>
      <p className="mt-1.5 max-w-96 text-balance text-body-sm text-muted">{t('thread.none.body')}</p>
      <p aria-hidden className="mt-6 flex gap-5 text-caption text-muted">
        {hints.map(([keys, text]) => (
          <span key={text}>
            <KeyCaps keys={keys} /> {text}
          </span>
        ))}
      </p>
    </section>
  );
}
