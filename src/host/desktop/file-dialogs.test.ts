import { afterEach, beforeEach, expect, test } from 'vitest';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import type { Bus } from './bus';
import { createFileDialogs } from './file-dialogs';

const PORTAL = 'org.freedesktop.portal.Desktop';
const PATH = '/org/freedesktop/portal/desktop';
const REQUEST = 'org.freedesktop.portal.Request';
const CHOOSER = 'org.freedesktop.portal.FileChooser';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

/** A desktop whose portal puts each question to `run`, which gets what was asked and a way to answer. */
async function playPortal(run: (asked: unknown[], answer: (code: number, results: unknown[]) => void) => void) {
  const portal = await desktop.own(PORTAL);
  const client = await desktop.connect();
  const closed: string[] = [];
  const ask = (...args: unknown[]) => {
    const token = Object.fromEntries(args[2] as [string, string][])['handle_token'];
    const request = `${PATH}/request/${client.name.slice(1).replaceAll('.', '_')}/${token}`;
    const close = { takes: '', gives: '', run: () => void closed.push(String(args[1])) };
    portal.serve(request, REQUEST, { methods: { Close: close } });
    run(args, (...answer) => portal.emit(request, REQUEST, 'Response', 'ua{sv}', answer));
    return [request];
  };
  const method = { takes: 'ssa{sv}', gives: 'o', run: ask };
  portal.serve(PATH, CHOOSER, {
    properties: { version: { type: 'u', read: () => 3 } },
    methods: { OpenFile: method, SaveFile: method },
  });
  return { client, closed };
}
const setup = (bus: Bus) =>
  createFileDialogs({
    bus,
    environment: desktop.environment,
    hasProgram: () => false,
    window: () => 0x1a0_0003,
    addDialogProgram: () => () => {},
    expectDialog: () => () => {},
  });

test('the portal shows the dialog in front of our window; its answer may come before the call returns', async () => {
  const asked: unknown[][] = [];
  let answer: [number, unknown[]] = [0, [['uris', ['as', ['file:///home/me/kartu%20nama.vcf']]]]];
  const { client } = await playPortal((question, tell) => {
    asked.push(question);
    tell(...answer);
  });
  const { ask } = setup(client);

  const filters = [{ name: 'Contacts', extensions: ['vcf'] }];
  expect(await ask({ title: 'Import', filters })).toBe('/home/me/kartu nama.vcf');
  expect(asked[0]![0]).toBe('x11:1a00003');
  expect(Object.fromEntries(asked[0]![2] as [string, unknown][])['filters']).toEqual([
    ['Contacts', [[0, '*.[vV][cC][fF]']]],
  ]);

  answer = [1, []];
  expect(await ask({ title: 'Export', filters: [], savePath: '/home/me/log.txt' })).toBeNull();
  expect(Object.fromEntries(asked[1]![2] as [string, unknown][])['current_name']).toBe('log.txt');
});

test('its signal closes a dialog of the portal, also before it is there', async () => {
  let asked = 0;
  const { client, closed } = await playPortal(() => asked++);
  const { ask } = setup(client);
  const closing = new AbortController();
  const answer = ask({ title: 'Import', filters: [] }, closing.signal);
  await until(() => asked > 0, 'the question');
  closing.abort();
  expect(await answer).toBeNull();
  await until(() => closed.length > 0, 'the end of the dialog');
  expect(await ask({ title: 'Never seen', filters: [] }, closing.signal)).toBeNull();
  expect(asked).toBe(1);
});

test('a desktop without any file dialog says so', async () => {
  const { ask } = setup(await desktop.connect());
  await expect(ask({ title: 'Import', filters: [] })).rejects.toThrow('no file dialog');
});
