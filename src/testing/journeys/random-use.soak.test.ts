// Everything at once and at random, with kills; afterwards nothing may be damaged, sent twice, told to a log or left over.
// For a short run, or to do again what a run has done: HV_SOAK_MINUTES=3 HV_SOAK_SEED=7 npm run soak -- random-use
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { attempt } from '../../shared/base/attempt';
import type { Application } from '../desk/application';
import { WHATSAPP } from '../desk/assisted-application';
import { readCoreFigures } from '../desk/core-figures';
import { findInFiles } from '../desk/find-in-files';
import { inOwnNetwork, plugInCable } from '../desk/own-network';
import { until } from '../desk/private-desktop';
import { invoke } from '../desk/two-applications';
import { PROXY_LOGIN } from '../fixtures/network/real-proxies';
import { createChance } from '../practice-pages/model/setup';
import { CHATS } from '../practice-pages/practice-pages';
import { type Deeds, LIVE_PIN, LOCK_PIN, listDeeds, SPICE, startWorld, type World } from './random-deeds';

const MINUTES = Number(process.env['HV_SOAK_MINUTES'] ?? 30);
const SEED = Number(process.env['HV_SOAK_SEED'] ?? Date.now() % 1_000_000);
/** What an application needs once it has used everything, such as its code, is no leak. */
const WARM_UP_MINUTES = Math.min(3, MINUTES);
const LIMIT_MS = (MINUTES + 25) * 60_000;
/** A command may take five minutes, most of which it waits for the person to leave the page alone. */
const DEED_LIMIT_MS = 330_000;
/** What the application must have time for when all is quiet, such as ending what is no longer needed. */
const REST_MS = 60_000;

const luck = (seed: number) => {
  const chance = createChance(seed);
  const below = (limit: number) => Math.floor(chance() * limit);
  return { below, pick: <T>(choices: readonly T[]) => choices[below(choices.length)]! };
};

inOwnNetwork(
  import.meta.filename,
  () => {
    test(`${MINUTES} minutes with seed ${SEED}`, { timeout: LIMIT_MS }, async () => {
      plugInCable();
      const world = await startWorld();
      onTestFinished(world.stop, 120_000);
      const { app, pages } = world;
      console.log(await useAtRandom(world, MINUTES));

      await comeToRest(world);
      const used = await readCoreFigures(app);
      console.dir({ used }, { depth: null });
      const chats = await Promise.all(world.slots.map(world.chat.state));
      expect.soft(chats).toMatchObject(chats.map(() => ({ phase: 'ready' })));
      await world.endTransfers();
      expect.soft(await world.signIns(), 'the sign-in is on one computer').toHaveLength(1);
      expect.soft(await repeatedMessages(world)).toEqual([]);
      await app.restart();
      await useAtRandom(world, WARM_UP_MINUTES, { hasFate: false });
      await comeToRest(world);
      const young = await readCoreFigures(app);
      console.dir({ young }, { depth: null });

      await Promise.all([app.quit(), world.second.quit()]);
      const { phone, title } = CHATS.saved;
      const secrets = [SPICE, phone, title, LIVE_PIN, LOCK_PIN, PROXY_LOGIN.password, world.syncCode];
      for (const { userData } of [app, world.second]) {
        expect.soft(damagedFiles(userData)).toEqual([]);
        expect.soft(findInFiles(join(userData, 'logs'), secrets)).toEqual([]);
      }
      expect.soft(pages.whatsapp.missteps().concat(pages.telegram.missteps())).toEqual([]);
      expect.soft(app.server.faults).toEqual([]);

      expect.soft(used.timers).toBeLessThanOrEqual(young.timers + 5);
      // The browser keeps a few connections to a proxy for minutes after their last use.
      expect.soft(used.sockets).toBeLessThanOrEqual(young.sockets + 8);
      expect.soft(used.processes).toBeLessThanOrEqual(young.processes + 1);
      expect.soft(used.heapMiB).toBeLessThanOrEqual(young.heapMiB * 1.3);
      expect.soft(used.memoryMiB).toBeLessThanOrEqual(young.memoryMiB * 1.3);
    });
  },
  LIMIT_MS,
);

