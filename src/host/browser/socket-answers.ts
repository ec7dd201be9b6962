// Answers the shell page, which stands still until it knows what becomes of a view's WebSocket.
import type { ReportError } from '../events';
import { SOCKET_QUESTIONS, type SocketAnswer, type SocketAsked } from '../in-page/socket-questions';
import type { ProtocolTarget } from './protocol';

export function answerSockets(
  shell: ProtocolTarget,
  decide: (asked: SocketAsked) => Promise<SocketAnswer>,
  report: ReportError,
) {
  shell.on('Fetch.requestPaused', async ({ requestId, request }) => {
    try {
      const question = decodeURIComponent(request.url.slice(SOCKET_QUESTIONS.length));
      const answer = await decide(JSON.parse(question) as SocketAsked);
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
  shell.send('Fetch.enable', { patterns: [{ urlPattern: `${SOCKET_QUESTIONS}*` }] });
}
