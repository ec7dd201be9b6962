// What the dialog shows while an account is added: it follows the core's flow and its own request.
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatAddFailure, HvChatAddFlowState, HvChatAddLogin } from '../../../../shared/chat/hvchat-state';
import type { ChatTranslator } from '../../../texts/chat/chat-translator';
import { accountErrorText, addErrorText, type ErrorFacts } from './account-requests';

/** Trying again would end the same way. */
const FINAL_ADD_FAILURES: readonly HvChatAddFailure[] = ['limit', 'no_primary', 'no_keyring'];

export type AddFacts = {
  readonly flow: HvChatAddFlowState | null;
  /** The user has pressed "Continue", or the flow ran already. */
  readonly isStarted: boolean;
  /** The flow has ended, and not by a failure. */
  readonly isFinished: boolean;
  readonly startFailure: HvChatFailure | null;
  /** From the answer to the start request: the flow may not have told yet. */
  readonly answered: HvChatAddLogin | null;
};

export type AddView = {
  readonly view: 'intro' | 'starting' | 'code' | 'completing' | 'failed';
  readonly login: HvChatAddLogin | null;
  readonly isOffline: boolean;
  readonly error: string | null;
  readonly canRetry: boolean;
  /** The account still has an old sign-in on this computer. */
  readonly hasOtherLogin: boolean;
};

export function resolveAddView(translator: ChatTranslator, facts: AddFacts, errorFacts: ErrorFacts): AddView {
  const { flow, isStarted, isFinished, startFailure, answered } = facts;
  const failed = flow?.state === 'failed' ? flow.error : null;
  const isEarly = flow === null || flow.state === 'starting';
  const login = flow?.state === 'polling' ? flow.login : isEarly ? answered : null;
  const flowError = failed && addErrorText(translator, failed, errorFacts);
  const error = startFailure ? accountErrorText(translator, startFailure, errorFacts) : flowError;

  function view(): AddView['view'] {
    if (!isStarted) return 'intro';
    if (error) return 'failed';
    if (flow?.state === 'completing' || isFinished) return 'completing';
    return login ? 'code' : 'starting';
  }

  return {
    view: view(),
    login,
    isOffline: flow?.state === 'polling' && flow.offline,
    error,
    canRetry: startFailure !== null || (failed !== null && !FINAL_ADD_FAILURES.includes(failed)),
    hasOtherLogin: (failed ?? startFailure?.detail) === 'other_login',
  };
}

/** What a screen reader hears when the view changes. */
export function addAnnouncement({ t }: ChatTranslator, { view, login, isOffline, error }: AddView): string {
  switch (view) {
    case 'intro':
      return '';
    case 'starting':
      return t('accounts.starting');
    case 'completing':
      return t('accounts.completing');
    case 'failed':
      return error ?? '';
    case 'code': {
      if (isOffline) return t('accounts.offline');
      const ready = t('accounts.announceCode', { code: [...(login?.userCode ?? '')].join(' ') });
      return login?.browserOpened === false ? `${ready} ${t('accounts.browserFailed').replace(/:$/, '.')}` : ready;
    }
  }
}
