// Asks the host about each WebSocket of a view, which the browser's control connection does not show in time.
// The browser wants the answer within the event, so the shell page stands still for it: some milliseconds a socket.
// It asks with a request, never with a dialog: the window takes no keys while it has one open, in any of its views.
export type SocketAsked = { view: number; url: string; headers: Array<[name: string, value: string]> };
export type SocketAnswer = { cancel?: boolean; headers?: ReadonlyArray<readonly [name: string, value: string]> };

/** The host answers it before it leaves the browser. The question follows in the address: the host reads no bodies. */
export const SOCKET_QUESTIONS = 'https://host.invalid/socket/';

type HeadersEvent = Event & { request: { url: string; headers: Headers }; setRequestHeaders(headers: Headers): void };
export type InterceptedElement = { request: { createWebRequestInterceptor(options: object): EventTarget } };

export function askAboutSockets(element: InterceptedElement, view: number) {
  const interceptor = element.request.createWebRequestInterceptor({
    urlPatterns: ['ws://*/*', 'wss://*/*'],
    blocking: true,
    includeHeaders: 'all',
  });
  interceptor.addEventListener('beforesendheaders', (event) => {
    const { request } = event as HeadersEvent;
    const asked: SocketAsked = { view, url: request.url, headers: [...request.headers] };
    const answer = askHost(asked);
    if (answer.cancel) event.preventDefault();
    else if (answer.headers)
      (event as HeadersEvent).setRequestHeaders(new Headers(answer.headers.map(([...pair]) => pair)));
  });
}

function askHost(asked: SocketAsked): SocketAnswer {
  try {
    const question = new XMLHttpRequest();
    question.open('GET', SOCKET_QUESTIONS + encodeURIComponent(JSON.stringify(asked)), false);
    question.send();
    return JSON.parse(question.responseText) as SocketAnswer;
  } catch {
    return { cancel: true }; // no socket opens unasked
  }
}