/** Answers how often each deed ended in which way. */
async function useAtRandom(world: World, minutes: number, { hasFate = true } = {}) {
  const startedAt = Date.now();
  const endsAt = startedAt + minutes * 60_000;
  const tally: Record<string, number> = {};

  async function act(who: string, deeds: Deeds, { below, pick }: ReturnType<typeof luck>) {
    while (Date.now() < endsAt) {
      // Fate leaves the last third alone, so that what is left over has time to pile up.
      if (who === 'fate' && Date.now() > endsAt - minutes * 20_000) return;
      await pause(who === 'fate' ? 15_000 + below(45_000) : below(2_000));
      await until(() => isShown(world.app), 'the window', 120_000);
      const what = pick(Object.keys(deeds));
      const began = Date.now();
      const late = pause(DEED_LIMIT_MS, 'never ended', { ref: false });
      const outcome = await Promise.race([Promise.resolve().then(deeds[what]).then(toOutcome, toOutcome), late]);
      const line = `${who}: ${what}: ${outcome}`;
      tally[line] = (tally[line] ?? 0) + 1;
      console.log(`${((began - startedAt) / 1_000).toFixed(1)} s, ${line} (${Date.now() - began} ms)`);
    }
  }
  const people = Object.keys(listDeeds(world, luck(SEED))).filter((who) => hasFate || who !== 'fate');
  await Promise.all(
    people.map((who, place) => {
      const chance = luck(SEED + place);
      return act(who, listDeeds(world, chance)[who]!, chance);
    }),
  );
  return tally;
}

/** Not while it is away after a kill. */
const isShown = (app: Application) =>
  attempt(
    () => app.ui !== null,
    () => false,
  );

/** Short, and the same for the same reason. */
function toOutcome(answer: unknown): string {
  if (answer instanceof Error) return answer.message.split('\n')[0]!.slice(0, 160);
  const { ok, ...why } = (answer ?? {}) as { ok?: boolean };
  return ok === false ? `refused ${JSON.stringify(why).slice(0, 160)}` : 'done';
}

/** One service is open, the others sleep, and nobody does anything. */
async function comeToRest({ app }: World) {
  await invoke(app, 'lock:unlock', LOCK_PIN);
  await invoke(app, 'privacyScreen:exit', null);
  await invoke(app, 'screenShare:stop', 'all');
  await invoke(app, 'services:activate', WHATSAPP.id);
  for (const { id } of await invoke<Array<{ id: string }>>(app, 'services:list')) {
    if (id !== WHATSAPP.id) await invoke(app, 'services:hibernate', id);
  }
  await pause(REST_MS);
}

/** Wherever a text arrived more than once. */
async function repeatedMessages({ pages, chat, slots, conversation }: World): Promise<string[]> {
  const texts = [pages.whatsapp, pages.telegram].flatMap((page) => page.sent().map(({ text }) => text));
  const repeated = texts.filter((text, place) => texts.indexOf(text) !== place);
  for (const slot of slots) {
    if ((await chat.state(slot)).phase !== 'ready') continue;
    const { messages } = await chat.ok('hvchat:readMessages', slot, { conversation_id: conversation, limit: 200 });
    const received = messages.map(({ text }) => text);
    repeated.push(...received.filter((text, place) => received.indexOf(text) !== place).map(String));
  }
  return repeated;
}

/** Files that were set aside as damaged, and those that should have been. */
function damagedFiles(userData: string): string[] {
  const names = readdirSync(userData, { recursive: true, encoding: 'utf8' }).filter(
    (name) => !/^(browser|Partitions)\b/.test(name),
  );
  const isDamaged = (name: string) => {
    try {
      return name.endsWith('.json') && !JSON.parse(readFileSync(join(userData, name), 'utf8'));
    } catch {
      return true;
    }
  };
  return names.filter((name) => name.includes('corrupt') || isDamaged(name));
}
