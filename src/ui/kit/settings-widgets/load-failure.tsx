// Says that something on a settings page could not be read, and offers to try again.

import { useTranslator } from '../../texts/ui-translator';
import { Button } from '../controls/button';
import { Callout } from '../controls/callout';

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
