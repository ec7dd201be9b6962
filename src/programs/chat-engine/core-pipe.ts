// The engine's end of the pipes to the core: JSON-RPC 2.0, one object a line.
import type { Readable, Writable } from 'node:stream';
import { attempt } from '../../shared/base/attempt';
import { isRecord } from '../../shared/base/identifiers';
import { HVCHAT_LIMITS } from '../../shared/chat/chat-limits';
import type { HvChatTokenScope } from '../../shared/chat/chat-records';
import {
  failureFromRpcError,
  HVCHAT_ERROR_CODES,
  type HvChatErrorName,
  RPC_METHOD_NOT_FOUND,
} from '../../shared/chat/chat-result';
import {
  type EngineEventName,
  type EngineEventParams,
  type EngineMethod,
  HVCHAT_ENGINE_PARAMS,
} from '../../shared/chat/engine-protocol';
import { EngineError } from './engine-error';

export type CorePipeDeps = {
  input: Readable;
  output: Writable;
  answer: (method: EngineMethod, params: unknown) => unknown;
  onEnd: () => void;
  onFault: (error: unknown) => void;
};
export type Emit = <Name extends EngineEventName>(name: Name, params: EngineEventParams<Name>) => void;
export type CorePipe = Readonly<{ emit: Emit; getToken: (scope: HvChatTokenScope) => Promise<string> }>;

const PARSE_ERROR = { code: -32_700, message: 'parse_error' };
const INTERNAL_ERROR = { code: -32_603, message: 'internal' };

const asRpcError = ({ kind, data }: EngineError) => ({ code: HVCHAT_ERROR_CODES[kind], message: kind, data });

function asEngineError(error: unknown) {
  const failure = isRecord(error) ? failureFromRpcError(Number(error.code), error.data) : null;
  if (!failure || failure.error === 'internal') return new EngineError('not_connected');
  return new EngineError(failure.error as HvChatErrorName, {
    detail: failure.detail,
    retry_after_ms: failure.retryAfterMs,
  });
}

export function openCorePipe({ input, output, answer, onEnd, onFault }: CorePipeDeps): CorePipe {
  const tokenWishes = new Map<unknown, (response: Record<string, unknown>) => void>();
  let lastId = 0;
  let unfinishedLine = '';

  /** A longer line would make the core kill the engine. */
  function write(message: object) {
    const line = JSON.stringify({ jsonrpc: '2.0', ...message });
    const fits = Buffer.byteLength(line) <= HVCHAT_LIMITS.lineMaxBytes;
    if (fits) output.write(`${line}\n`);
    return fits;
  }

  async function serve({ id = null, method, params }: Record<string, unknown>) {
    if (!Object.hasOwn(HVCHAT_ENGINE_PARAMS, String(method))) {
      return void write({ id, error: { code: RPC_METHOD_NOT_FOUND, message: 'method_not_found' } });
    }
    try {
      const result = (await answer(method as EngineMethod, params ?? {})) ?? {};
      if (!write({ id, result })) throw new EngineError('too_large');
    } catch (error) {
      write({ id, error: error instanceof EngineError ? asRpcError(error) : INTERNAL_ERROR });
      if (!(error instanceof EngineError)) onFault(error);
    }
  }

  function take(line: string) {
    const message: unknown = attempt(
      () => JSON.parse(line),
      () => null,
    );
    if (!isRecord(message)) write({ id: null, error: PARSE_ERROR });
    else if ('method' in message) void serve(message);
    else tokenWishes.get(message.id)?.(message);
  }

  // Only a line feed ends a line; `readline` knows more line ends than that.
  input.setEncoding('utf8').on('data', (chunk: string) => {
    const lines = (unfinishedLine + chunk).split('\n');
    unfinishedLine = lines.pop()!;
    for (const line of lines) take(line);
  });
  input.once('end', onEnd);
  output.once('error', onEnd);

  return Object.freeze<CorePipe>({
    emit: (method, params) => void write({ method, params }),
    getToken: (scope) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        tokenWishes.set(id, ({ result, error }) => {
          tokenWishes.delete(id);
          if (isRecord(result) && typeof result.token === 'string') resolve(result.token);
          else reject(asEngineError(error));
        });
        write({ id, method: 'token.get', params: { scope } });
      }),
  });
}
