// While a remote viewer controls the service, the page's dialogs are not opened but reported; the viewer hears of them.
import { isRecord } from '../../shared/base/identifiers';
import {
  LIVE_VIEW_DIALOG_EVENT,
  LIVE_VIEW_DIALOG_KINDS,
  LIVE_VIEW_DIALOG_TEXT_MAX,
  type LiveViewDialog,
} from '../../shared/services/page-messages';
import type { Core } from '../first-script/core';
import { createRateLimit } from '../first-script/rate-limit';

const MAX_DETAIL_CHARS = 2_048;
const DIALOGS_PER_SECOND = 5;

export function parseLiveViewDialog(detail: unknown): LiveViewDialog | null {
  if (typeof detail !== 'string' || detail.length > MAX_DETAIL_CHARS) return null;
  try {
    const dialog: unknown = JSON.parse(detail);
    if (!isRecord(dialog)) return null;
    const kind = LIVE_VIEW_DIALOG_KINDS.find((known) => known === dialog['kind']);
    const text = typeof dialog['text'] === 'string' ? dialog['text'].slice(0, LIVE_VIEW_DIALOG_TEXT_MAX) : '';
    return kind ? { kind, text } : null;
  } catch {
    return null;
  }
}

export function forwardLiveViewDialogs(core: Pick<Core, 'send'>) {
  const maySend = createRateLimit(DIALOGS_PER_SECOND, 1_000);
  window.addEventListener(LIVE_VIEW_DIALOG_EVENT, (event) => {
    const dialog = parseLiveViewDialog((event as CustomEvent).detail);
    if (dialog && maySend()) core.send('svc:liveViewDialog', [dialog]);
  });
}
