// Lets a test in the same process make the server misbehave over HTTP. No route leads here.
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Unsubscribe } from '../../shared/base/event';
import { Refusal, type RefusalExtras } from './refusal';

export type Misdeed =
  | ({ status: number; code?: string } & RefusalExtras)
  /** The request is taken and never answered. */
  | 'silence'
  /** The request is carried out, but its answer never arrives. */
  | 'lose_answer'
  | ((request: IncomingMessage, response: ServerResponse) => void);

export function createMischief() {
  const rules = new Set<{ path: string | RegExp; misdeed: Misdeed; left: number }>();

  return Object.freeze({
    /** Holds for the hub's upgrade at `/v1/device/ws` too. The answer ends it. */
    answer(path: string | RegExp, misdeed: Misdeed, times = Number.POSITIVE_INFINITY): Unsubscribe {
      const rule = { path, misdeed, left: times };
      rules.add(rule);
      return () => void rules.delete(rule);
    },
    /** True when the request must go no further. */
    intercept(path: string, request: IncomingMessage, response: ServerResponse): boolean {
      const rule = [...rules].find((rule) => (rule.path instanceof RegExp ? rule.path.test(path) : rule.path === path));
      if (!rule) return false;
      if (--rule.left <= 0) rules.delete(rule);

      const { misdeed } = rule;
      if (misdeed === 'lose_answer') {
        response.write = response.end = (() => request.socket.destroy()) as never;
        return false;
      }
      if (typeof misdeed === 'function') misdeed(request, response);
      else if (misdeed !== 'silence') {
        const { status, headers, body } = new Refusal(misdeed.status, misdeed.code ?? 'refused', 'Refused.', misdeed);
        response.writeHead(status, headers).end(body);
      }
      return true;
    },
  });
}
