// Asks the host about the requests of a view that can carry a body. Held back at the control connection instead,
// each of them would cross the pipe with all of that body.
//
// The browser wants the answer within the event, so the shell page stops at a breakpoint until the host has put it
// here. A `prompt` would stop it too, but brings a real dialog, which takes the keyboard.
import type { Tell } from './desktop-functions';
import type { InterceptedElement } from './socket-questions';

export type RequestAsked = {
  view: number;
  id: string;
  url: string;
  method: string;
  type: 'xhr' | 'ping';
  initiator: string | null;
};
export type RequestAnswer = { cancel?: boolean; redirectUrl?: string };

type RequestEvent = Event & {
  request: { id: string; url: string; method: string; type: string; initiator?: string };
  redirect(url: string): void;
};

export function createRequestQuestions(tell: Tell) {
  const askedPartitions = new Set<string>();
  const switches = new Map<number, () => void>();
  let given: RequestAnswer = {};

  function ask(question: RequestAsked): RequestAnswer {
    given = {};
    tell('request', question);
    // biome-ignore lint/suspicious/noDebugger: the host answers and lets the page go on
    debugger;
    return given;
  }

  return {
    follow(element: InterceptedElement, view: number, partition: string) {
      let interceptor: EventTarget | undefined;
      function hold(event: Event) {
        const { id, url, method, type, initiator = null } = (event as RequestEvent).request;
        const answer = ask({ view, id, url, method, type: type === 'xmlhttprequest' ? 'xhr' : 'ping', initiator });
        if (answer.cancel) event.preventDefault();
        else if (answer.redirectUrl !== undefined) (event as RequestEvent).redirect(answer.redirectUrl);
      }
      function update() {
        if (!askedPartitions.has(partition)) return interceptor?.removeEventListener('beforerequest', hold);
        interceptor ??= element.request.createWebRequestInterceptor({
          urlPatterns: ['http://*/*', 'https://*/*'],
          resourceTypes: ['xmlhttprequest', 'ping', 'csp-report'],
          blocking: true,
        });
        interceptor.addEventListener('beforerequest', hold);
      }
      switches.set(view, update);
      update();
    },
    forget: (view: number) => void switches.delete(view),
    functions: {
      askAboutRequests(partition: string, isAsked: boolean) {
        if (isAsked) askedPartitions.add(partition);
        else askedPartitions.delete(partition);
        for (const update of switches.values()) update();
      },
      answerRequest(answer: RequestAnswer) {
        given = answer;
      },
    },
  };
}
