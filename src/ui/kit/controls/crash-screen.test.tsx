// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { beforeEach, test, vi } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { ErrorBoundary } from './error-boundary';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

beforeEach(() => {
  vi.resetModules();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

function render(content: React.ReactNode) {
  const element = document.createElement('div');
  act(() => createRoot(element, { onCaughtError() {} }).render(content));
  return element;
}

test('the first crash starts the view again, the second one needs a fresh page', async () => {
  installManualBridge();
  const { CrashBoundary } = await import('./crash-screen');
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {});
  let isBroken = true;
  const Fragile = () => {
    if (isBroken) throw new Error('broken');
    return <p>works</p>;
  };
  const press = (element: HTMLElement) => act(() => element.querySelector('button')!.click());

  const first = render(
    <CrashBoundary>
      <Fragile />
    </CrashBoundary>,
  );
  assert.equal(first.querySelector('[data-reported]')?.getAttribute('data-reported'), 'true');
  isBroken = false;
  press(first);
  assert.equal(first.textContent, 'works');
  assert.equal(reload.mock.calls.length, 0);

  isBroken = true;
  const second = render(
    <CrashBoundary>
      <Fragile />
    </CrashBoundary>,
  );
  press(second);
  assert.equal(reload.mock.calls.length, 1);
  assert.ok(second.querySelector('button')!.disabled);
});

test('a broken piece leaves the others alone', () => {
  const Broken = () => {
    throw new Error('broken');
  };
  const failures: unknown[] = [];
  const element = render(
    <>
      <ErrorBoundary onError={(error) => failures.push(error)}>
        <Broken />
      </ErrorBoundary>
      <p>here</p>
    </>,
  );
  assert.deepEqual([element.textContent, failures.length], ['here', 1]);
});

test('an error past every boundary leaves a way back instead of an empty page', async () => {
  installManualBridge();
  const { createUncaughtErrorRecovery } = await import('../../boot/uncaught-errors');
  const Broken = () => {
    throw new Error('broken');
  };
  let reloads = 0;
  const element = document.createElement('div');
  const recover = createUncaughtErrorRecovery(
    () => root,
    () => reloads++,
  );
  const root: Root = createRoot(element, { onUncaughtError: (error) => recover(error) });
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false }); // `act` would throw the error at the test instead
  root.render(<Broken />);
  await vi.waitFor(() => element.querySelector('button')!.click());
  assert.equal(reloads, 1);
});
