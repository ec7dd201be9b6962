// The host's side of in-page/request-questions.ts: answers the shell page while it stands at its breakpoint.
import type { ReportError } from '../events';
import type { RequestAnswer, RequestAsked } from '../in-page/request-questions';
import type { ShellConnection } from './shell-page';

export type HeldRequestsDeps = {
  shell: ShellConnection;
  decide: (asked: RequestAsked) => Promise<RequestAnswer>;
  report: ReportError;
};

export function createHeldRequests({ shell, decide, report }: HeldRequestsDeps) {
  let isListening = false;
  let decision: Promise<RequestAnswer> | null = null;

  function listen() {
    const { target } = shell;
    shell.on('request', (asked: RequestAsked) => {
      decision = decide(asked);
    });
    target?.on('Debugger.paused', async () => {
      const answer = await decision?.catch(report);
      decision = null;
      if (answer?.cancel || answer?.redirectUrl !== undefined) shell.call('answerRequest', answer);
      target.send('Debugger.resume', {});
    });
    target?.send('Debugger.enable', { maxScriptsCacheSize: 0 });
  }

  return Object.freeze({
    /** `partition` is the attribute of the elements, also of those that come later. */
    setAsked(partition: string, isAsked: boolean) {
      if (!isListening) shell.whenThere(listen);
      isListening = true;
      shell.call('askAboutRequests', partition, isAsked);
    },
  });
}
