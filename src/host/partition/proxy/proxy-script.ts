// Runs a proxy configuration script. It runs in a small machine of its own, which reaches nothing of this computer but
// the few questions that such scripts may ask.
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { isIPv4, type LookupFunction } from 'node:net';
import { createPacResolver } from 'pac-resolver';
import { QuickJS } from 'quickjs-wasi';
import machine from 'quickjs-wasi/quickjs.wasm?url&inline';
import { waitAtMost } from '../../wait-at-most';
import type { WayTarget } from './proxy-rules';

/** Answers in the script's words, such as "PROXY host:port; DIRECT". */
export type ProxyScript = (target: WayTarget) => Promise<string>;

const MEMORY_BYTES = 64 << 20;
/** Everything else in the application waits while a script counts; one that does not end is left alone for a while. */
const COUNTING_LIMIT_MS = 2_000;
const REST_MS = 60_000;
const NAME_LIMIT_MS = 4_000;
const ANSWER_LIMIT_MS = 15_000;

export async function compileProxyScript(text: string, lookup: LookupFunction): Promise<ProxyScript> {
  let stopAt = performance.now() + COUNTING_LIMIT_MS;
  let restsUntil = 0;
  const wasm = Buffer.from(machine.slice(machine.indexOf(',') + 1), 'base64');
  const interruptHandler = () => {
    if (performance.now() < stopAt) return false;
    restsUntil = performance.now() + REST_MS;
    return true;
  };
  const engine = await QuickJS.create({ wasm, memoryLimit: MEMORY_BYTES, interruptHandler });
  const find = createPacResolver(engine, text, { sandbox: questionsOf(lookup) });

  return async ({ scheme, host, port }) => {
    if (performance.now() < restsUntil) throw new Error('the proxy script does not end');
    stopAt = performance.now() + COUNTING_LIMIT_MS;
    const address = new URL(`${scheme.replace(/^ws/, 'http')}://${host.includes(':') ? `[${host}]` : host}:${port}/`);
    let answer: unknown;
    const asking = find(address, host).then((found) => {
      answer = found;
    });
    await waitAtMost(ANSWER_LIMIT_MS, asking);
    if (typeof answer !== 'string') throw new Error('the proxy script gave no answer');
    return answer;
  };
}

/** In place of the library's own, which look names up past us and connect to a public address. */
function questionsOf(lookup: LookupFunction) {
  async function dnsResolve(host: unknown): Promise<string | null> {
    let found: string | null = null;
    const finding = new Promise<void>((resolve) => {
      lookup(String(host), { family: 4 }, (error, address) => {
        if (!error && typeof address === 'string') found = address;
        resolve();
      });
    });
    await waitAtMost(NAME_LIMIT_MS, finding);
    return found;
  }
  async function isInNet(host: unknown, network: unknown, mask: unknown) {
    const [address, wanted, bits] = [await dnsResolve(host), network, mask].map(toNumber) as [number, number, number];
    return (address & bits) === (wanted & bits); // never with what is no address
  }
  const isResolvable = async (host: unknown) => (await dnsResolve(host)) !== null;
  return { alert() {}, dnsResolve, isInNet, isResolvable, myIpAddress: findOwnAddress };
}

const toNumber = (address: unknown): number =>
  isIPv4(String(address))
    ? String(address)
        .split('.')
        .reduce((sum, part) => (sum << 8) | Number(part), 0)
    : Number.NaN;

/** The one from which packets would leave for the web. None is sent. */
async function findOwnAddress(): Promise<string> {
  const socket = createSocket('udp4');
  try {
    socket.connect(53, '192.0.2.1');
    await once(socket, 'connect');
    return socket.address().address;
  } catch {
    return '127.0.0.1';
  } finally {
    socket.close();
  }
}
