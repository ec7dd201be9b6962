// Answers the shell page, which stands still until it knows what becomes of a view's request or WebSocket.
import type { ReportError } from '../../events';
import { SHELL_QUESTIONS } from '../../in-page/ask-host';
import type { RequestAnswer, RequestAsked } from '../../in-page/request-questions';
import type { SocketAnswer, SocketAsked } from '../../in-page/socket-questions';
import type { ProtocolTarget } from '../protocol/protocol';

export type ShellQuestion = SocketAsked | RequestAsked;

export function answerShell(
  shell: ProtocolTarget,
  decide: (asked: ShellQuestion) => Promise<SocketAnswer | RequestAnswer>,
  report: ReportError,
) {
  shell.on('Fetch.requestPaused', async ({ requestId, request }) => {
    try {
      const question = decodeURIComponent(request.url.slice(SHELL_QUESTIONS.length));
      const answer = await decide(JSON.parse(question) as ShellQuestion);
      shell.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: [{ name: 'Access-Control-Allow-Origin', value: '*' }],
        body: Buffer.from(JSON.stringify(answer)).toString('base64'),
      });
    } catch (error) {
      shell.send('Fetch.failRequest', { requestId, errorReason: 'Failed' });
      report(error);
    }
  });
  shell.send('Fetch.enable', { patterns: [{ urlPattern: `${SHELL_QUESTIONS}*` }] });
}
