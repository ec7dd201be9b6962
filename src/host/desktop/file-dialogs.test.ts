import { afterEach, beforeEach, expect, test } from 'vitest';
import { startPrivateDesktop } from '../../testing/desk/private-desktop';
import { createFileDialogs } from './file-dialogs';

const PORTAL = 'org.freedesktop.portal.Desktop';
const PATH = '/org/freedesktop/portal/desktop';
const CHOOSER = 'org.freedesktop.portal.FileChooser';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

const setup = async () =>
  createFileDialogs({ bus: await desktop.connect(), environment: desktop.environment, hasProgram: () => false });

test('the portal shows the dialog; its answer may come before the call returns', async () => {
  const portal = await desktop.own(PORTAL);
  const asked: unknown[][] = [];
  let answer: [number, unknown[]] = [0, [['uris', ['as', ['file:///home/me/kartu%20nama.vcf']]]]];
  const run = (...args: unknown[]) => {
    asked.push(args);
    const token = Object.fromEntries(args[2] as [string, string][])['handle_token'];
    const request = `${PATH}/request/${String(client.name).slice(1).replaceAll('.', '_')}/${token}`;
    portal.emit(request, 'org.freedesktop.portal.Request', 'Response', 'ua{sv}', answer);
    return [request];
  };
  const method = { takes: 'ssa{sv}', gives: 'o', run };
  portal.serve(PATH, CHOOSER, {
    properties: { version: { type: 'u', read: () => 3 } },
    methods: { OpenFile: method, SaveFile: method },
  });
  const client = await desktop.connect();
  const askFile = createFileDialogs({ bus: client, environment: {}, hasProgram: () => false });

  const filters = [{ name: 'Contacts', extensions: ['vcf'] }];
  expect(await askFile({ title: 'Import', filters })).toBe('/home/me/kartu nama.vcf');
  expect(Object.fromEntries(asked[0]![2] as [string, unknown][])['filters']).toEqual([['Contacts', [[0, '*.vcf']]]]);

  answer = [1, []];
  expect(await askFile({ title: 'Export', filters: [], savePath: '/home/me/log.txt' })).toBeNull();
  expect(Object.fromEntries(asked[1]![2] as [string, unknown][])['current_name']).toBe('log.txt');
});

test('a desktop without any file dialog says so', async () => {
  const askFile = await setup();
  await expect(askFile({ title: 'Import', filters: [] })).rejects.toThrow('no file dialog');
});
