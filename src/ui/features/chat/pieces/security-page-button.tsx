// The button that opens the account's security page, with what there is to say about it.
import { ExternalLink } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useSecurityHint } from './use-security-page';

export function SecurityPageButton() {
  const { t } = useHvChatTranslator();
  const { open, busy, hint, describedBy, note } = useSecurityHint();
  return (
    <>
      {hint}
      <div>
        <Button size="sm" disabled={busy} aria-describedby={describedBy} onClick={open}>
          {t('settings.openSecurity')}
          <ExternalLink aria-hidden />
        </Button>
      </div>
      {note}
    </>
  );
}
