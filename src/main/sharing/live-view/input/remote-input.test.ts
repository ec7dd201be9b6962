/*
 * Checks remote input in two layers. Tables feed single messages, keys and raw selections to the
 * functions that classify, plan and judge them, with no page behind. The later tests send messages
 * through a whole session on the memory host and compare what its page received, in order. They
 * share `setup`, which fixes Linux, service 'a' and input that stays "on". Most steps run
 * asynchronously, so a test has to settle or wait before it looks at the acts.
 */
import { expect, test, vi } from 'vitest';
import type { RemoteAct } from '../../../../host/api';
import { createTestManager } from '../../../../testing/fixtures/test-manager';
import { testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import type { Logger } from '../../../base/logging/log';
import type { CopyOutcome, RemoteInputMessage } from './contract';
import { planRemoteInput } from './input-plan';
import { createRemoteInput } from './remote-input';
import { classifyRemoteKey } from './remote-keys';
import { copyOutcome } from './selection-copy';

const modsOf = (held = '') => ({
  s: held.includes('s'),
  c: held.includes('c'),
  a: held.includes('a'),
  m: held.includes('m'),
});
/**
 * The code stays empty, so the letter itself decides and the key's place has no say.
 */
const key = (name: string, held = '', a: 'down' | 'up' = 'down') =>
  ({ t: 'k', a, key: name, code: '', mods: modsOf(held) }) as const;
const mouse = (a: 'down' | 'up', x = 0.5) => ({ t: 'm', a, x, y: 0.5, b: 'left', c: 1, mods: modsOf() }) as const;
const move = (x: number) => ({ t: 'm', a: 'move', x, y: 0.5, mods: modsOf() }) as const;

test.each([
  ['linux', 'c', 'c', 'copy'],
  ['darwin', 'c', 'c', 'not_allowlisted'],
  ['darwin', 'm', 'y', 'not_allowlisted'],
  ['linux', 'cs', 'Z', 'redo'],
  ['linux', 's', 'Delete', 'cut'],
  ['darwin', 's', 'Delete', 'inject'],
  ['linux', 'ca', 'a', 'not_allowlisted'],
  ['linux', 'cs', 'L', 'not_allowlisted'],
  ['linux', '', 'F5', 'function_key'],
  ['linux', 'm', 'ArrowUp', 'meta'],
  ['linux', 's', 'Escape', 'escape_combo'],
  ['linux', 'c', 'Tab', 'tab_combo'],
  ['linux', 'a', 'ArrowLeft', 'modifier_combo'],
  ['linux', 'c', 'PageDown', 'modifier_combo'],
  ['linux', 'cs', 'ArrowLeft', 'inject'],
  ['darwin', 'm', 'Backspace', 'inject'],
  ['darwin', 'm', 'Delete', 'modifier_combo'],
])('on %s, with "%s" held, %s is %s', (platform, held, name, expected) => {
  // Looks through all values of the verdict, so one column can name an action, a command or a
  // reason for blocking.
  expect(Object.values(classifyRemoteKey(key(name, held), platform))).toContain(expected);
});

// The view is 1000 by 500, so y 0.5 gives 250. An x of 1.002 still counts and is held to the last
// column, 999; 1.0021 is outside.
test.each<[string, RemoteInputMessage, object | null]>([
  ['the paste key', key('v', 'c'), { reason: 'paste_key' }],
  ['the end of a shortcut', key('a', 'c', 'up'), null],
  ['Enter', key('Enter'), { events: [{ type: 'keyDown' }, { type: 'char', key: '\r' }] }],
  ['Control and Enter', key('Enter', 'c'), { events: [{ type: 'keyDown', modifiers: ['control'] }] }],
  ['the last column', mouse('down', 1.002), { events: [{ x: 999, y: 250, pressedButtons: 1 }] }],
  ['the middle button', { ...mouse('down'), b: 'middle' }, { reason: 'blocked_button' }],
  ['beside the view', mouse('down', 1.0021), { reason: 'outside' }],
  ['the wheel', { t: 'w', x: 0, y: 0, dx: 10, dy: -40 }, { events: [{ deltaX: -10, deltaY: 40 }] }],
  ['typed text', { t: 'text', s: 'a\r\nb\tc\x1b' }, { text: 'a\nbc' }],
  ['pasted text', { t: 'cmd', n: 'paste', s: 'a\r\nb\tc' }, { text: 'a\nb\tc' }],
])('plans %s', (_, message, expected) => {
  const step = planRemoteInput(message, { platform: 'linux', view: { width: 1_000, height: 500 }, held: new Set() });
  // Wrapped in an object because the expected step may be null, which toMatchObject does not take
  // by itself.
  expect({ step }).toMatchObject({ step: expected });
});

// The limit counts letters, not UTF-16 units: 20,001 times "x" is too long, while 20,000 emoji
// pass although they take 40,000 units.
test.each([
  [{ b: true, t: 'secret' }, { error: 'blocked' }],
  [{ b: false, t: '' }, { error: 'empty' }],
  [{ b: false, t: 'x'.repeat(20_001) }, { error: 'too_long' }],
  [{ b: false, t: '😀'.repeat(20_000) }, { text: '😀'.repeat(20_000) }],
])('judges a selection %#', (raw, expected) => expect(copyOutcome(raw)).toEqual(expected));

async function setup() {
  const { manager, open, drive, gate, settle, timers } = createTestManager(createMemoryHost(), {
    services: [testService('a')],
  });
  await open('a');
  manager.remote.setRemoteControl('a', { notice() {}, offerUrl() {} });
  const answers: CopyOutcome[] = [];
  const viewer = { takesText: true };
  const onRefused = vi.fn();
  const input = createRemoteInput(
    { views: manager, platform: 'linux', timers, log: { warn: vi.fn() } as unknown as Logger },
    {
      sid: 's',
      serviceId: () => 'a',
      inputState: () => 'on',
      // A push returns the new length, which is above 0 here, so the answer is `takesText` alone.
      answerCopy: (outcome) => answers.push(outcome) > 0 && viewer.takesText,
      onRefused,
    },
  );
  const acts = (): RemoteAct[] => drive('a').remoteActs();
  return { input, acts, answers, viewer, onRefused, drive, gate, settle, timers };
}

test('keeps the order, lets only the newest move wait, and refuses when the queue is full', async () => {
  const { input, acts } = await setup();
  input.apply({ t: 'text', s: 'first' });
  // The text is still under way during this loop, so each move replaces the one before, and only
  // the last, at 300 / 600 = 0.5, is left.
  for (let step = 1; step <= 300; step++) input.apply(move(step / 600));
  const taken = Array.from({ length: 256 }, () => input.apply(key('End')));
  // The waiting move takes one of 256 places, so 255 keys fit and the one at index 255 is refused.
  // With the text and the move that makes 257 acts.
  expect(taken.indexOf(false)).toBe(255);
  await vi.waitFor(() => expect(acts()).toHaveLength(257));
  expect(acts().slice(0, 3)).toMatchObject([{ text: 'first' }, { type: 'mouseMove', x: 400 }, { key: 'End' }]);
});

test('a lock keeps everything from the page but the release of a held button', async () => {
  const { input, acts, gate, settle, onRefused } = await setup();
  input.apply(mouse('down'));
  await settle();
  gate(({ locked }) => locked.add('a'));
  input.apply(move(0.5));
  await settle();
  // A lost move does no harm, so it is not reported. The refused release and text below are.
  expect(onRefused).not.toHaveBeenCalled();
  input.apply(mouse('up'));
  input.apply({ t: 'text', s: 'never' });
  await settle();
  expect(onRefused).toHaveBeenCalled();
  input.letGo('a');
  // The first call releases the button, because its refused mouse-up left it noted as pressed. The
  // second finds nothing pressed and adds no act.
  input.letGo('a');
  expect(acts()).toMatchObject([{ type: 'mouseDown' }, { type: 'mouseUp', button: 'left', x: 400 }]);
});

test('a cut deletes only what has reached the viewer', async () => {
  const { input, acts, answers, viewer, drive, settle } = await setup();
  drive('a').answerCode(() => ({ b: false, t: 'chosen' }));
  for (const takesText of [false, true]) {
    viewer.takesText = takesText;
    input.apply(key('x', 'c'));
    await settle();
  }
  expect(answers).toEqual([{ text: 'chosen' }, { text: 'chosen' }]);
  // Two answers but one delete: in the first round the viewer did not take the text, so the
  // selection had to stay.
  expect(acts()).toEqual([{ type: 'edit', command: 'delete' }]);
});
