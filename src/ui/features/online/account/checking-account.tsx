// The line that stands in while the core has not told the account's state.
import { cn } from '../../../kit/controls/class-names';
import { Spinner } from '../../../kit/controls/spinner';
import { useAccountTranslator } from '../../../texts/ui-translator';

export function CheckingAccount({ className }: { className?: string }) {
  const { t } = useAccountTranslator();
  return (
    <p role="status" className={cn('flex items-center gap-2 text-body-sm text-muted', className)}>
      <Spinner />
      {t('gate.checking')}
    </p>
  );
}
