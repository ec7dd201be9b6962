// Reads one line of the engine. Whatever is not a message of the protocol is named by what is wrong with it.
import { isRecord } from '../../../shared/base/identifiers';

export type StreamProblem = 'bad_utf8' | 'bad_json' | 'bad_envelope' | 'unknown_id' | 'oversize';
export type EngineMessage =
  | { kind: 'result'; id: number; result: unknown }
  | { kind: 'error'; id: number | null; rpcCode: number; data: unknown }
  | { kind: 'event'; name: string; params: unknown }
  | { kind: 'request'; id: string | number; method: string; params: unknown }
  | { kind: 'problem'; problem: StreamProblem };

const utf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });
const BAD_ENVELOPE: EngineMessage = { kind: 'problem', problem: 'bad_envelope' };

export function parseEngineMessage(line: Buffer): EngineMessage {
  let text: string;
  let message: unknown;
  try {
    text = utf8.decode(line);
  } catch {
    return { kind: 'problem', problem: 'bad_utf8' };
  }
  try {
    message = JSON.parse(text);
  } catch {
    return { kind: 'problem', problem: 'bad_json' };
  }
  if (!isRecord(message) || message['jsonrpc'] !== '2.0') return BAD_ENVELOPE;
  return 'method' in message ? parseCall(message) : parseAnswer(message);
}

function parseCall(message: Record<string, unknown>): EngineMessage {
  const { id, method, params = {} } = message;
  if (typeof method !== 'string' || 'result' in message || 'error' in message) return BAD_ENVELOPE;
  if (typeof params !== 'object') return BAD_ENVELOPE;
  if (!('id' in message)) return { kind: 'event', name: method, params: params ?? {} };
  const isId = typeof id === 'string' || (typeof id === 'number' && Number.isFinite(id));
  return isId ? { kind: 'request', id, method, params: params ?? {} } : BAD_ENVELOPE;
}

function parseAnswer(message: Record<string, unknown>): EngineMessage {
  const { id, result, error } = message;
  const isAnswer = 'id' in message && 'result' in message !== 'error' in message;
  if (!isAnswer || (id !== null && !Number.isInteger(id))) return BAD_ENVELOPE;
  if ('result' in message) return id === null ? BAD_ENVELOPE : { kind: 'result', id: id as number, result };
  if (!isRecord(error) || !Number.isInteger(error['code']) || typeof error['message'] !== 'string') return BAD_ENVELOPE;
  return { kind: 'error', id: id as number | null, rpcCode: error['code'] as number, data: error['data'] };
}
