import { expect, test } from 'vitest';
import type { Headers, RequestFacts, RequestFilter, Session } from '../../../../host/api';
import { nullLogger } from '../../../base/logging/logger';
import { createWebRequestMux } from './request-mux';

type Stage = 'beforeRequest' | 'beforeSendHeaders' | 'headersReceived';
type Handler = (question: unknown) => unknown;

function setup() {
  const installed: Partial<Record<Stage, Handler | null>> = {};
  const filters: Array<RequestFilter | undefined> = [];
  const take = (stage: Stage) => (handler: unknown, filter?: RequestFilter) => {
    installed[stage] = handler as Handler | null;
    filters.push(filter);
  };
  const session = {
    beforeRequest: take('beforeRequest'),
    beforeSendHeaders: take('beforeSendHeaders'),
    headersReceived: take('headersReceived'),
  } as Pick<Session, Stage>;
  const mux = createWebRequestMux(session, nullLogger, () => 0);
  const request = { url: 'https://a.example/' } as RequestFacts;
  return {
    mux,
    installed,
    filters,
    ask: () => installed.beforeRequest?.(request),
    send: (headers: Headers) => installed.beforeSendHeaders?.({ ...request, headers }),
  };
}

test('stands at a stage only while a feature needs it, and removes exactly one handler at a time', () => {
  const { mux, installed } = setup();
  const endFirst = mux.onBeforeRequest('privacy', () => {});
  mux.onBeforeRequest('privacy', () => {});
  endFirst();
  endFirst();
  expect(mux.handlerNames().beforeRequest).toEqual(['privacy']);
  expect(installed.beforeRequest).toBeTypeOf('function');
  const { mux: other, installed: none } = setup();
  other.onHeadersReceived('x', () => {})();
  expect(none.headersReceived).toBeNull();
});

test('a filter holds only for a feature that is alone, and is replaced without a gap', () => {
  const { mux, installed, filters } = setup();
  const [first, second]: RequestFilter[] = [
    { code: '1', data: [] },
    { code: '2', data: [] },
  ];
  const endFirst = mux.onBeforeRequest('privacy', () => {}, first);
  const endSecond = mux.onBeforeRequest('privacy', () => {}, second);
  endFirst();
  expect(installed.beforeRequest).toBeTypeOf('function');
  const endOther = mux.onBeforeRequest('other', () => {});
  endOther();
  endSecond();
  expect(filters).toEqual([first, undefined, second, undefined, second, undefined]);
});

test('the first feature that cancels or redirects decides; failures and odd answers count for nothing', () => {
  const { mux, ask } = setup();
  mux.onBeforeRequest('broken', () => {
    throw new Error('no');
  });
  mux.onBeforeRequest('odd', () => ({ cancel: 1, redirectUrl: '' }) as never);
  expect(ask()).toEqual({});
  mux.onBeforeRequest('redirects', () => ({ redirectURL: 'https://b.example/' }));
  mux.onBeforeRequest('cancels', () => ({ cancel: true }));
  expect(ask()).toEqual({ redirectUrl: 'https://b.example/' });
});

test('each feature sees the headers as the one before left them', () => {
  const { mux, send } = setup();
  expect(send([['Accept', '*/*']])).toBeUndefined();
  mux.onBeforeSendHeaders('language', (_, headers) => ({ headers: [...headers, ['Accept-Language', 'id']] }));
  mux.onBeforeSendHeaders('strip', (_, headers) => ({ headers: headers.filter(([name]) => name !== 'Accept') }));
  expect(send([['Accept', '*/*']])).toEqual({ headers: [['Accept-Language', 'id']] });
  mux.onBeforeSendHeaders('block', () => ({ cancel: true }));
  expect(send([])).toEqual({ cancel: true });
});
