// Asks the system for the addresses of a name. Each question takes one of Node's few threads until it is answered, and
// all others wait behind them: so no name is asked twice at once. `npm start` asks Node for more threads.
import type { LookupAddress } from 'node:dns';
import { lookup } from 'node:dns/promises';
import type { LookupFunction } from 'node:net';
import { isLoopbackName } from './local-network';

const LOOPBACK = [
  { address: '127.0.0.1', family: 4 },
  { address: '::1', family: 6 },
];

export function createSystemLookup(ask = (name: string, hints?: number) => lookup(name, { all: true, hints })) {
  const open = new Map<string, Promise<readonly LookupAddress[]>>();

  function find(name: string, hints?: number): Promise<readonly LookupAddress[]> {
    // As in the browser, which trusts such names because no name server gets a say in them.
    if (isLoopbackName(name)) return Promise.resolve(LOOPBACK);
    const asked = open.get(name) ?? ask(name, hints).finally(() => open.delete(name));
    open.set(name, asked);
    return asked;
  }

  return ((name, wanted, answer) => {
    find(name, wanted.hints).then(
      (addresses) => toLookupAnswer(name, addresses, wanted, answer),
      (error) => answer(error, ''),
    );
  }) satisfies LookupFunction;
}

export function toLookupAnswer(
  name: string,
  addresses: readonly LookupAddress[],
  wanted: Parameters<LookupFunction>[1],
  answer: Parameters<LookupFunction>[2],
) {
  const fitting = addresses.filter(({ family }) => !wanted.family || wanted.family === family);
  const [first] = fitting;
  if (!first) answer(Object.assign(new Error(`${name} has no address`), { code: 'ENOTFOUND' }), '');
  else if (wanted.all) answer(null, fitting);
  else answer(null, first.address, first.family);
}
