// What the local server costs: at the start, for an assistant's call, and while nothing happens.
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { PRODUCTION_HUB_URL } from '../../shared/base/identifiers';
import { prepareApplication } from '../desk/application';
import { firstLine, until } from '../desk/private-desktop';
import { openTerminal } from '../desk/terminal';
import { connect, pairThroughAccount, serviceEntry } from '../fixtures/scripted-desktop';
import { connectAssistant } from '../fixtures/test-assistant';
import { type Figure, median } from './figure';
import { endProgram } from './lone-browser';
import { privateMemoryMiB } from './processes';

/**
 * The median of seven is the fourth in order, so up to three slow starts do not move it.
 */
const STARTS = 7;
const CALLS = 300;
/** Node tidies its memory in the first half minute after work. */
const SETTLE_MS = 45_000;
const IDLE_MS = 50_000;

/**
 * One after the other: the idle figures of the second part would suffer from the starts of the
 * first.
 */
export const measure = async (): Promise<Figure[]> => [await measureStart(), ...(await measureRunning())];

async function measureStart(): Promise<Figure> {
  const application = await prepareApplication({ environment: { HV_SERVER_PORT: '0' }, isAttached: false });
  const cwd = resolve(import.meta.dirname, '../../..');

  async function time(environment: NodeJS.ProcessEnv) {
    // The log keeps the lines of earlier starts, so the search begins at its present length.
    // Otherwise the window of the previous run would end the wait at once.
    const [logged, startedAt] = [application.log().length, performance.now()];
    // What the caller passes is spread last and so wins over the application's own environment.
    const env = { ...application.environment, ...environment };
    const child = spawn(process.execPath, ['scripts/start.mjs'], { cwd, env, stdio: 'ignore' });
    await until(() => application.log().includes('jendela tampil', logged), 'the window', 90_000);
    const tookMs = performance.now() - startedAt;
    // The program has to be gone before the next start, or two of them would work on the same
    // profile.
    await endProgram(child);
    await application.kill();
    return tookMs;
  }

  try {
    await time({}); // the first start of a profile does more
    const [ours, without]: [number[], number[]] = [[], []];
    // Both kinds of start take turns, so that a slow spell of the computer touches both medians.
    for (let count = 0; count < STARTS; count++) {
      ours.push(await time({}));
      without.push(await time({ HV_HUB_URL: PRODUCTION_HUB_URL }));
    }
    const beside = { browsers: median(without), besideName: 'without' };
    return {
      name: 'start to the window, with the server',
      unit: 'ms',
      ours: median(ours),
      ...beside,
      aim: '1.05 times',
    };
  } finally {
    await application.stop();
  }
}

/** The desktop is played and answers at once: this is the server's share of a call. */
async function measureRunning(): Promise<Figure[]> {
  const terminal = openTerminal();
  // The comparison is an echo program in a process of its own. The first line that it prints goes
  // into its address as the port, so it has to be read before the assistant can connect.
  const echoProgram = spawn(process.execPath, [join(import.meta.dirname, 'bare-mcp-echo.mjs')]);
  try {
    const echo = await connectAssistant(`http://127.0.0.1:${await firstLine(echoProgram)}`, 'none');
    const { origin, login, token } = await terminal.runAsOwner('server');
    const link = await connect(origin, (await pairThroughAccount(origin, login.access_token)).token);
    const services = ['a', 'b', 'c', 'd', 'e'].map((account) => serviceEntry(account));
    // The same five services answer whatever the server asks, so no real application adds its time
    // to a call.
    link.answerWith(() => ({ ok: true, result: { services } }));

    const processId = terminal.serverProcessId();
    // Takes the first number on the named line of Linux's process status. `VmRSS` is given in kB,
    // so 81,920 becomes 80 MiB after the division by 1,024.
    const status = (name: string) =>
      Number(new RegExp(`^${name}:\\s+(\\d+)`, 'm').exec(readFileSync(`/proc/${processId}/status`, 'utf8'))![1]);
    // Read before an assistant connects, as the memory afterwards includes what its calls left
    // behind.
    const unusedMiB = status('VmRSS') / 1_024;

    const assistant = await connectAssistant(origin, token);
    const [ours, echoes]: [number[], number[]] = [[], []];
    for (let count = 0; count < CALLS; count++) {
      const startedAt = performance.now();
      // An answer without services stops the benchmark, because a quick refusal would otherwise
      // pass for a fast call.
      if (!(await assistant.use('list_services')).services) throw new Error('The call was refused');
      // One reading ends our call and begins the echo's, so the two spans follow each other
      // without a gap.
      const betweenAt = performance.now();
      await echo.use('echo', { text: 'hello' });
      ours.push(betweenAt - startedAt);
      echoes.push(performance.now() - betweenAt);
    }

    await sleep(SETTLE_MS);
    // Linux counts here how often the process's main thread gave up the processor by itself, as it
    // does when it goes back to waiting. The counter only grows, so the difference over the idle
    // time tells how often it woke up. Reading it from outside does not wake the server.
    const before = status('voluntary_ctxt_switches');
    await sleep(IDLE_MS);
    const wakes = status('voluntary_ctxt_switches') - before;
    // Only the call has something to stand beside; the wakes and the memory have just an aim.
    const beside = { browsers: median(echoes), besideName: 'echo' };
    return [
      { name: 'list services, with a played desktop', unit: 'ms', ours: median(ours), ...beside, aim: '5 times' },
      { name: 'wakes in 50 idle seconds', unit: 'times', ours: wakes, aim: '4: two pings and their answers' },
      { name: 'resident memory before an assistant', unit: 'MiB', ours: unusedMiB, aim: '80 MiB' },
      { name: 'resident memory, idle after its calls', unit: 'MiB', ours: status('VmRSS') / 1_024, aim: '80 MiB' },
      { name: 'of that its own, without program files', unit: 'MiB', ours: privateMemoryMiB([processId]) },
    ];
  } finally {
    // The echo program is a child of this process and not of the terminal, so it has to be ended
    // separately, also when a call failed.
    echoProgram.kill();
    await terminal.close();
  }
}
