// Answers a call whose stream broke off, when the client comes back for the rest. Nothing is kept for that: each event of
// the stream carries the call's number and tool as its id, and the client names the last one.
import * as v from 'valibot';
import { describeRefusal } from './refusal-advice';
import { COMMAND_TOOLS } from './tools';

export type StreamedCall = { id: string | number; tool: string };

/** The server is back within a second or two. Some clients try only twice. */
export const COME_BACK_AFTER_MS = 3_000;

const EventId = v.tuple([v.union([v.string(), v.number()]), v.string()]);

export const eventIdOf = ({ id, tool }: StreamedCall) => Buffer.from(JSON.stringify([id, tool])).toString('base64url');

function readEventId(eventId: string): StreamedCall | null {
  const json = v.safeParse(v.pipe(v.string(), v.parseJson(), EventId), Buffer.from(eventId, 'base64url').toString());
  return json.success ? { id: json.output[0], tool: json.output[1] } : null;
}

/** Null for an id that is none of ours. */
export function answerBrokenStream(eventId: string): string | null {
  const call = readEventId(eventId);
  if (!call) return null;
  const type = Object.entries(COMMAND_TOOLS).find(([name]) => name === call.tool)?.[1].command ?? call.tool;
  const failure = { code: 'connection_lost', message: 'The connection broke off before there was an answer.' };
  const text = JSON.stringify(describeRefusal({ type, account: undefined, services: [] }, failure));
  const result = { isError: true, content: [{ type: 'text', text }] };
  return `data: ${JSON.stringify({ jsonrpc: '2.0', id: call.id, result })}\n\n`;
}
