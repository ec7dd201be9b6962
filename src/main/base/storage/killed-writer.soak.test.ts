// Whenever a process dies while it writes a state file, the file is whole and holds the last change that was done.
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, beforeAll, test } from 'vitest';

const KILLS = 200;
const AT_ONCE = 8;
const TIMEOUT_MS = 120_000; // starting so many processes takes long on a busy machine
const folder = mkdtempSync(join(tmpdir(), 'killed-'));
const writer = join(folder, 'endless-writer.mjs');

beforeAll(() =>
  build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true },
    build: {
      ssr: join(import.meta.dirname, '../../../testing/fixtures/endless-writer.ts'),
      outDir: folder,
      emptyOutDir: false,
      rollupOptions: { output: { entryFileNames: 'endless-writer.mjs' } },
    },
  }),
);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

async function killWhileWriting(path: string, mode: string): Promise<number> {
  const child = spawn(process.execPath, [writer, path, mode], { stdio: ['ignore', 'pipe', 'inherit'] });
  const closed = once(child, 'close');
  let output = '';
  child.stdout.on('data', (data) => {
    output += data;
  });
  await Promise.race([once(child.stdout, 'data'), closed]);
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 20));
  child.kill('SIGKILL');
  const [, signal] = await closed;
  assert.equal(signal, 'SIGKILL');
  return Number(output.slice(0, output.lastIndexOf('\n')).split('\n').at(-1));
}

for (const mode of ['at once', 'background']) {
  test(
    `a killed process leaves a whole file: ${mode}`,
    async () => {
      const killInTurn = async (path: string) => {
        let lastCount = 0;
        for (let kill = 0; kill < KILLS / 2 / AT_ONCE; kill++) {
          const certainCount = await killWhileWriting(path, mode);
          if (certainCount === 0 && lastCount === 0 && !existsSync(path)) continue; // no write was through yet
          const { count, copies } = JSON.parse(readFileSync(path, 'utf8'));
          assert.ok(count >= Math.max(lastCount, certainCount), `${count} after ${lastCount} and ${certainCount}`);
          assert.deepEqual([copies.length, new Set(copies)], [2_000, new Set([count])]);
          lastCount = count;
        }
      };
      await Promise.all(Array.from({ length: AT_ONCE }, (_, lane) => killInTurn(join(folder, `${mode}-${lane}.json`))));
    },
    TIMEOUT_MS,
  );
}
