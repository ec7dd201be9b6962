// The chat is on its way.
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { BrandRibbon } from '../pieces/brand-ribbon';

export function StartingScreen() {
  const { t } = useHvChatTranslator();
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-5">
      <BrandRibbon size={72} className="animate-pulse" />
      <p role="status" className="text-body-sm text-muted">
        {t('starting')}
      </p>
    </div>
  );
}
