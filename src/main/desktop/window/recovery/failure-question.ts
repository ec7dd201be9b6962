// The question that the user gets when the UI page does not come back by itself. Only one is open at a time. While the
// privacy screen is on, it does not name the application.
import type { Dialogs, Window } from '../../../../host/api';
import type { Lang } from '../../../../shared/base/language';
import type { Logger } from '../../../base/logging/log';
import { t } from '../../../base/texts/texts';

export type FailureKind = 'crash' | 'hang';
export type FailureAnswer = 'reload' | 'quit' | 'wait';

export type FailureQuestionDeps = {
  window: Window;
  dialogs: Pick<Dialogs, 'messageBox'>;
  log: Logger;
  lang: () => Lang;
  isPrivacyActive: () => boolean;
  /** What the window calls itself while the privacy screen is on. */
  neutralTitle: () => string;
};

export function createFailureQuestion(deps: FailureQuestionDeps) {
  let open: AbortController | null = null;

  /** Null when it was closed without an answer, could not be shown, or another question is open. */
  async function ask(kind: FailureKind): Promise<FailureAnswer | null> {
    if (open) return null;
    const own = new AbortController();
    open = own;
    try {
      const { texts, answers } = describe(kind);
      const box = { type: 'warning', defaultButton: 0, plainButtons: true, signal: own.signal, ...texts } as const;
      const parent = deps.window.isVisible ? deps.window : undefined;
      const answer = await deps.dialogs.messageBox(box, parent);
      return answer === null || own.signal.aborted ? null : (answers[answer.button] ?? null);
    } catch (err) {
      deps.log.error('dialog kegagalan antarmuka tidak bisa ditampilkan', { kind, err });
      return null;
    } finally {
      if (open === own) open = null;
    }
  }

  function describe(kind: FailureKind) {
    const lang = deps.lang();
    const isNeutral = isPrivate();
    const isCrash = kind === 'crash';
    const title = t(lang, isCrash ? 'uiFailure.title' : 'uiHang.title');
    const neutralTitle = t(lang, isCrash ? 'uiFailure.neutralTitle' : 'uiHang.neutralTitle');
    const detail = isNeutral
      ? t(lang, isCrash ? 'uiFailure.neutralBody' : 'uiHang.neutralBody')
      : t(lang, isCrash ? 'uiFailure.body' : 'uiHang.body');
    const buttons = isCrash
      ? [t(lang, 'uiFailure.reload'), t(lang, 'uiFailure.quit')]
      : [t(lang, 'uiHang.reload'), t(lang, 'uiHang.wait')];
    const answers: readonly FailureAnswer[] = isCrash ? ['reload', 'quit'] : ['reload', 'wait'];
    return {
      texts: {
        title: isNeutral ? deps.neutralTitle() : title,
        message: isNeutral ? neutralTitle : title,
        detail,
        buttons,
        cancelButton: isCrash ? 0 : 1, // Escape never quits
      },
      answers,
    };
  }

  function isPrivate(): boolean {
    try {
      return deps.isPrivacyActive();
    } catch {
      return true;
    }
  }

  return Object.freeze({
    ask,
    /** Closes it without an answer. */
    dismiss() {
      open?.abort();
      open = null;
    },
  });
}
