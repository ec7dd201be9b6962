import { afterEach, beforeEach, expect, test } from 'vitest';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import { createLogOutWatch } from './log-out';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

async function setup() {
  const heard: string[] = [];
  const watch = createLogOutWatch({
    sessionBus: await desktop.connect(),
    desktopEntry: 'halvana',
    onLogOut: () => heard.push('shutting down'),
    onError: (error) => desktop.errors.push(error),
  });
  return { ...watch, heard };
}

test('a desktop that waits for its programs at a log-out hears when all is saved', async () => {
  const name = 'org.gnome.SessionManager';
  const client = '/org/gnome/SessionManager/Client7';
  const manager = await desktop.own(name);
  const answers: string[] = [];
  let state = 'running';
  manager.serve('/org/gnome/SessionManager', name, {
    methods: { RegisterClient: { takes: 'ss', gives: 'o', run: () => [client] } },
  });
  manager.serve(client, `${name}.ClientPrivate`, {
    methods: {
      EndSessionResponse: { takes: 'bs', gives: '', run: (mayEnd) => void answers.push(`${state}, ${mayEnd}`) },
    },
  });
  const { start, stop, heard } = await setup();
  start();
  const tell = (member: string) => manager.emit(client, `${name}.ClientPrivate`, member, 'u', [0]);
  await until(() => {
    tell('QueryEndSession'); // the person may still think better of it
    return answers.length > 0;
  }, 'the answer');
  expect(heard).toEqual([]);
  tell('EndSession');
  await until(() => heard.length > 0, 'the end of the session');
  state = 'saved';
  await stop();
  expect([heard, answers[0], answers.at(-1)]).toEqual([['shutting down'], 'running, true', 'saved, true']);
});

test('KDE is heard when it begins to log the person out', async () => {
  const { start, stop, heard } = await setup();
  start();
  await desktop.own('org.kde.Shutdown');
  await until(() => heard.length, 'the log-out');
  expect(heard).toEqual(['shutting down']);
  stop();
});

test('XFCE is heard when it begins to log the person out', async () => {
  const manager = await desktop.own('org.xfce.SessionManager');
  const { start, stop, heard } = await setup();
  start();
  const tell = (before: number, now: number) =>
    manager.emit('/org/xfce/SessionManager', 'org.xfce.Session.Manager', 'StateChanged', 'uu', [before, now]);
  await until(() => {
    tell(3, 4);
    return heard.length;
  }, 'the log-out');
  expect(heard[0]).toBe('shutting down');
  stop();
});

test('the session has ended with its bus, though something listens for the next one', async () => {
  const { start, heard } = await setup();
  start();
  await desktop.end('bus');
  await until(() => heard.length > 0, 'the end of the session');
  expect(heard).toEqual(['shutting down']);
});
