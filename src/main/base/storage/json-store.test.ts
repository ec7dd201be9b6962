import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as v from 'valibot';
import { describe, test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { JsonStore, type JsonStoreOptions } from './json-store';

const NoteSchema = v.object({ text: v.optional(v.string(), 'new'), size: v.optional(v.number(), 0) });
type Note = v.InferOutput<typeof NoteSchema>;

function setup({ file, ...options }: Partial<JsonStoreOptions<Note>> & { file?: string } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'state-'));
  const path = join(folder, 'note.json');
  if (file !== undefined) writeFileSync(path, file);
  const timers = createManualTimers();
  const failures: string[] = [];
  const errors: string[] = [];
  const open = () =>
    new JsonStore<Note>({
      path,
      schema: NoteSchema,
      defaults: () => ({}),
      timers,
      sleepSync: () => {},
      onPersistentFailure: ({ reason }) => failures.push(reason),
      onError: (_, context) => errors.push(context),
      ...options,
    });
  const onDisk = () => JSON.parse(readFileSync(path, 'utf8')) as Note;
  const copies = (kind: string) =>
    readdirSync(folder)
      .filter((name) => name.includes(`.${kind}-`))
      .map((name) => readFileSync(join(folder, name), 'utf8'));
  return { folder, path, timers, failures, errors, open, onDisk, copies };
}

/** Fails as long as it is told to. */
function brokenDisk() {
  const disk = { isFull: true };
  const refuse = () => {
    if (disk.isFull) throw Object.assign(new Error('no space left'), { code: 'ENOSPC' });
  };
  return { disk, refuse };
}

describe('loading', () => {
  test('a missing file gives the defaults and stays missing until a change', () => {
    const { open, folder, timers, onDisk } = setup();
    const store = open();
    timers.advance(10_000);
    assert.deepEqual([store.get(), store.loadProblem(), readdirSync(folder)], [{ text: 'new', size: 0 }, null, []]);
    store.set({ text: 'a', size: 1 });
    timers.advance(250);
    assert.deepEqual(onDisk(), { text: 'a', size: 1 });
  });

  const keepText = (raw: unknown) => ({ text: (raw as Note).text });
  const damaged: Array<[string, string, Partial<JsonStoreOptions<Note>>, Note, string]> = [
    ['what is not JSON', '{', { repair: keepText }, { text: 'new', size: 0 }, 'corrupt'],
    [
      'what is not JSON, with a salvage',
      '{"text":"a',
      { repairText: () => ({ text: 'a' }) },
      { text: 'a', size: 0 },
      'repaired',
    ],
    ['a salvage that fails', '{"text":1}', { repair: keepText }, { text: 'new', size: 0 }, 'corrupt'],
    ['one bad field', '{"text":"a","size":"x"}', { repair: keepText }, { text: 'a', size: 0 }, 'repaired'],
    ['a list in place of a record', '[{"text":"a"}]', {}, { text: 'new', size: 0 }, 'corrupt'],
  ];
  for (const [name, file, options, value, problem] of damaged) {
    test(`${name} is set aside and replaced by what could be read`, () => {
      const { open, copies, timers, onDisk } = setup({ file, ...options });
      const store = open();
      assert.deepEqual([store.get(), store.loadProblem()], [value, problem]);
      assert.deepEqual(copies('corrupt'), [file]);
      timers.advance(250);
      if (problem === 'repaired') assert.deepEqual(onDisk(), value);
      else assert.throws(onDisk, /ENOENT/);
    });
  }

  test('a damaged file that cannot be set aside is never overwritten', () => {
    const { refuse } = brokenDisk();
    for (const file of ['{', '{"text":"a","size":"x"}']) {
      const { open, path, failures } = setup({ file, repair: keepText, fs: { rename: refuse, copy: refuse } });
      const store = open();
      store.set({ text: 'b', size: 1 });
      store.flush();
      assert.equal(store.trySet({ text: 'c', size: 1 }), false);
      assert.deepEqual([readFileSync(path, 'utf8'), store.isReadOnly(), failures], [file, true, ['read']]);
    }
  });

  test('a file that cannot be read is tried again, then left alone', () => {
    let attempts = 0;
    const readText = () => {
      attempts++;
      throw Object.assign(new Error('locked'), { code: 'EBUSY' });
    };
    const { open, path, copies, failures, timers } = setup({ file: '{"text":"precious"}', fs: { readText } });
    const store = open();
    store.set({ text: 'b', size: 1 });
    timers.advance(10_000);
    store.flush();
    assert.equal(store.trySet({ text: 'c', size: 1 }), false);
    assert.equal(attempts, 4);
    assert.deepEqual([store.loadProblem(), store.get().text, failures], ['unreadable', 'b', ['read']]);
    assert.equal(readFileSync(path, 'utf8'), '{"text":"precious"}');
    assert.deepEqual(copies('unreadable'), ['{"text":"precious"}']);
  });

  test('removes only the background files of processes that are gone', () => {
    const { open, folder } = setup({ asyncWrites: true });
    const kept = [
      `note.json.tmp-${process.pid}-a`,
      'note.json.tmp-4242',
      'note.json.tmp-x1-a',
      'other.json.tmp-4242-a',
    ];
    for (const name of [...kept, 'note.json.tmp-4242-a']) writeFileSync(join(folder, name), '');
    open();
    assert.deepEqual(readdirSync(folder).sort(), kept.sort());
  });
});

