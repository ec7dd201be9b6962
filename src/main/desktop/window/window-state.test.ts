import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, test } from 'vitest';
import { nullLogger } from '../../base/logging/logger';
import { openWindowState, readWindowPlacement } from './window-state';

const folder = mkdtempSync(join(tmpdir(), 'window-state-'));
afterAll(() => rmSync(folder, { recursive: true }));

const bounds = { x: -20, y: 0, width: 900, height: 700 };
const files: Array<[name: string, content: string, read: object, isSetAside: boolean]> = [
  ['empty', '{}', { bounds: null, maximized: false, gpuCrashes: [] }, false],
  [
    'bad-marks',
    JSON.stringify({ bounds, maximized: true, closedHintShown: 'yes', gpuCrashes: 7 }),
    { bounds, maximized: true, closedHintShown: false, gpuCrashes: [] },
    false,
  ],
  [
    'bad-place',
    JSON.stringify({ bounds: { ...bounds, width: 50 }, maximized: true, closedHintShown: true }),
    { bounds: null, maximized: false, closedHintShown: false },
    true,
  ],
  ['no-json', '{"bounds":', { bounds: null, maximized: false }, true],
];
for (const [name, content, read, isSetAside] of files) {
  test(`a start with this state file: ${name}`, () => {
    const path = join(folder, `${name}.json`);
    writeFileSync(path, content);
    const before = readWindowPlacement(path);
    const state = openWindowState({ path, log: nullLogger }).get();
    assert.deepEqual({ ...state, ...read }, state);
    assert.deepEqual(before, { bounds: state.bounds, maximized: state.maximized });
    assert.equal(
      readdirSync(folder).some((file) => file.startsWith(`${name}.json.corrupt-`)),
      isSetAside,
    );
  });
}

test('what cannot be stored changes nothing', () => {
  const path = join(folder, 'kept.json');
  const state = openWindowState({ path, log: nullLogger });
  state.update({ bounds });
  assert.throws(() => state.update({ bounds: { ...bounds, x: 200_000 } }));
  state.flush();
  assert.deepEqual(JSON.parse(readFileSync(path, 'utf8')).bounds, bounds);
});
