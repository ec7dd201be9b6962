// Leads to the page of the portal that a notice is about.
import { ExternalLink } from 'lucide-react';
import { portalSection } from '../../../logic/formatters/portal-section';
import { useAccountTranslator } from '../../../texts/ui-translator';
import { PortalButton } from './portal-button';

export function OpenNoticeButton({ path }: { path: string | null }) {
  const { t } = useAccountTranslator();
  return (
    <PortalButton page={portalSection(path)} size="xs">
      {t('notice.open')}
      <ExternalLink aria-hidden />
    </PortalButton>
  );
}