describe('writing', () => {
  test('the delay counts from the first unsaved change', () => {
    const { open, timers, onDisk } = setup();
    const store = open();
    for (let size = 1; size <= 5; size++) {
      store.set({ text: 'a', size });
      timers.advance(60);
    }
    assert.equal(onDisk().size, 5);
  });

  test('an invalid record changes nothing', () => {
    const { open } = setup({ file: '{"text":"a"}' });
    const store = open();
    const bad = { text: 'b', size: 'x' } as unknown as Note;
    assert.throws(() => store.set(bad));
    assert.throws(() => store.trySet(bad));
    assert.equal(store.get().text, 'a');
  });

  for (const asyncWrites of [false, true]) {
    test(`failed writes are tried again, ever later, ${asyncWrites ? 'in the background' : 'at once'}`, async () => {
      const { disk, refuse } = brokenDisk();
      const triedAtMs: number[] = [];
      const fail = () => {
        triedAtMs.push(timers.monotonicMs());
        refuse();
      };
      const fs = {
        writeAtomic: fail,
        writeTempFile: async () => fail(),
        rename: () => {},
        syncFolder: async () => {},
        removeAsync: async () => {},
      };
      const { open, timers, failures } = setup({ asyncWrites, fs });
      const store = open();
      store.set({ text: 'a', size: 1 });
      await timers.advanceAsync(280_000);
      assert.deepEqual(triedAtMs, [250, 1_250, 6_250, 36_250, 156_250, 276_250]);
      assert.deepEqual(failures, ['write']);

      disk.isFull = false;
      await timers.advanceAsync(120_000);
      assert.equal(store.lastError, null);
      disk.isFull = true;
      store.set({ text: 'b', size: 1 });
      await timers.advanceAsync(2_000);
      assert.deepEqual(failures, ['write', 'write']);
    });
  }

  test('a refused value never reaches the disk, while older changes still do', () => {
    const { disk, refuse } = brokenDisk();
    const written: string[] = [];
    const writeAtomic = (_: string, data: unknown) => {
      refuse();
      written.push(JSON.parse(String(data)).text);
    };
    const { open, timers } = setup({ fs: { writeAtomic } });
    const store = open();
    store.set({ text: 'older', size: 1 });
    assert.equal(store.trySet({ text: 'refused', size: 1 }), false);
    assert.equal(store.get().text, 'older');
    disk.isFull = false;
    timers.advance(300_000);
    store.flush();
    assert.deepEqual(written, ['older']);
  });

  test('a write makes the folder that is missing, at once and in the background', async () => {
    for (const asyncWrites of [false, true]) {
      const { open, folder, timers, onDisk } = setup({ asyncWrites });
      const store = open();
      rmSync(folder, { recursive: true });
      store.set({ text: 'a', size: 1 });
      timers.advance(250);
      await store.whenIdle();
      assert.equal(onDisk().text, 'a');
    }
  });

  test('a store without a delay has written when `set` returns', () => {
    const { open, onDisk } = setup({ debounceMs: 0 });
    open().set({ text: 'a', size: 1 });
    assert.equal(onDisk().text, 'a');
  });
});

describe('writing in the background', () => {
  /** Holds background writes back until the test lets them go on. */
  function setupSlowDisk() {
    let started = 0;
    let letGo = () => {};
    const gate = new Promise<void>((resolve) => {
      letGo = resolve;
    });
    const writeTempFile = async (temporary: string, text: string) => {
      started++;
      await gate;
      writeFileSync(temporary, text);
    };
    const parts = setup({ asyncWrites: true, fs: { writeTempFile } });
    const store = parts.open();
    store.set({ text: 'first', size: 1 });
    parts.timers.advance(250);
    const finish = () => {
      letGo();
      return store.whenIdle();
    };
    return { ...parts, store, finish, started: () => started };
  }

  const second = { text: 'second', size: 2 };
  const overtakes: Array<[string, (store: JsonStore<Note>) => void]> = [
    ['trySet', (store) => store.trySet(second)],
    [
      'flush',
      (store) => {
        store.set(second);
        store.flush();
      },
    ],
  ];
  for (const [name, overtake] of overtakes) {
    test(`a slow write never undoes a later ${name}`, async () => {
      const { store, finish, folder, onDisk } = setupSlowDisk();
      overtake(store);
      assert.equal(onDisk().text, 'second');
      await finish();
      assert.equal(onDisk().text, 'second');
      assert.deepEqual(readdirSync(folder), ['note.json']);
    });
  }

  test('a flush before the exit writes what is still on its way', () => {
    const { store, onDisk } = setupSlowDisk();
    store.flush();
    assert.equal(onDisk().text, 'first');
  });

  test('a change during a write follows right after it when its delay is over', async () => {
    const { store, finish, timers, started, onDisk } = setupSlowDisk();
    store.set({ text: 'second', size: 2 });
    timers.advance(250);
    assert.equal(started(), 1);
    await finish();
    assert.equal(onDisk().text, 'second');
  });
});
