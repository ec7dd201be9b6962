// A release whose own server's port another user of the computer is after: before, during and after its start.
import { readFileSync, rmSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import type { HubStatus } from '../../shared/online/hub-status';
import { writeOpener, writeUserData } from '../desk/application';
import { chatOf } from '../desk/chatting';
import { attachInspector, writeOpenBrowser } from '../desk/inspector';
import { inOwnNetwork } from '../desk/own-network';
import { startPrivateDesktop, until } from '../desk/private-desktop';
import { prepareReleasedApplication, startVendor, type Vendor } from '../desk/released-application';
import { openTerminal, SERVER_ADDRESS } from '../desk/terminal';
import { startPortThief } from '../fixtures/port-thief';
import { canBeSecondUser } from '../fixtures/second-user';

const LIMIT = { timeout: 900_000 };
const USUAL_PORT = 48_620;
/** Where a server goes that has to move. */
const FURTHER_PORTS = Array.from({ length: 4_500 }, (_, index) => 61_000 + index);
const STARTS = 3;
/** How a call over TLS begins. It names nobody, and goes on only with the server's own key. */
const TLS_HELLO = '\x16';

describe.skipIf(!canBeSecondUser)('on a shared computer', () =>
  inOwnNetwork(import.meta.filename, () => {
    let vendor: Vendor;
    let app: Awaited<ReturnType<typeof prepareReleasedApplication>>;
    let thief: ReturnType<typeof startPortThief>;

    beforeAll(async () => {
      vendor = await startVendor({ givesServer: true });
      app = await prepareReleasedApplication(vendor);
    }, LIMIT.timeout);
    afterAll(() => Promise.all([thief?.leave(), app?.stop(), vendor?.stop()]));

    const serverNote = () => JSON.parse(readFileSync(join(app.serverFolder, 'running.json'), 'utf8'));
    const heard = () => thief.heard().filter((text) => !text.startsWith(TLS_HELLO));
    const hub = () => app.ask<HubStatus>('hub:status');
    const isOnline = () => until(async () => (await hub()).connection === 'connected', 'the link', 90_000);

    async function meetThief(...guessed: number[]) {
      thief = startPortThief(guessed);
      await until(() => thief.isThere() && guessed.every((port) => thief.taken().includes(port)), 'his ports');
    }

    test('a newcomer’s first click leads to their own server, wherever that had to go', LIMIT, async () => {
      for (let start = 0; start < STARTS; start++) {
        for (const folder of [app.userData, app.serverFolder]) rmSync(folder, { recursive: true, force: true });
        writeUserData(app.userData, {});
        await meetThief(USUAL_PORT, ...FURTHER_PORTS);
        await app.start();
        await app.ui.getByRole('button', { name: /browser/ }).click();
        await app.isSignedIn();
        await isOnline();
        expect(heard()).toEqual([]);
        expect(thief.taken()).not.toContain(serverNote().port);
        await app.kill();
        await thief.leave();
      }
    });

    test('the owner’s token stays with them, and the AI page names the new address', LIMIT, async () => {
      for (let start = 0; start < STARTS; start++) {
        const { port } = serverNote();
        await meetThief(port);
        await app.start();
        await isOnline();
        const { hubUrl, movedTo } = await hub();
        expect(hubUrl).not.toContain(port);
        await app.ui.getByRole('button', { name: 'Settings' }).first().click();
        await app.ui.getByRole('dialog').getByText('AI', { exact: true }).first().click();
        await app.ui.getByText(`${hubUrl}/mcp`, { exact: true }).waitFor();
        expect(movedTo).toBe(`${hubUrl}/mcp`);
        expect(heard()).toEqual([]);
        await app.kill();
        await thief.leave();
      }
    });

    test('a server that dies loses its port at most until he leaves', LIMIT, async () => {
      await app.start();
      const { own, enrol, phase } = chatOf(app);
      await enrol(await own(), 'Budi');
      await isOnline();
      for (let death = 0; death < STARTS; death++) {
        await meetThief();
        const { processId } = serverNote();
        process.kill(processId, 'SIGKILL');
        await until(async () => (await hub()).connection !== 'connected', 'the end of the link');
        for (const request of ['hub:reconnect', 'account:refresh', 'account:refresh']) await app.ask(request);
        await thief.leave();
        expect(heard()).toEqual([]);
        await until(() => serverNote().processId !== processId, 'the next server');
        await app.ask('hub:reconnect');
        await isOnline();
      }
      await phase(await own(), 'ready');
    });

    test('after npm start HV Chat, too, tells him nothing', LIMIT, async () => {
      const desktop = await startPrivateDesktop();
      onTestFinished(desktop.stop);
      await Promise.all([desktop.startScreen('1440x900'), desktop.startKeyring()]);
      const terminal = openTerminal();
      onTestFinished(terminal.close);
      writeUserData(terminal.userData, {});
      const { said, child } = terminal.run('start', {
        ...desktop.environment,
        XDG_CONFIG_HOME: dirname(terminal.userData),
        HV_BROWSER: writeOpenBrowser(desktop.folder, []),
        PATH: `${writeOpener(desktop.folder)}:${desktop.environment['PATH']}`,
      });
      const port = Number(new URL((await said(SERVER_ADDRESS))!).port);
      const { ui } = await attachInspector(terminal.userData);
      await ui.getByRole('button', { name: /browser/ }).click();
      const { own, enrol, state } = chatOf({ ui, appFolder: resolve('resources/bin') });
      const slot = await own();
      await enrol(slot, 'Budi');

      await meetThief();
      child.kill('SIGSTOP'); // or it may be quicker than he
      process.kill(terminal.serverProcessId(), 'SIGKILL');
      await until(() => thief.taken().includes(port), 'his turn');
      await until(() => thief.heard().length, 'a call of the chat', 60_000);
      child.kill('SIGCONT');
      await thief.leave();
      expect(heard()).toEqual([]);
      await until(async () => (await state(slot)).connection === 'connected', 'the chat', 90_000);
    });
  }),
);
