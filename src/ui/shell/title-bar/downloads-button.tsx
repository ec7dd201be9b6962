// Opens the downloads and shows how far those under way have come.
import { Download } from 'lucide-react';
import { ProgressRing } from '../../kit/controls/progress-ring';
import { toggleDownloads, useIsDialogOpen } from '../../logic/dialogs/dialog-store';
import { downloadProgressTotal } from '../../logic/formatters/downloads';
import type { AppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { TitleBarButton } from './title-bar-button';

const hasUnseen = ({ downloads, downloadsSeenAt }: AppState) =>
  downloads.some(
    ({ state, finishedAt }) => state === 'completed' && finishedAt !== null && Date.parse(finishedAt) > downloadsSeenAt,
  );

export function DownloadsButton() {
  const { t, tp } = useTranslator();
  const { active, ratio } = downloadProgressTotal(useAppStore((state) => state.downloads));
  const isMarked = useAppStore(hasUnseen) && active === 0;
  const isOpen = useIsDialogOpen('downloads');
  const parts = [t('downloads.button'), ...(active > 0 ? [tp('downloads.buttonActive', active)] : [])];
  return (
    <TitleBarButton
      label={parts.join(' · ')}
      shortcut="downloads"
      hasTip={!isOpen}
      aria-expanded={isOpen}
      aria-haspopup="dialog"
      data-testid="downloads-button"
      data-active={active > 0 || undefined}
      onClick={toggleDownloads}
      className="aria-expanded:bg-pressed aria-expanded:text-foreground"
    >
      {active > 0 ? (
        <>
          <ProgressRing value={ratio} size={18} stroke={2} />
          <Download aria-hidden strokeWidth={2.6} className="absolute size-2.5" />
        </>
      ) : (
        <Download aria-hidden className="size-4" />
      )}
      {isMarked && <span className="absolute top-0.5 right-1 size-[7px] rounded-full bg-accent ring-2 ring-frame" />}
    </TitleBarButton>
  );
}
