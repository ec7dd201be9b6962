// Measures whether many teams slow the window down: twenty of them, with 300 channels each that change all the time.
import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { TEAM_LIMITS } from '../../shared/sharing/team-contract';
import { CHAT, COLORS, MAIL, startLockableApplication } from '../desk/lockable-application';
import { invoke, signInAs } from '../desk/two-applications';
import { startTestServer, type TestServer } from '../fixtures/test-server';
import { type Figure, median } from './figure';

/**
 * Times the switch between two services by pressing a shortcut and watching the screen, first
 * alone and then while the account is in many teams with busy streams. The streams' answer is put
 * in place before the teams are joined, so that a stream opened for a new team meets it. The count
 * of states told during the second measurement shows how much load there really was.
 */
const RUNS = 15;
const CHANGE_MS = 250;
const CHANNELS = 300;
/**
 * A single pixel, so a count is 0 or 1, and 1 means that the awaited service shows.
 */
const MIDDLE = { x: 800, y: 600, width: 1, height: 1 };
const ACCESS = { read: true, send: true, live_view: 'view', blocked: { read: null, send: null, live_view: null } };

/**
 * Each team has an owner of its own, whose invitation the rig's account takes up at once, directly
 * on the server's objects.
 */
function joinTeams({ server, account }: TestServer) {
  for (let number = 0; number < TEAM_LIMITS.maxTeams; number++) {
    const owner = server.accounts.create({ email: `${number}@example.org`, name: `Owner ${number}` });
    const { teams } = server.team;
    teams.join(teams.invite(teams.name(owner.id, `Team ${number}`), 'agent'), account().id);
  }
}

/** Each stream tells its whole state four times a second. Answers how many it has told. */
function playStreams({ server }: TestServer) {
  // Shared by all streams. It also goes into the version and the unread numbers, so no two states
  // are alike.
  let told = 0;
  server.mischief.answer('/v1/desktop/team/live', (request, response) => {
    const device = { id: randomUUID(), name: 'Desk', online: true, services_hidden_reason: null };
    const say = (event: string, data: object) =>
      response.write(`event: ${event}\ndata: ${JSON.stringify({ at: new Date().toISOString(), ...data })}\n\n`);
    response.writeHead(200, { 'Content-Type': 'text/event-stream' });
    say('hello', { stream_id: randomUUID(), features: ['team'] });
    const timer = setInterval(() => {
      told++;
      const services = Array.from({ length: CHANNELS }, (_, place) => {
        return {
          service: 'whatsapp',
          account: `wa-${place}`,
          name: `Channel ${place}`,
          unread: told,
          team_access: ACCESS,
        };
      });
      say('state', { version: told, devices: [{ ...device, services }] });
    }, CHANGE_MS);
    // Without this, a closed stream would go on counting as told.
    request.socket.once('close', () => clearInterval(timer));
  });
  return () => told;
}

export async function measure(): Promise<Figure[]> {
  const rig = await startTestServer();
  const desk = await startLockableApplication({ server: rig });
  const { app, screen } = desk;

  async function pressUntil(key: string, color: number) {
    const startMs = performance.now();
    // Awaited after the loop, because the color may change before xdotool has ended.
    const pressed = app.xdotool('key', '--delay', 0, key);
    while ((await screen.count(color, MIDDLE)) !== 1) {
      if (performance.now() - startMs > 20_000) throw new Error(`${key} did nothing`);
    }
    await pressed;
    return performance.now() - startMs;
  }
  // Mail must not be on screen at the start, or the first press would find its color already
  // there. Each run ends in chat again, and 15 runs give 30 times.
  async function timeSwitches() {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      await sleep(600);
      times.push(await pressUntil('ctrl+2', COLORS.mail));
      await sleep(600);
      times.push(await pressUntil('ctrl+1', COLORS.chat));
    }
    return median(times);
  }

  try {
    await signInAs(app, rig.account().id);
    // Opens both once before any switch is timed, and chat last, because timeSwitches begins from
    // there.
    for (const id of [MAIL, CHAT]) {
      await invoke(app, 'services:activate', id);
      await sleep(2_000);
    }
    const alone = await timeSwitches();
    const told = playStreams(rig);
    joinTeams(rig);
    await app.ui
      .locator('[data-team]')
      .nth(TEAM_LIMITS.maxTeams - 1)
      .waitFor({ state: 'attached', timeout: 60_000 });
    await sleep(3_000);
    const before = told();
    const beganMs = performance.now();
    const ours = await timeSwitches();
    // With 20 teams, 3200 states in 40 seconds give 3200 / 40 / 20 = 4, the rate that CHANGE_MS
    // sets.
    const perSecond = (told() - before) / ((performance.now() - beganMs) / 1_000) / TEAM_LIMITS.maxTeams;
    return [
      {
        name: 'switch of services, among 20 teams of 300 channels',
        unit: 'ms',
        ours,
        browsers: alone,
        besideName: 'without',
        aim: 'at most 1.5 times',
      },
      { name: 'changes of each team', unit: 'a second', ours: perSecond },
    ];
  } finally {
    await desk.stop();
    await rig.stop();
  }
}
