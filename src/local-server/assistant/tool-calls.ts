// What happens when an assistant calls a tool.
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import type * as z from 'zod';
import { type Clock, SECOND_MS } from '../frame/clock';
import { Refusal } from '../frame/refusal';
import { waitFor } from '../frame/wait-for';
import type { Hub } from '../hub/hub';
import type { InventoryService } from '../hub/inventories';
import type { Failure } from '../hub/outcome';
import { resolveDevice, type Wish } from './choose-device';
import { describeRefusal } from './refusal-advice';
import type { COMMAND_TOOLS, CommandTool } from './tools';

export type Caller = {
  accountId: string;
  tokenId: string;
  /** Throws when the token was revoked or the account suspended meanwhile. */
  checkAdmitted: () => void;
  hub: Hub;
  clock: Clock;
};

const MAX_MESSAGES = 100;
/** Desktops do not tell whether they forward messages, so silence may mean either. */
const NOTHING_CAME =
  'No message has been forwarded meanwhile. If you expected one, the user may have switched forwarding off: in the ' +
  'desktop app, Settings › AI, "Forward incoming messages to AI".';

const asText = (value: object) => [{ type: 'text' as const, text: JSON.stringify(value) }];
const answer = (value: Record<string, unknown>): CallToolResult => ({
  content: asText(value),
  structuredContent: value,
});

type UnreadList = z.output<typeof COMMAND_TOOLS.list_unread.outputSchema>;

/** A desktop gives no reason for a service that it could not read. Its count would pass for "nothing is unread". */
function nameUnreadServices({ total, services }: UnreadList, known: InventoryService[]): UnreadList {
  const readable = known.filter(({ ai, capabilities }) => ai.read && capabilities.includes('conversation.read'));
  const isMissing = ({ account, chats, chats_skipped }: UnreadList['services'][number]) =>
    !chats && !chats_skipped && readable.some((service) => service.account === account);
  return { total, services: services.map((one) => (isMissing(one) ? { ...one, chats_skipped: 'not_loaded' } : one)) };
}

export async function callCommand(
  { accountId, tokenId, hub }: Caller,
  tool: CommandTool,
  input: Wish,
  signal: AbortSignal,
): Promise<CallToolResult> {
  const { device, account, ...payload } = input;
  const right = tool.command === 'message.send' ? 'send' : 'read';
  const servicesOn = (deviceId: string) => hub.inventories.of(deviceId)?.services ?? [];
  const refuse = (failure: Failure, services: InventoryService[] = []): CallToolResult => ({
    isError: true,
    content: asText(describeRefusal({ type: tool.command, account, services }, failure)),
  });

  const devices = hub.devices.list(accountId).map(({ id, name }) => {
    const entry = servicesOn(id).find((service) => service.account === account);
    const allows = !hub.inventories.of(id)?.ai_paused && entry?.ai[right] === true;
    return { id, name, isOnline: hub.links.of(id) !== null, holds: entry !== undefined, allows };
  });
  const chosen = resolveDevice(devices, { device });
  if ('code' in chosen) return refuse(chosen);

  try {
    const order = { deviceId: chosen.id, type: tool.command, origin: 'ai', tokenId, account, payload } as const;
    const outcome = await hub.ask(order, signal);
    if (!outcome.ok) return refuse(outcome.error, servicesOn(chosen.id));
    const { success, data } = tool.outputSchema.safeParse(outcome.result);
    if (!success) return refuse({ code: 'failed', message: "The desktop's answer is unreadable." });
    const wantsChats = 'include_chats' in payload && payload.include_chats === true;
    return answer(wantsChats && 'total' in data ? nameUnreadServices(data, servicesOn(chosen.id)) : data);
  } catch (error) {
    if (error instanceof Refusal) return refuse(error);
    throw error;
  }
}

export async function waitForMessages(caller: Caller, input: { cursor?: number; wait_s: number }, signal: AbortSignal) {
  const { accountId, hub, clock } = caller;
  const cursor = input.cursor ?? hub.events.lastPosition(accountId);
  const read = () => hub.events.list(accountId, cursor, MAX_MESSAGES);
  const limitMs = input.wait_s * SECOND_MS;
  await waitFor(clock, { isDone: () => read().length > 0, onNews: hub.events.onArrival, limitMs, signal });
  caller.checkAdmitted();

  const found = read();
  return answer({
    messages: found.map(({ service, account, deviceId, chat, preview, occurredAt }) => {
      return { service, account, device: deviceId, chat, preview, occurred_at: occurredAt };
    }),
    cursor: found.at(-1)?.position ?? cursor,
    ...(found.length === 0 && { note: NOTHING_CAME }),
  });
}
