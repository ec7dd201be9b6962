// Asks the host about each WebSocket of a view, which the browser's control connection does not show in time.
// The browser wants the answer within the event, so the shell page stands still for it: some milliseconds a socket.
export type SocketAsked = { view: number; url: string; headers: Array<[name: string, value: string]> };
export type SocketAnswer = { cancel?: boolean; headers?: ReadonlyArray<readonly [name: string, value: string]> };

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
    const answer = JSON.parse(prompt(JSON.stringify(asked)) || '{}') as SocketAnswer;
    if (answer.cancel) event.preventDefault();
    else if (answer.headers)
      (event as HeadersEvent).setRequestHeaders(new Headers(answer.headers.map(([...pair]) => pair)));
  });
}
