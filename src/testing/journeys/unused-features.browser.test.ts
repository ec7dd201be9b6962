// Who uses none of the larger features does not pay for them: their code stays on the disk.
import assert from 'node:assert/strict';
import { basename } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { prepareCoreDebugger } from '../desk/core-debugger';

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

test('a new application loads nothing but what every start needs', async () => {
  const core = await prepareCoreDebugger();
  const app = await startApplication({ environment: core.environment });
  onTestFinished(app.stop);
  await app.ui.getByTestId('add-service-button').waitFor();

  const scripts = await core.evaluate<string[]>(app.processId(), LIST_SCRIPTS);
  const names = scripts.map((url) => basename(url, '.js').split('-')[0]); // a digest follows
  assert.deepEqual(names.sort(), ['application', 'start']);
});
