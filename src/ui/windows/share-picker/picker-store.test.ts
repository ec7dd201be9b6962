/*
 * Drives the picker's actions against a bridge whose answer the test changes between calls, and
 * reads the outcome from the shared store. The steps build on each other: the source picked in the
 * second must outlast the cancelled chooser in the third, so that share has a token to send and
 * gets the refusal.
 */
import { expect, test } from 'vitest';
import type { PickerBridge, ScreenShareSourceList } from '../../../shared/sharing/screen-share';
import { createPickerActions, selectedSource, usePicker } from './picker-store';

const list = (state: ScreenShareSourceList['state'], ...tokens: string[]): ScreenShareSourceList => ({
  state,
  sources: tokens.map((token) => ({ token, kind: 'screen', label: '', detail: null, thumbnail: null })),
  nextRefreshMs: 60_000,
});

test('says why there is nothing to share yet, and keeps a choice that was made before', async () => {
  let answer = list('unavailable');
  const invoke = async (name: string) =>
    name === 'screenShare:choose' ? { ok: false, reason: 'no_local_input' } : answer;
  const actions = createPickerActions({ invoke, on: () => () => {} } as unknown as PickerBridge);
  // Set by hand because start is not called; without a request pickSystem and share return at
  // once.
  usePicker.setState({ request: { requestId: 'request-1' } as never });
  const notice = () => usePicker.getState().notice;

  await actions.pickSystem();
  expect(notice()).toBe('chooserRefused'); // a double click
  answer = list('ok', 'a-screen');
  await actions.pickSystem();
  expect([notice(), selectedSource(usePicker.getState())?.token]).toEqual([null, 'a-screen']);
  answer = list('empty');
  await actions.pickSystem();
  expect([notice(), selectedSource(usePicker.getState())?.token]).toEqual(['chooserCancelled', 'a-screen']);
  await actions.share();
  expect([notice(), usePicker.getState().isSharing]).toEqual(['no_local_input', false]);
});
