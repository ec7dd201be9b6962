// A login begins here: the person allows it in their browser.
import { CoreError } from '../../../../shared/base/core-error';
import type { AccountContext } from '../account-context';
import { ERROR_TEXT } from '../account-texts';
import { type AppFacts, clientInfo } from '../api/client-info';
import type { SessionKeeper } from '../session/session-keeper';
import { applyTokens } from '../session/session-record';
import { createDeviceFlow } from './device-flow';
import { nextAfterFailure, startFailureCode } from './poll-step';

export type SignInDeps = {
  app: AppFacts;
  appOrigin: string;
  installId: () => string;
  /** Answers whether it opened. */
  openBrowser: (address: string) => Promise<boolean>;
  sessions: Pick<SessionKeeper, 'get' | 'set'>;
  onSignedIn: () => void;
};

export function createSignIn(context: AccountContext, deps: SignInDeps) {
  const { api, error, setOffline, publish, text, now, log } = context;
  const { app, appOrigin, installId, openBrowser, sessions, onSignedIn } = deps;
  const flow = createDeviceFlow(
    { ...context, log: log.child('device-flow') },
    {
      askForCode: () => api.deviceAuthStart(clientInfo(app), installId()),
      redeem: (deviceCode) => api.deviceAuthToken(deviceCode, installId()),
      judgeStart: startFailureCode,
      judgePoll: nextAfterFailure,
      appOrigin,
      openBrowser,
      onState(next) {
        if (next.name === 'starting') error.clear();
        if (next.name === 'failed') error.record(next.code);
        setOffline(next.name === 'polling' ? next.offline : next.name === 'failed' && next.code === 'offline');
        publish();
      },
      onSuccess(answer) {
        error.clear();
        setOffline(false);
        sessions.set(applyTokens(null, answer, now()));
        log.info('masuk ke akun', { desktopClientId: answer.data.desktop_client_id });
        onSignedIn();
      },
    },
  );

  return Object.freeze({
    isUnderWay: flow.active,
    /** What the person is to allow; null while there is nothing. */
    shownLogin() {
      const state = flow.state();
      return state.name === 'polling' ? state.login : null;
    },
    async start() {
      if (sessions.get()) throw new CoreError('invalid_argument', text('alreadySignedIn'));
      const outcome = await flow.start();
      if (!outcome.ok) throw new CoreError('invalid_argument', text(ERROR_TEXT[outcome.code ?? 'unknown']));
      return outcome.login;
    },
    cancel: flow.cancel,
    dispose: flow.dispose,
  });
}
