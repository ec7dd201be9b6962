// Finds the addresses of names for direct connections: the system's way, or by DNS over HTTPS (RFC 8484).
import { Agent as HttpAgent, request as httpRequest } from 'node:http';
import { Agent as HttpsAgent, request as httpsRequest } from 'node:https';
import type { LookupFunction, Socket } from 'node:net';
import { waitAtMost } from '../wait-at-most';
import { encrypt } from './authorities';
import { type NameAnswer, parseNameAnswer, writeNameQuestion } from './name-message';
import type { WayTarget } from './proxy/proxy-rules';
import { RouteError } from './route-error';
import { toLookupAnswer } from './system-lookup';

export type NameLookupOptions = { mode: 'off' | 'automatic' | 'secure'; servers?: readonly string[] };
export type NameLookupDeps = {
  lookupInSystem: LookupFunction;
  /** To the encrypted server. It must not look names up here. */
  open: (target: WayTarget) => Promise<Socket>;
  /** The encrypted server failed where nobody else may be asked, though the computer has a network. */
  onFailed: () => void;
};
type Address = { address: string; family: 4 | 6 };

const ANSWER_LIMIT_MS = 5_000;
/** Where the system may be asked too: how long a name waits for the server, and how long one that failed is left alone. */
const PATIENCE_MS = 1_500;
const REST_MS = 60_000;
const MAX_KNOWN = 500;
// Names of this computer and its neighbourhood, which no server on the web knows.
const LOCAL_NAME = /^[^.]+$|\.(?:localhost|local|internal|home\.arpa)\.?$/i;

export function createNameLookup({ lookupInSystem, open, onFailed }: NameLookupDeps) {
  let options: NameLookupOptions = { mode: 'off' };
  let restsUntil = 0;
  const known = new Map<string, { addresses: Address[]; until: number }>();
  const agents = {
    'http:': connectingBy(open, new HttpAgent({ keepAlive: true })),
    'https:': connectingBy(open, new HttpsAgent({ keepAlive: true })),
  };

  function ask(server: string, question: Uint8Array): Promise<NameAnswer> {
    return new Promise((resolve, reject) => {
      const url = new URL(server);
      const isSecure = url.protocol === 'https:';
      const type = 'application/dns-message';
      const request = (isSecure ? httpsRequest : httpRequest)(url, {
        method: 'POST',
        agent: isSecure ? agents['https:'] : agents['http:'],
        headers: { 'Content-Type': type, Accept: type, 'Content-Length': question.length },
      });
      // A request that still waits for its connection does not tell that it was ended.
      AbortSignal.timeout(ANSWER_LIMIT_MS).addEventListener('abort', () => {
        reject(new Error('the name server does not answer'));
        request.destroy();
      });
      request.on('error', reject);
      request.on('response', async (response) => {
        try {
          const parts: Uint8Array[] = [];
          for await (const part of response) parts.push(part);
          if (response.statusCode !== 200) throw new Error(`the name server answered ${response.statusCode}`);
          resolve(parseNameAnswer(Buffer.concat(parts)));
        } catch (error) {
          reject(error);
        }
      });
      request.end(question);
    });
  }

  async function find(name: string, servers: readonly string[]): Promise<Address[]> {
    const kept = known.get(name);
    if (kept && kept.until > performance.now()) return kept.addresses;
    let failure: unknown = new Error('no name server is set');
    for (const server of servers) {
      try {
        const families = [6, 4] as const;
        const answers = await Promise.all(families.map((family) => ask(server, writeNameQuestion(name, family))));
        const addresses = answers.flatMap((answer, index) =>
          answer.addresses.map((address) => ({ address, family: families[index]! })),
        );
        const keepMs = Math.min(...answers.map(({ keepSeconds }) => keepSeconds)) * 1000;
        known.delete(name);
        known.set(name, { addresses, until: performance.now() + keepMs });
        for (const oldest of known.keys()) if (known.size > MAX_KNOWN) known.delete(oldest);
        return addresses;
      } catch (error) {
        failure = error;
      }
    }
    throw failure;
  }

  /** None after a while, too. */
  async function findIfQuick(name: string, servers: readonly string[]): Promise<Address[]> {
    if (performance.now() < restsUntil) return [];
    let found: Address[] | undefined;
    const finding = find(name, servers).then((addresses) => {
      found = addresses;
    });
    await waitAtMost(
      PATIENCE_MS,
      finding.catch(() => {}),
    );
    if (!found) restsUntil = performance.now() + REST_MS;
    return found ?? [];
  }

  /** In the form that Node's sockets expect. */
  const lookup: LookupFunction = (name, wanted, answer) => {
    const { mode, servers = [] } = options;
    if (mode === 'off' || LOCAL_NAME.test(name)) return void lookupInSystem(name, wanted, answer);
    (mode === 'automatic' ? findIfQuick : find)(name, servers).then(
      (addresses) => {
        // The system also knows the names of a company's own network, and those that a sign-in page of a Wi-Fi needs.
        if (addresses.length === 0) lookupInSystem(name, wanted, answer);
        else toLookupAnswer(name, addresses, wanted, answer);
      },
      (error) => {
        answer(Object.assign(new Error(error.message, { cause: error }), { code: 'ENOTFOUND' }), '');
        const isOffline = error instanceof RouteError && error.engineName === 'ERR_INTERNET_DISCONNECTED';
        if (!isOffline) onFailed();
      },
    );
  };

  return Object.freeze({
    lookup,
    set(next: NameLookupOptions) {
      options = next;
      restsUntil = 0;
      known.clear();
    },
    forget: () => known.clear(),
  });
}

function connectingBy<Agent extends HttpAgent>(open: NameLookupDeps['open'], agent: Agent): Agent {
  const scheme = agent instanceof HttpsAgent ? 'https' : 'http';
  async function connect(host: string, port: number): Promise<Socket> {
    const socket = await open({ scheme, host, port });
    socket.allowHalfOpen = false; // else an idle connection would outlive its end
    return scheme === 'https' ? encrypt(socket, host) : socket;
  }
  return Object.assign(agent, {
    createConnection(to: { host: string; port: number }, done: (error: Error | null, socket?: Socket) => void) {
      connect(to.host, Number(to.port)).then((socket) => done(null, socket), done);
    },
  });
}
