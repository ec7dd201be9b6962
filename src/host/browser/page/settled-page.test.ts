import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSettledPage } from './settled-page';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setup(usedSize: number) {
  const sent: string[] = [];
  const send = async (command: string) => {
    sent.push(command);
    return { usedSize };
  };
  const stage = { isShown: false };
  const page = createSettledPage({ target: () => ({ send: send as never }), isShown: () => stage.isShown });
  const countTidied = async (afterMs: number) => {
    await vi.advanceTimersByTimeAsync(afterMs);
    return sent.filter((command) => command === 'HeapProfiler.collectGarbage').length;
  };
  return { page, stage, countTidied };
}

test('a page is tidied up once, after its last load and when nobody looks at it', async () => {
  const { page, stage, countTidied } = setup(5e6);
  stage.isShown = true;
  page.noteLoaded();
  expect(await countTidied(9_000)).toBe(0);
  page.noteLoaded();
  expect(await countTidied(15_000)).toBe(0);
  stage.isShown = false;
  expect(await countTidied(10_000)).toBe(1);
  expect(await countTidied(300_000)).toBe(1);
});

test('a page that would stand still for long, or has gone, is left alone', async () => {
  const large = setup(100e6);
  large.page.noteLoaded();
  expect(await large.countTidied(60_000)).toBe(0);
  const gone = setup(5e6);
  gone.page.noteLoaded();
  gone.page.end();
  expect(await gone.countTidied(60_000)).toBe(0);
});
