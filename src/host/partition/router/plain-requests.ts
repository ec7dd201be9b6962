// Carries one request that is not encrypted from the browser to the site, and the answer back.
import {
  type ClientRequest,
  Agent as HttpAgent,
  request as httpRequest,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http';
import { Agent as HttpsAgent, request as httpsRequest } from 'node:https';
import type { Socket } from 'node:net';
import type { Login } from '../../api';
import { expectedServer, trustedAuthorities } from '../authorities';
import type { Lane } from '../lane';
import { describeWay, type ProxyServer, targetOf, type WayTarget } from '../proxy/proxy-rules';
import { RouteError } from '../route-error';
import { asksForBasicLogin, basicLogin, QUIET_MS, toProxyError, withProxyLogin } from '../tunnel';
import { answerHeaders, endToEndHeaders, isFromElsewhere, MAX_HEADER_BYTES } from './plain-headers';

type Exchange = { lane: Lane; request: IncomingMessage; response: ServerResponse };
type Onward = { purpose: string; isCurrent: () => boolean; agent: HttpAgent };

// Sites are as sloppy as browsers let them be. No other reader stands behind this one: each answer is framed anew.
const LENIENT = { maxHeaderSize: MAX_HEADER_BYTES, insecureHTTPParser: true };
/** Node would ask every second. */
const KEPT = { keepAlive: true, keepAliveMsecs: QUIET_MS };

/**
 * Each connection of the browser has one of its own behind it. So the browser's own pool decides how many there are and
 * how long they stay, and it tries again by itself when a site has closed one that was idle.
 */
const onwardOf = new WeakMap<Socket, Onward>();

export async function forwardPlainRequest(lane: Lane, request: IncomingMessage, response: ServerResponse) {
  lane.hold(request.socket);
  const target = targetOf(request.url ?? '');
  try {
    const answer = await sendOn({ lane, request, response }, target);
    lane.noteSuccess(target);
    response.sendDate = false;
    const reason = answer.statusMessage?.replace(/[^\t\x20-\x7e\x80-\xff]/g, ' ');
    response.writeHead(answer.statusCode ?? 502, reason, answerHeaders(answer.rawHeaders));
    // A cut answer must look cut, not complete.
    answer.on('error', () => answer.complete || response.destroy());
    answer.pipe(response);
  } catch (error) {
    lane.noteFailure(target, error);
    // An error page of ours would count as the site's answer; a closed connection is a failed load.
    request.socket.destroy();
  }
}

// A proxy of the web's own kind gets the request whole; everywhere else it goes to the site itself.
async function sendOn(exchange: Exchange, target: WayTarget): Promise<IncomingMessage> {
  const { lane, request } = exchange;
  const isCurrent = lane.watchRoute();
  const way = await lane.decide(target);
  const isForeign = isFromElsewhere(request);
  await lane.admit(target, target.host, isForeign);
  if (way.kind === 'proxy' && way.scheme !== 'socks5') {
    try {
      return await withProxyLogin(way, lane.logins, (login) => {
        if (!isCurrent()) throw new RouteError('ERR_NETWORK_CHANGED');
        return sendThrough(exchange, way, login);
      });
    } catch (error) {
      if (!lane.hasStandIn(way, error) || hasBody(request)) throw error;
      return sendOn(exchange, target);
    }
  }
  const agent = keptAgent(exchange, `${describeWay(way)} ${target.host} ${target.port} ${isForeign}`, () =>
    Object.assign(new HttpAgent(KEPT), {
      createConnection(_options: unknown, done: (error: Error | null, socket?: Socket) => void) {
        // Half open, an idle connection would outlive its end.
        lane
          .open(target, lane.logins, isForeign)
          .then((socket) => done(null, Object.assign(socket, { allowHalfOpen: false })), done);
      },
    }),
  );
  // What was allowed when the connection was made may be so no longer.
  const [idle] = Object.values(agent.freeSockets).flat();
  if (idle && way.kind === 'direct') await lane.admit(target, idle.remoteAddress ?? '', isForeign);
  const [, path = ''] = request.url?.match(/^http:\/\/[^/?]+(.*)$/i) ?? [];
  const onward = httpRequest({
    ...LENIENT,
    agent,
    method: request.method,
    path: path.startsWith('/') ? path : `/${path}`,
    headers: endToEndHeaders(request.rawHeaders) as never, // a flat list keeps order and spelling
  });
  const answer = await send(exchange, onward);
  // The browser would take it for the router's own, and throw the partition's login away.
  if (answer.statusCode === 407) throw new RouteError('ERR_UNEXPECTED_PROXY_AUTH');
  return answer;
}

async function sendThrough(exchange: Exchange, server: ProxyServer, login: Login | null) {
  const { lane, request } = exchange;
  const isSecure = server.scheme === 'https';
  const headers = endToEndHeaders(request.rawHeaders);
  if (login) headers.push('Proxy-Authorization', basicLogin(login));
  const onward = (isSecure ? httpsRequest : httpRequest)({
    ...LENIENT,
    ...expectedServer(server.host),
    ...(isSecure && { secureContext: trustedAuthorities() }),
    agent: keptAgent(exchange, server.scheme, () => new (isSecure ? HttpsAgent : HttpAgent)(KEPT)),
    port: server.port,
    lookup: lane.lookup,
    method: request.method,
    path: request.url,
    headers: headers as never,
  });
  onward.on('socket', (socket) => lane.hold(socket).unref());
  const answer = await send(exchange, onward).catch((error) => {
    throw toProxyError(error);
  });
  if (answer.statusCode !== 407) return answer;
  answer.destroy();
  if (!asksForBasicLogin(answer.headers['proxy-authenticate'])) throw new RouteError('ERR_PROXY_AUTH_UNSUPPORTED');
  if (hasBody(request)) {
    // The body has gone and cannot be sent again; the login is remembered for the browser's next try.
    await lane.logins.ask(server, true);
    throw new RouteError('ERR_PROXY_AUTH_REQUESTED');
  }
  return 'login_needed' as const;
}

/** The connection of the last request serves again as long as it was made for the same `purpose`, on the same route. */
function keptAgent({ lane, request: { socket } }: Exchange, purpose: string, create: () => HttpAgent): HttpAgent {
  const kept = onwardOf.get(socket);
  if (kept?.purpose === purpose && kept.isCurrent()) return kept.agent;
  if (kept) kept.agent.destroy();
  else socket.once('close', () => onwardOf.get(socket)?.agent.destroy());
  const agent = create();
  onwardOf.set(socket, { purpose, isCurrent: lane.watchRoute(), agent });
  return agent;
}

function send({ request, response }: Exchange, onward: ClientRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    onward.once('response', resolve);
    onward.on('error', reject);
    response.once('close', () => (response.writableFinished && onward.writableFinished) || onward.destroy());
    if (request.socket.destroyed)
      onward.destroy(); // the browser has given up meanwhile
    else if (hasBody(request)) request.pipe(onward);
    else onward.end();
  });
}

const hasBody = ({ headers }: IncomingMessage) =>
  headers['transfer-encoding'] !== undefined || Number(headers['content-length'] ?? 0) > 0;
