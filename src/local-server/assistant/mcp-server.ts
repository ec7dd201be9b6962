// Answers one MCP request. Nothing is kept between two, so an assistant does not notice a restart of the server.
import { randomUUID } from 'node:crypto';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js';
import type { RequestHandlerExtra } from '@modelcontextprotocol/sdk/shared/protocol.js';
import {
  CancelledNotificationSchema,
  isInitializeRequest,
  ProgressTokenSchema,
  RequestIdSchema,
  type ServerNotification,
  type ServerRequest,
} from '@modelcontextprotocol/sdk/types.js';
import type { jsonSchemaValidator } from '@modelcontextprotocol/sdk/validation/types.js';
import * as z from 'zod';
import { APP_NAME } from '../../shared/base/identifiers';
import { type Clock, SECOND_MS } from '../frame/clock';
import { COME_BACK_AFTER_MS, eventIdOf } from './broken-streams';
import type { Wish } from './choose-device';
import type { RunningCalls } from './running-calls';
import { type Caller, callCommand, waitForMessages } from './tool-calls';
import { COMMAND_TOOLS, INSTRUCTIONS, WAIT_TOOL } from './tools';

type Extra = RequestHandlerExtra<ServerRequest, ServerNotification>;

const WithProgress = z.object({
  id: RequestIdSchema,
  params: z.object({ name: z.string().max(64), _meta: z.object({ progressToken: ProgressTokenSchema }) }),
});
const PROGRESS_EVERY_MS = 10 * SECOND_MS;

/** The SDK would build a validator for each request. It serves only for questions to the user, and we ask none. */
const NO_VALIDATOR: jsonSchemaValidator = {
  getValidator() {
    throw new Error('This server asks the user nothing');
  },
};

type Client = Caller & { version: string; clientKey: string; calls: RunningCalls };

/** We keep no sessions. Only so can two clients with one token, which both count from 0, take back their own calls. */
const SESSION_HEADER = 'Mcp-Session-Id';

export async function answerMcp(request: Request, message: unknown, caller: Client) {
  const keyOf = (requestId: unknown) => `${caller.clientKey} ${request.headers.get(SESSION_HEADER)} ${requestId}`;
  const cancelled = CancelledNotificationSchema.safeParse(message);
  if (cancelled.success) caller.calls.takeBack(keyOf(cancelled.data.params.requestId));

  const server = new McpServer(
    { name: APP_NAME.toLowerCase(), title: APP_NAME, version: caller.version },
    { instructions: INSTRUCTIONS, jsonSchemaValidator: NO_VALIDATOR },
  );
  for (const [name, tool] of Object.entries(COMMAND_TOOLS)) {
    server.registerTool<z.ZodType, z.ZodType<Wish>>(name, tool, (input, extra) =>
      caller.calls.run(keyOf(extra.requestId), request.signal, (signal) =>
        withProgress(caller.clock, extra, callCommand(caller, tool, input, signal)),
      ),
    );
  }
  server.registerTool('wait_for_messages', WAIT_TOOL, (input, extra) =>
    withProgress(caller.clock, extra, waitForMessages(caller, input, extra.signal)),
  );

  // That a plain answer will not come, a client hears at once. After a stream that broke off it asks for the rest.
  const streamed = WithProgress.safeParse(message).data;
  const eventId = streamed && eventIdOf({ id: streamed.id, tool: streamed.params.name });
  const transport = new WebStandardStreamableHTTPServerTransport({
    sessionIdGenerator: undefined,
    enableJsonResponse: !streamed,
    ...(eventId && {
      eventStore: { storeEvent: async () => eventId, replayEventsAfter: async () => eventId }, // mcp-door.ts replays
      retryInterval: COME_BACK_AFTER_MS,
    }),
  });
  await server.connect(transport);
  request.signal.addEventListener('abort', () => void server.close());
  const response = await transport.handleRequest(request, { parsedBody: message });
  if (isInitializeRequest(message)) response.headers.set(SESSION_HEADER, randomUUID());
  return response;
}

/** Clients give up on a call that stays silent for a minute, and an approval takes longer. */
function withProgress<T>(clock: Clock, { _meta, sendNotification }: Extra, work: Promise<T>) {
  const progressToken = _meta?.progressToken;
  if (progressToken === undefined) return work;
  let progress = 0;
  const report = () => {
    const params = { progressToken, progress: ++progress, message: 'Still waiting for the desktop app' };
    sendNotification({ method: 'notifications/progress', params }).catch(() => {}); // the caller has left
    cancel = clock.after(PROGRESS_EVERY_MS, report);
  };
  let cancel = clock.after(PROGRESS_EVERY_MS, report);
  return work.finally(() => cancel());
}
