// The line below the field: from which account the message goes out, and which keys do what.
import { cn } from '../../../kit/controls/class-names';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { AccountMonogram, AccountRoleTag, useDialogAccount } from '../pieces/account-marks';
import { hasLabelRisk, LabelInText, RiskBadge } from '../pieces/checked-name';

const KeyHint = ({ keys, text, className }: { keys: readonly string[]; text: string; className?: string }) => (
  <span aria-hidden className={className}>
    <KeyCaps keys={keys} /> {text}
  </span>
);

export function ComposerHints({ isTooLong }: { isTooLong: boolean }) {
  const { t } = useHvChatTranslator();
  const account = useDialogAccount();
  return (
    <div
      className={cn(
        'flex items-center gap-4 px-2 pt-1.5 text-micro text-muted',
        !isTooLong && '[@media(max-height:619px)]:hidden',
      )}
    >
      {account && (
        <span aria-hidden className="flex min-w-0 items-center gap-1.5">
          <AccountMonogram account={account} size={16} />
          <span className="truncate">
            <LabelInText text={(label) => t('accounts.sendAs', { label })} label={account.label} />
          </span>
          <AccountRoleTag account={account} />
          {hasLabelRisk(account.label) && <RiskBadge compact />}
        </span>
      )}
      {isTooLong ? (
        <p role="alert" className="text-caption text-danger">
          {t('composer.tooLong')}
        </p>
      ) : (
        <>
          <KeyHint keys={['Enter']} text={t('composer.hintSend')} />
          <KeyHint keys={['Shift', 'Enter']} text={t('composer.hintLine')} />
          <KeyHint keys={['↑']} text={t('composer.hintEdit')} className="[@media(max-width:859px)]:hidden" />
        </>
      )}
    </div>
  );
}
