/*
 * Tries the bus connection from both ends: calls, errors, properties, signals and the reading of
 * addresses. One private desktop is started before the tests and stopped after them. The first two
 * tests share it, each with a service name of its own; the last two open no connection.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import { parseBusAddress } from './bus';
import { splitTypes } from './bus-objects';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeAll(async () => {
  desktop = await startPrivateDesktop();
});
afterAll(() => desktop.stop());

const ECHO = { service: 'test.Echo', path: '/echo', interface: 'test.Echo' };

test('two programs call each other, and errors come back as errors', async () => {
  const server = await desktop.own('test.Echo');
  server.serve('/echo', 'test.Echo', {
    methods: {
      Turn: {
        takes: 'a{sv}ay',
        gives: 'aya{sv}',
        // The bytes go back untouched and the map as JSON text, so the client can check what the
        // server itself received. The swapped order shows that each value is written by its own
        // type.
        run: (map: unknown, bytes: unknown) =>
          [bytes, map].map((value, index) => (index ? [['back', ['s', JSON.stringify(value)]]] : value)),
      },
      Fail: { takes: '', gives: '', run: () => Promise.reject(new Error('secret detail')) },
    },
    properties: { Mood: { type: 's', read: () => 'fine' } },
  });
  const client = await desktop.connect();
  const entries = [
    ['name', ['s', 'Halvana ✓']],
    ['sizes', ['ai', [-1, 2]]],
  ];
  const [bytes, map] = await client.call({
    ...ECHO,
    member: 'Turn',
    signature: 'a{sv}ay',
    args: [entries, Buffer.from([1, 2, 255])],
  });
  expect([...(bytes as Buffer)]).toEqual([1, 2, 255]);
  expect(JSON.parse((map as [string, string][])[0]![1])).toEqual([
    ['name', 'Halvana ✓'],
    ['sizes', [-1, 2]],
  ]);

  const properties = { ...ECHO, interface: 'org.freedesktop.DBus.Properties' };
  // The outer list is the body of the reply, the next one the dictionary, the inner one its only
  // entry.
  expect(await client.call({ ...properties, member: 'GetAll', signature: 's', args: ['test.Echo'] })).toEqual([
    [['Mood', 'fine']],
  ]);
  // The text of the thrown error, "secret detail", must not reach the caller.
  await expect(client.call({ ...ECHO, member: 'Fail' })).rejects.toMatchObject({
    code: 'org.freedesktop.DBus.Error.Failed',
    message: 'Failed',
  });
  await expect(client.call({ ...ECHO, member: 'Missing' })).rejects.toMatchObject({
    code: 'org.freedesktop.DBus.Error.UnknownMethod',
  });
});

test('signals of a service arrive, those of an impostor do not', async () => {
  const client = await desktop.connect();
  const heard: unknown[] = [];
  const stop = client.follow({ service: 'test.Clock', interface: 'test.Clock', member: 'Tick' }, ({ args }) =>
    heard.push(args[0]),
  );
  const clock = await desktop.own('test.Clock');
  const impostor = await desktop.connect();
  // The client drops ticks until it knows which connection owns the name, so the clock may not
  // tick earlier.
  await until(() => client.hasService('test.Clock'), 'the clock');
  // Same interface and member, but from a connection that does not own the name. Were it let
  // through, "false" would turn up in `heard`.
  impostor.emit('/', 'test.Clock', 'Tick', 's', ['false']);
  clock.emit('/', 'test.Clock', 'Tick', 's', ['true']);
  await until(() => heard.length, 'a tick');
  stop();
  clock.close();
  await until(() => !client.hasService('test.Clock'), 'the end of the clock');
  expect(heard).toEqual(['true']);
});

test('addresses and type lists are read', () => {
  // The tcp entry is skipped, "%20" becomes a space, and the path ends at the comma.
  expect(parseBusAddress('tcp:host=x;unix:path=/run/a%20b/bus,guid=1')).toBe('/run/a b/bus');
  expect(parseBusAddress('unix:abstract=/tmp/x,guid=1')).toBe('\0/tmp/x');
  expect(() => parseBusAddress('tcp:host=x')).toThrow();
  expect(splitTypes('ia{sv}(iiay)aas')).toEqual(['i', 'a{sv}', '(iiay)', 'aas']);
});

test('a desktop without a bus says so at once', async () => {
  const { Bus } = await import('./bus');
  // Without an address `open` gives false instead of throwing, and a call is rejected before
  // anything is written.
  const bus = new Bus({ address: null, onError: () => {} });
  expect(await bus.open()).toBe(false);
  await expect(bus.call({ ...ECHO, member: 'Turn' })).rejects.toMatchObject({ code: 'not_connected' });
});
