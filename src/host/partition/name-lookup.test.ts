import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { afterEach, test } from 'vitest';
import { createNameLookup } from './name-lookup';

const undo: Array<() => void> = [];
afterEach(() => {
  for (const end of undo.splice(0)) end();
});

/** Knows one name, which is another name for 192.0.2.7. */
async function startNameServer() {
  const asked: string[] = [];
  const server = createServer(async (request, response) => {
    const parts: Uint8Array[] = [];
    for await (const part of request) parts.push(part);
    const question = Buffer.concat(parts);
    asked.push(question.subarray(12, -4).toString('latin1'));
    if (question.includes('silent')) return;
    const isKnown = question.includes('chat') && question.at(-3) === 1;
    const alias = [0xc0, 12, 0, 5, 0, 1, 0, 0, 0, 60, 0, 4, 1, 0x61, 0xc0, 12];
    const address = [0xc0, question.length + 12, 0, 1, 0, 1, 0, 0, 0, 60, 0, 4, 192, 0, 2, 7];
    const head = Buffer.from([0, 0, 0x81, question.includes('gone') ? 3 : 0, 0, 1, 0, isKnown ? 2 : 0, 0, 0, 0, 0]);
    response.end(Buffer.concat([head, question.subarray(12), Buffer.from(isKnown ? [...alias, ...address] : [])]));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  undo.push(() => {
    server.closeAllConnections();
    server.close();
  });
  return { asked, address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/dns-query` };
}

const SYSTEM_ADDRESS = { address: '192.0.2.9', family: 4 };
const setup = (onFailed = () => {}) =>
  createNameLookup({
    onFailed,
    lookupInSystem: (_name, _wanted, answer) => answer(null, [SYSTEM_ADDRESS]),
    open: async ({ host, port }) => connect(port, host),
  });
const find = ({ lookup }: ReturnType<typeof createNameLookup>, name: string) =>
  new Promise((resolve) => {
    lookup(name, { all: true }, (error, addresses) => resolve(error ? error.code : addresses));
  });

test('asks the encrypted server once for a name, and the system for those that it does not know', async () => {
  const { asked, address } = await startNameServer();
  const names = setup();
  names.set({ mode: 'secure', servers: [address] });
  const chat = [{ address: '192.0.2.7', family: 4 }];
  assert.deepEqual(await find(names, 'chat.example'), chat);
  assert.deepEqual(await find(names, 'chat.example'), chat);
  assert.equal(asked.length, 2); // both kinds of address
  assert.deepEqual(await find(names, 'gone.example'), [SYSTEM_ADDRESS]);
  assert.deepEqual(await find(names, 'localhost'), [SYSTEM_ADDRESS]);
  assert.doesNotMatch(asked.join(), /localhost/);
});

test('where it need not be encrypted, the system gets unknown names, and all names after the server was silent', async () => {
  const { asked, address } = await startNameServer();
  const names = setup();
  names.set({ mode: 'automatic', servers: [address] });
  assert.deepEqual(await find(names, 'gone.example'), [SYSTEM_ADDRESS]);
  assert.deepEqual(await find(names, 'silent.example'), [SYSTEM_ADDRESS]);
  assert.deepEqual(await find(names, 'chat.example'), [SYSTEM_ADDRESS]);
  assert.doesNotMatch(asked.join(), /chat/);
});

test('a silent server ends the search when it must be encrypted, and is told of', async () => {
  let failures = 0;
  const names = setup(() => failures++);
  names.set({ mode: 'secure', servers: ['http://127.0.0.1:1/'] });
  assert.equal(await find(names, 'chat.example'), 'ENOTFOUND');
  assert.equal(failures, 1);
});
