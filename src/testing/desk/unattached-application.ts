// The whole application with nothing attached to its browser. Mouse and keyboard are the desktop's own; what has come of
// them, the running core tells, and through it the window's own page.
import type { InvokeChannel } from '../../shared/bridge/ui-messages';
import { type ApplicationSetup, startApplication } from './application';
import { prepareCoreDebugger } from './core-debugger';
import { until } from './private-desktop';

export async function startUnattachedApplication(setup: ApplicationSetup) {
  const core = await prepareCoreDebugger();
  const app = await startApplication({
    ...setup,
    isAttached: false,
    environment: { ...core.environment, ...setup.environment },
  });
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window');
  const inCore = <Answer>(code: string) => core.evaluate<Answer>(app.processId(), code);
  const inOwnPage = <Answer>(code: string) =>
    inCore<Answer>(`__hvCoreTest.window().page.mainFrame.run(${JSON.stringify(code)})`);
  return {
    app,
    /** As `xdotool` names it. */
    window,
    inCore,
    inOwnPage,
    /** As the window's page does. */
    ask: <Answer>(channel: InvokeChannel, ...words: unknown[]) =>
      inOwnPage<Answer>(`window.hv.invoke(...${JSON.stringify([channel, ...words])})`),
    click: ([x, y]: readonly [number, number]) => app.xdotool('mousemove', '--window', window, x, y, 'click', 1),
  };
}
