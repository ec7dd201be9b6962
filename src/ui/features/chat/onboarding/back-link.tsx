import { ArrowLeft } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

export function BackLink({ onBack }: { onBack: () => void }) {
  const { t } = useHvChatTranslator();
  return (
    <Button variant="ghost" size="sm" className="self-start" onClick={onBack}>
      <ArrowLeft aria-hidden />
      {t('common.back')}
    </Button>
  );
}
