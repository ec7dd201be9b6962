// One download with what can be done about it.
import { FolderOpen, X } from 'lucide-react';
import type { DownloadItem } from '../../../../shared/services/download-item';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { ProgressBar } from '../../../kit/controls/progress-bar';
import { Tooltip } from '../../../kit/controls/tooltip';
import { downloadAction } from '../../../logic/actions/core-requests';
import { downloadKind, downloadProgressRatio, isDownloadActive } from '../../../logic/formatters/downloads';
import { middleEllipsis } from '../../../logic/formatters/short-texts';
import { useAppStore } from '../../../state/store/app-store';
import { useNow } from '../../../texts/clocks';
import { useTranslator } from '../../../texts/ui-translator';
import { downloadDetailText, downloadStateText } from './download-texts';
import { KindTile } from './kind-tile';

/**
 * Passed to middleEllipsis as the limit for the visible name. The full file name stays in the
 * labels of the progress bar and the icon buttons.
 */
const MAX_NAME_LENGTH = 44;

/**
 * The state picks the controls. A completed download has a name that opens it and a folder button,
 * an active one has a progress bar and a cancel button, and a cancelled or interrupted one has
 * neither.
 */
export function DownloadRow({ item }: { item: DownloadItem }) {
  const translator = useTranslator();
  const { t } = translator;
  const now = useNow();
  // A null serviceId, or a service that is no longer in the store, finds nothing. The name is then
  // undefined, which downloadDetailText accepts as an unknown source.
  const serviceName = useAppStore(({ services }) => services.find(({ id }) => id === item.serviceId)?.name);
  const { id, filename, state, savePath } = item;
  const kind = downloadKind(filename);
  // Either sign is enough: the kind found from the file name, or the flag on the item. Comparing
  // with true turns a missing flag into false. A file of kind 'pdf' with dangerous set keeps its
  // pdf picture but gets the shield badge, in any state; the written warning appears only once it
  // is completed.
  const isProgram = kind === 'exec' || item.dangerous === true;
  const isActive = isDownloadActive(item);
  // Both states get a pale tile and a struck-through name, but only 'interrupted' turns the state
  // text to the danger colour. A cancelled one with the reason 'not_visible' gets the warning
  // colour instead.
  const isLost = state === 'cancelled' || state === 'interrupted';
  const name = middleEllipsis(filename, MAX_NAME_LENGTH);
  const stateText = downloadStateText(translator, item);
  // An empty string means that neither source nor end is known, and the line is then left out
  // altogether.
  const detail = downloadDetailText(translator, item, serviceName, now);

  return (
    <li className="flex items-start gap-3 rounded-md px-2 py-2.5 hover:bg-hover" data-state={state}>
      <KindTile kind={kind} isProgram={isProgram} isPale={isLost} />
      <div className="min-w-0 flex-1">
        {state === 'completed' ? (
          <button
            type="button"
            title={savePath ? t('downloads.savedAt', { path: savePath }) : filename}
            onClick={() => void downloadAction('open', id)}
            className="wrap-anywhere text-left font-medium text-body-sm underline-offset-3 hover:underline"
          >
            {name}
          </button>
        ) : (
          <p
            title={filename}
            className={cn('wrap-anywhere font-medium text-body-sm', isLost && 'text-muted line-through')}
          >
            {name}
          </p>
        )}
        {isActive && (
          <ProgressBar
            // Without a known size the bar moves on its own, which a paused download must not.
            value={downloadProgressRatio(item) ?? (state === 'paused' ? 0 : null)}
            label={filename}
            tone={state === 'paused' ? 'muted' : 'accent'}
            className="my-1.5 h-1"
          />
        )}
        <p
          title={stateText}
          className={cn(
            'truncate text-caption text-muted',
            state === 'interrupted' && 'text-danger',
            item.cancelReason === 'not_visible' && 'text-warning',
          )}
        >
          {stateText}
        </p>
        {detail && <p className="truncate text-caption text-subtle">{detail}</p>}
        {isProgram && state === 'completed' && (
          <p className="mt-0.5 text-caption text-warning">{t('downloads.executable')}</p>
        )}
      </div>
      {state === 'completed' && (
        <Tooltip content={t('downloads.showInFolder')} side="left">
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={`${t('downloads.showInFolder')} ${filename}`}
            onClick={() => void downloadAction('showInFolder', id)}
          >
            <FolderOpen aria-hidden />
          </Button>
        </Tooltip>
      )}
      {isActive && (
        <Tooltip content={t('downloads.cancel')} side="left">
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={`${t('downloads.cancel')} ${filename}`}
            onClick={() => void downloadAction('cancel', id)}
          >
            <X aria-hidden />
          </Button>
        </Tooltip>
      )}
    </li>
  );
}
