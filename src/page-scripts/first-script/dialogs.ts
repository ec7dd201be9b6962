// Dialogs of the page: the core knows whether a person looks at it, and shows them.

import { shortenText } from '../../shared/base/cut-text';
import {
  type PageDialogKind,
  SERVICE_DIALOG_MESSAGE_MAX,
  type ShownDialogKind,
} from '../../shared/services/page-messages';
import type { Core } from './core';
import type { Guards } from './guards';
import { createRateLimit } from './rate-limit';

const DIALOG_ASK_MAX_PER_SECOND = 20;

export function answerDialogs(guards: Pick<Guards, 'answer'>, core: Pick<Core, 'ask'>) {
  const mayAsk = createRateLimit(DIALOG_ASK_MAX_PER_SECOND, 1_000);
  guards.answer('mayOpenDialog', (kind) => {
    return mayAsk() && core.ask('svc:dialog-allowed', kind ? [kind as PageDialogKind] : []) === true;
  });
  guards.answer('showDialog', (detail) => {
    const [kind, text] = detail as [ShownDialogKind, string];
    return core.ask('svc:dialog-show', [kind, shortenText(text, SERVICE_DIALOG_MESSAGE_MAX)]) === true;
  });
}
