// Whether a session only watches, or controls too.
import type { LiveViewMode } from '../../../../../shared/sharing/live-view-vocabulary';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { useLiveViewTranslator } from '../live-view-translator';

/**
 * The mode is also the last part of the text key, so each mode needs a text under history.mode.
 * Only 'control' stands out in colour.
 */
export function ModeBadge({ mode }: { mode: LiveViewMode }) {
  const { t } = useLiveViewTranslator();
  return <StatusBadge tone={mode === 'control' ? 'accent' : 'neutral'}>{t(`history.mode.${mode}`)}</StatusBadge>;
}
