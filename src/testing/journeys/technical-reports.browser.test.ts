// Anonymous reports and closed gates in the whole application, seen from inside its core.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from '../desk/application';
import { type CoreDebugger, prepareCoreDebugger } from '../desk/core-debugger';
import { startSite, type TestSite } from '../fixtures/test-sites';

const ID = 'custom-00000a';
const PATIENCE_MS = 30_000;
let app: Application;
let site: TestSite;
let core: CoreDebugger;

beforeAll(async () => {
  site = await startSite('Mail');
  core = await prepareCoreDebugger();
  // Comes after the debugger's preparation, because the environment prepared there has to be
  // handed over at the start.
  app = await startApplication({
    server: 'own',
    services: [{ id: ID, type: 'custom', url: site.url }],
    settings: { diagnostics: {} },
    environment: {
      ...core.environment,
      HV_TEST_ACCOUNT_GATE: '1',
      HV_TEST_TELEMETRY_FLUSH_MS: '1000',
    },
  });
});
afterAll(() => Promise.all([app?.stop(), site.stop()]));

/**
 * The expression travels as text and is evaluated in the application's core process, so it sees
 * the names there and none of this file's variables.
 */
const inCore = <Value>(expression: string) => core.evaluate<Value>(app.processId(), expression);
const sent = () => app.server.requests.filter(({ path }) => path === '/v1/desktop/diagnostics').length;
const soon = (read: () => unknown) => expect.poll(read, { timeout: PATIENCE_MS });

test('reports leave once the window has said that they do', async () => {
  await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
  await app.ui.getByTestId('telemetry-notice').waitFor({ timeout: PATIENCE_MS });
  // The notice has been waited for, and only then is an upload demanded.
  await soon(sent).toBeGreaterThan(0);
  await inCore('__hvDiagnosticsTest.record({ kind: "main_hang", duration_ms: 6000 })');
  await inCore('__hvDiagnosticsTest.uploadNow()');
  // An empty list means that the recorded event has left the queue.
  await soon(() => inCore('__hvDiagnosticsTest.events().length')).toBe(0);
  const told = await inCore<Array<{ lastUploadAt: string | null }>>(
    '__hvCoreTest.pushed().filter(({ channel }) => channel === "diagnostics:changed").map(({ payload }) => payload)',
  );
  expect(told.at(-1)?.lastUploadAt).not.toBeNull();
});

test('a gate that closes takes the page out of sight, and gives it back', async () => {
  // Stringifying puts the quotes around the id, so the core gets isFocusedOn("custom-00000a") and
  // not a bare name.
  const isShown = () => inCore(`__hvCoreTest.core.views.isFocusedOn(${JSON.stringify(ID)})`);
  // The page must be in sight to begin with, or the false expected below would say nothing about
  // the gate.
  await soon(isShown).toBe(true);
  await inCore(`__hvCoreTest.closeGates({ lockedServices: [${JSON.stringify(ID)}] })`);
  await soon(isShown).toBe(false);
  // A call without locked services is what opens the gate again, after which the same view has to
  // return by itself.
  await inCore('__hvCoreTest.closeGates({})');
  await soon(isShown).toBe(true);
});
