// Who uses none of the larger features does not pay for them: their code stays on the disk.
import assert from 'node:assert/strict';
import { basename } from 'node:path';
import { onTestFinished, test } from 'vitest';
import type { TransferStatus } from '../../shared/online/transfer-status';
import { startApplication } from '../desk/application';
import { prepareCoreDebugger } from '../desk/core-debugger';
import { until } from '../desk/private-desktop';
import { invoke, signInAs } from '../desk/two-applications';

/**
 * In alphabetical order, as `loaded` sorts its names and the comparison goes by position. A
 * further name has to be put in its place, not at the end.
 */
const AT_EACH_START = ['application', 'launch', 'start'];

/** A debugger hears of every script that was loaded before it came. */
const LIST_SCRIPTS = `(() => {
  const { Session } = process.getBuiltinModule('node:inspector');
  const session = new Session();
  const urls = [];
  session.on('Debugger.scriptParsed', ({ params }) => urls.push(params.url));
  session.connect();
  session.post('Debugger.enable');
  session.disconnect();
  return urls.filter((url) => url.includes('/dist/core/'));
})()`;

test('a new application loads nothing but what every start needs, and a signed-in one only the link to the hub', async () => {
  // Comes before the start, because the application has to be given the debugger's environment
  // when it starts.
  const core = await prepareCoreDebugger();
  const app = await startApplication({ server: 'own', environment: core.environment });
  onTestFinished(app.stop);
  await app.ui.getByTestId('add-service-button').waitFor();

  async function loaded() {
    const scripts = await core.evaluate<string[]>(app.processId(), LIST_SCRIPTS);
    // Cuts at the first hyphen: 'transfers-Ab12.js' becomes 'transfers'. A name with a hyphen of
    // its own would keep just its first part.
    return scripts.map((url) => basename(url, '.js').split('-')[0]).sort(); // a digest follows
  }
  assert.deepEqual(await loaded(), AT_EACH_START);

  await signInAs(app, app.server.account().id);
  const LINK = 'wrapper'; // of the library for web sockets
  // The first pass looks at the application in which the person has just signed in, the second at
  // one that starts with the account already there.
  for (const restart of [() => {}, app.restart]) {
    await restart();
    const canReceive = async () => (await invoke<TransferStatus>(app, 'transfer:status')).deviceKey?.registered;
    // Both come some time after the sign-in or the start. A list read sooner could lack the link,
    // or miss a script that the key's registration brings along.
    await until(
      async () => (await canReceive()) && (await loaded()).includes(LINK),
      'the link, and the key for transfers',
    );
    assert.deepEqual(await loaded(), [...AT_EACH_START, LINK]);
  }
  // The first request for peers is what brings in the code for transfers; asking for the status
  // above did not.
  await invoke(app, 'transfer:peers');
  assert.deepEqual(await loaded(), [...AT_EACH_START, 'transfers', LINK]);
});
