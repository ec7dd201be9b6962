import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import { encodeTransferError } from '../../../shared/online/transfer-contract';
import { cleanErrorText } from '../../state/bridge/error-text';
import { newestToast, pauseToasts, toast, useToastStore } from './toast-queue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  toast.dismiss();
  vi.useRealTimers();
});

const titles = () => useToastStore.getState().toasts.map(({ title }) => title);
const newest = () => newestToast(useToastStore.getState());

test('keeps the last five, each for its own time', () => {
  for (const title of ['1', '2', '3', '4', '5', '6']) toast.success(title);
  toast.warning('7');
  assert.deepEqual(titles(), ['3', '4', '5', '6', '7']);
  vi.advanceTimersByTime(4_500);
  assert.deepEqual(titles(), ['7']);
  vi.advanceTimersByTime(3_500);
  assert.deepEqual(titles(), []);
});

test('the same id again replaces the toast and starts its time anew', () => {
  toast.info('locking', { id: 'lock' });
  toast.success('saved', { duration: 0 });
  vi.advanceTimersByTime(4_000);
  const createdAt = useToastStore.getState().toasts[0]?.createdAt;
  toast.info('locked', { id: 'lock' });
  vi.advanceTimersByTime(4_000);
  assert.deepEqual(titles(), ['saved', 'locked']);
  assert.deepEqual([newest()?.version, newest()?.createdAt], [2, createdAt]);
});

test('pointing at a toast holds the time of all', () => {
  toast.warning('look');
  vi.advanceTimersByTime(3_000);
  pauseToasts(true);
  toast.success('while held');
  vi.advanceTimersByTime(60_000);
  pauseToasts(false);
  vi.advanceTimersByTime(4_999);
  assert.deepEqual(titles(), ['look']);
  vi.advanceTimersByTime(1);
  assert.deepEqual(titles(), []);
});

test('an error says what the user may read of it', () => {
  toast.error('Failed', new Error('it is full'));
  assert.equal(newest()?.description, 'it is full');
  toast.error('Failed', new Error('it is full'), { description: 'No room left' });
  assert.equal(newest()?.description, 'No room left');
  assert.equal(toast.info('  '), null);
});

test('what is left of an error that came from the core', () => {
  const cases: Array<[unknown, string]> = [
    [new Error('CoreError: Too many services'), 'Too many services'],
    ['TypeError: Error: nested', 'nested'],
    ['Errors are fine', 'Errors are fine'],
    [new Error(encodeTransferError({ code: 'offline', message: 'Took too long' })), 'Took too long'],
    [{ message: 'not an error' }, ''],
  ];
  for (const [error, expected] of cases) assert.equal(cleanErrorText(error), expected);
  assert.equal(cleanErrorText(`${'x'.repeat(239)}😀`), 'x'.repeat(239)); // no half emoji
});
