// Says that something on a settings page could not be read, and offers to try again.
import { Button } from '../../kit/controls/button';
import { Callout } from '../../kit/controls/callout';
import { useTranslator } from '../../texts/ui-translator';

export function LoadFailure({ title, retry }: { title: string; retry: () => Promise<void> }) {
  const { t } = useTranslator();
  return (
    <Callout
      tone="danger"
      live
      title={title}
      action={
        <Button size="sm" onClick={() => void retry()}>
          {t('common.retry')}
        </Button>
      }
    />
  );
}
