// The hub's copy of a chat list against the practice page's own record, through changes and mishaps of every kind.
import { setTimeout as pause } from 'node:timers/promises';
import { test, vi } from 'vitest';
import { median } from '../bench/figure';
import { startLinkedApplication } from '../desk/assisted-application';
import { createChance } from '../practice-pages/model/setup';
import { PRACTICE_SERVICES } from '../practice-pages/practice-by-hand';

const CHANGES = 500;
const COMPARED_EVERY = 10;
/** Few enough to stay among the rows that the page draws. */
const KEYS = Array.from({ length: 16 }, (_, index) => `chat-${index + 1}`);

test.concurrent.for(PRACTICE_SERVICES)(
  "the hub's copy of $name stays equal",
  async ({ id, type }, { expect, onTestFinished }) => {
    const { app, pages, watch, copyOf, stop } = await startLinkedApplication();
    onTestFinished(stop);
    const site = pages[type];
    const chance = createChance(11);
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(chance() * items.length)]!;
    const written = new Set<string>();

    async function write(text: string, more = {}) {
      const key = pick(KEYS);
      written.add(key);
      await site.deliver(key, text, more);
    }
    const changes = [
      (turn: number) => write(`Incoming ${turn}`),
      (turn: number) => write(`Incoming ${turn} 🎉`),
      (turn: number) => write(`Answer ${turn}`, { status: 'read' }),
      () => site.changeChat(pick([...written]), { unread: 0 }),
      () => site.changeChat(pick([...written]), { isMuted: chance() < 0.3 }),
      (turn: number) => site.changeChat(pick([...written]), { title: `Renamed ${turn}` }),
    ];
    const mishaps = [
      // As if a frame had been lost, and the rows with it.
      () => Object.assign(copyOf(id) ?? {}, { seq: 0, chats: [] }),
      async () => (await app.server.link()).send({ type: 'inbox_ack', account: id, status: 'rate_limited' }),
      () => site.replaceList(),
      () => site.reload(),
      async () => (await app.server.link()).cut(),
    ];

    /** A chat that is read is in the copy only if it changed while it was watched; an unread one always. */
    function expectEqual() {
      const copy = copyOf(id);
      const rows = [...written]
        .map(site.chat)
        .sort((a, b) => b.movedAt - a.movedAt)
        .filter(({ title, unread }) => unread > 0 || copy?.chats.some(({ chat }) => chat === title))
        .map(({ title, unread, isMuted, messages }) => {
          const { text, status } = messages.at(-1)!;
          return { chat: title, unread, preview: text, mine: status !== undefined, muted: isMuted };
        });
      expect(copy).toMatchObject({ state: 'ok', complete: true, unread: site.unreadChats(), chats: rows });
    }
    const becomesEqual = () => vi.waitFor(expectEqual, { timeout: 30_000, interval: 10 });

    await site.shown();
    await site.readAll();
    watch(id);
    await write('The first');
    await becomesEqual();

    const delaysMs: number[] = [];
    for (let round = 0; round < CHANGES / COMPARED_EVERY; round++) {
      const hasMishap = round % 3 === 2;
      for (let step = 1; step < COMPARED_EVERY; step++) {
        await pick(changes)(round * COMPARED_EVERY + step);
        if (hasMishap && step === 5) await mishaps[Math.floor(round / 3) % mishaps.length]!();
        await pause(chance() * 120);
      }
      await write(`The last of round ${round}`);
      const writtenAt = performance.now();
      await becomesEqual();
      if (!hasMishap) delaysMs.push(Math.round(performance.now() - writtenAt));
    }
    expect([site.missteps(), app.server.faults]).toEqual([[], []]);
    const frames = app.server.frames('inbox').length;
    console.log(`${type}: ${frames} frames; equal after ${median(delaysMs)} ms, at worst ${Math.max(...delaysMs)} ms`);
  },
);
