// @vitest-environment happy-dom
import { act, type ComponentType } from 'react';
import { expect, test } from 'vitest';
import type { LiveViewStatus } from '../../../../shared/sharing/live-view-status';
import { hasButton, press, screenText, showScreen } from '../../../../testing/fixtures/shown-screen';
import { LIVE_VIEW_OFF, sampleSession } from '../../../../testing/played-core/live-view-samples';
import { newestToast, useToastStore } from '../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../state/store/app-store';
import { elapsedClock } from '../../../texts/time-format';
import { liveViewResource } from './live-view-store';
import { formatBitrate, formatSas } from './session-texts';
import { ControlTab } from './settings/control-tab';
import { LiveViewMasterCard } from './settings/master-card';
import { LiveViewBannerSlot, LiveViewLockBanners } from './signs/banner-slots';

/**
 * Plays live view screens against a core whose requests the test answers or fails by hand. A test
 * shows a screen, pushes a status into liveViewResource as the core would, acts on the page and
 * then checks the request, the text or the newest toast. Status changes, clicks and answers run
 * inside act, so React has settled before the next check.
 */
const ON = { ...LIVE_VIEW_OFF, enabled: true, pinSet: true };
/**
 * The facts are laid over ON and not over the status before, so nothing carries over: an empty
 * object means enabled with the sessions of the base sample.
 */
const setStatus = (facts: Partial<LiveViewStatus>) => act(async () => liveViewResource.set({ ...ON, ...facts }));
const lastToast = () => newestToast(useToastStore.getState());
const click = (selector: string, index = 0) =>
  act(async () => document.querySelectorAll<HTMLElement>(selector)[index]!.click());
const submit = () => act(async () => document.querySelector('form')!.requestSubmit());

async function show(Screen: ComponentType) {
  // The status has to be there before the first render, or the screen would start out without
  // data.
  await setStatus({});
  return showScreen(Screen);
}

async function fill(values: Record<string, string>) {
  for (const [name, value] of Object.entries(values)) {
    const field = document.querySelector(`input[name=${name}]`)!;
    // React keeps track of an input's value through a setter on the element itself. Going through
    // the prototype's setter passes that by, so React sees a difference when the input event
    // arrives and calls the change handler.
    Reflect.set(HTMLInputElement.prototype, 'value', value, field);
    await act(async () => field.dispatchEvent(new Event('input', { bubbles: true })));
  }
}

test('writes clocks, rates and codes', () => {
  expect([elapsedClock(3_600_000), elapsedClock(61_000)]).toEqual(['1:00:00', '1:01']);
  // The unit is chosen before rounding, so 999.6 stays in kbps and rounds to 1000. The second case
  // shows the decimal comma of the locale.
  expect([formatBitrate(999.6, 'en-US'), formatBitrate(1_500, 'id-ID')]).toEqual(['1000 kbps', '1,5 Mbps']);
  // A code that does not have six digits gives null instead of a wrongly split text.
  expect([formatSas('042917'), formatSas('42917')]).toEqual(['042 917', null]);
});

test('the banner follows a session from its request to its end', async () => {
  const core = await show(LiveViewBannerSlot);
  await setStatus({ sessions: [sampleSession({ state: 'connected' })] });
  expect(screenText()).toContain(
    'Live View request · WhatsApp · from Firefox · Android · Indonesia · waiting for the PIN',
  );
  // Before the PIN is accepted the code is on show, but there is no control yet that could be
  // paused.
  expect([screenText().includes('Session code 042 917'), hasButton(/^Pause/)]).toEqual([true, false]);

  // The spaces around the name check that it is trimmed before it goes into the text.
  const session = sampleSession({ member: { id: 'm', name: ' Sari ' } });
  await setStatus({ sessions: [session] });
  expect(screenText()).toContain('Live View started: WhatsApp viewed by Sari (team member) from Firefox');
  await press('End Live View of WhatsApp');
  const stop = core.request('liveView:stop');
  expect(stop.args).toEqual([session.sid]);
  // A failed stop must leave a toast, as the session goes on.
  await act(() => stop.fail());
  expect(lastToast()?.title).toBe('The session could not be ended');

  // The end is told by the session missing from the status; the reason and the length come from
  // the history, which is asked for next.
  await setStatus({});
  // 90 seconds round to 2 minutes, because 90 / 60 = 1.5 is rounded up.
  const entry = { ...session, endedAt: new Date(Date.parse(session.startedAt) + 90_000).toISOString(), reason: 'idle' };
  await act(() => core.request('liveView:history').answer([entry]));
  expect([screenText(), lastToast()?.description]).toEqual(['Live View ended.', '2 min · No activity']);
});

test('the lock screen can take the control away but not give it, and the privacy screen shows nothing', async () => {
  await show(LiveViewLockBanners);
  await setStatus({ sessions: [sampleSession()] });
  expect(hasButton(/^Pause/)).toBe(true);
  // Once paused, neither Pause nor Resume is offered at the lock, but End stays.
  await setStatus({ sessions: [sampleSession({ remotePaused: true })] });
  expect([hasButton(/^Resume/), hasButton(/^End/)]).toEqual([false, true]);
  await setStatus({ sessions: [sampleSession({ video: 'neutral', neutralReason: 'privacy_screen' })] });
  expect(screenText()).toBe('');
});

test('after too many wrong PINs it takes a new one, and the secret of the app lock once the core asks for it', async () => {
  useAppStore.setState(({ lock }) => ({ lock: { ...lock, configured: true, method: 'password' } }));
  // Live view is off because of the wrong PINs, so the switch has to lead to a form for a new PIN.
  const core = await show(() => <LiveViewMasterCard status={{ ...ON, enabled: false, disabledReason: 'pin_abuse' }} />);
  await click('[role=switch]');
  // Both pairs are stopped on the page: the problem is shown and no request is waiting at the
  // core.
  for (const [next, repeated, problem] of [
    ['890123', '890123', 'too easy'],
    ['135790', '135791', 'do not match'],
  ] as const) {
    await fill({ next, repeated });
    await submit();
    expect([screenText().includes(problem), core.waiting().includes('liveView:setEnabled')]).toEqual([true, false]);
  }
  // Spaces and hyphens are dropped before the comparison, so this matches 135790, which is still
  // in the first field.
  await fill({ repeated: '13 57-90' });
  await submit();
  // The refusal makes the form ask for the secret; the PIN typed before is kept and sent again
  // with it.
  await act(() => core.request('liveView:setEnabled').answer({ ok: false, reason: 'lock_secret_required' }));
  await fill({ secret: 'open sesame' });
  await submit();
  const request = core.request('liveView:setEnabled');
  expect(request.args).toEqual([true, { pin: '135790', lockSecret: 'open sesame' }]);
  await act(() => request.answer({ ok: true }));
  expect(lastToast()?.title).toBe('Live View turned on');
});

test('of two quick choices only the last is answered', async () => {
  const core = await show(() => <ControlTab status={ON} />);
  await click('[role=radio]', 1);
  await click('[role=radio]', 0);
  // Kept to compare by identity: a toast about the overtaken choice would be a new object and fail
  // the check below.
  const before = lastToast();
  await act(() => core.request('liveView:setOptions').fail());
  expect(lastToast()).toBe(before);
  await act(() => core.request('liveView:setOptions').answer({ ok: true }));
  expect(lastToast()?.title).toBe('Simultaneous control: Shared (owner mode)');
});
