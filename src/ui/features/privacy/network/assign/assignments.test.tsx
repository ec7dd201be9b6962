// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { installManualBridge } from '../../../../../testing/fixtures/manual-bridge';
import { service } from '../../../../../testing/played-core/scenes';
import { setServicesBase } from '../../../../state/store/services';
import { useAssignments } from './assignments';

// Tells React that this environment supports `act`; otherwise it warns about each use.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('a profile counts as chosen for a service only when the person let its page go', async () => {
  const core = installManualBridge();
  const chat = service('whatsapp', 1, { networkProfileId: null });
  setServicesBase([chat]);
  let assignments: ReturnType<typeof useAssignments> | undefined;
  const Probe = () => {
    assignments = useAssignments('office');
    return null;
  };
  // `chat` has no profile yet, so the hook starts with an empty set.
  await act(async () => createRoot(document.createElement('div')).render(<Probe />));
  // The render that follows replaces `assignments`, so that its `apply` knows the new tick.
  await act(async () => assignments!.toggle(chat.id));
  // The starting set stays empty in both rounds, so the service counts as changed and is sent each
  // time.
  for (const [networkProfileId, isDone] of [
    [null, false],
    ['office', true],
  ] as const) {
    // Not awaited yet: `apply` waits for the answer that the next line gives.
    const outcome = assignments!.apply('office');
    await core.request('services:update').answer({ ...chat, networkProfileId });
    expect(await outcome).toBe(isDone);
  }
});
