// Leads to the page of the portal that a notice is about.
import { ExternalLink } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { portalSection } from '../../../logic/formatters/portal-section';
import { useAccountTranslator } from '../../../texts/ui-translator';
import { openAccountPortal } from './account-actions';

export function OpenNoticeButton({ path }: { path: string | null }) {
  const { t } = useAccountTranslator();
  return (
    <Button size="xs" onClick={() => void openAccountPortal(portalSection(path))}>
      {t('notice.open')}
      <ExternalLink aria-hidden />
    </Button>
  );
}
