// The server on this computer has moved, and only the person can tell that to their assistants.
import { Callout } from '../../../kit/controls/callout';
import { CopyButton } from '../../../kit/settings-widgets/copy-button';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

export function MovedNotice() {
  const { t } = useTranslator();
  const movedTo = useAppStore(({ hub }) => hub.movedTo);
  if (!movedTo) return null;
  return (
    <Callout live title={t('settings.ai.movedTitle')} action={<CopyButton text={movedTo} />}>
      {t('settings.ai.movedBody')} <code className="select-all break-all font-mono text-foreground">{movedTo}</code>
    </Callout>
  );
}
