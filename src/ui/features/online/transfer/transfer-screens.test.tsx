// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test } from 'vitest';
import type {
  IncomingTransfer,
  OutgoingTransfer,
  TransferPeer,
  TransferStatus,
} from '../../../../shared/online/transfer-status';
import { hasButton, press, screenText, showScreen } from '../../../../testing/fixtures/shown-screen';
import { testService } from '../../../../testing/fixtures/test-views';
import { useToastStore } from '../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../state/store/app-store';
import { IncomingDialog } from './incoming/incoming-dialog';
import { buildTransferAcceptInput } from './incoming/review-rules';
import { MovingScreen } from './moving-screen';
import { SendDialog } from './send/send-dialog';
import { TransferPeersSection } from './settings/peers-section';
import { TransferHost } from './transfer-host';
import { openTransferSend, useTransferStore } from './transfer-store';

const FINGERPRINT = 'AAAA-BBBB-CCCC-DDDD';
const service = testService('chat-aaaaaa', { name: 'Payroll' });
/**
 * Shares its sourceId with the user's own service, as if that service were arriving on the
 * computer that it came from. The last test depends on this.
 */
const arriving = { sourceId: service.id, type: service.type, name: 'Payroll', bytes: 10, warnings: [] };
/**
 * The changed pin together with a fingerprint is what makes the trust button appear.
 */
const changedPeer = {
  desktopClientId: 'peer',
  name: 'Laptop',
  platform: 'linux',
  appVersion: '1.0.0',
  online: true,
  lastSeenAt: '2030-01-01T00:00:00Z',
  signedInAt: '2029-12-31T12:00:00Z',
  keyFingerprint: FINGERPRINT,
  supported: true,
  pin: 'changed',
} satisfies TransferPeer;
const times = { totalBytes: 10, createdAt: '2030-01-01T00:00:00Z', expiresAt: '2030-01-02T00:00:00Z', error: null };
/**
 * The two ids differ on purpose: a cancel must send 'tl', while the history is searched for 'id'.
 */
const outgoing: OutgoingTransfer = {
  ...times,
  id: 'id',
  localId: 'tl',
  to: changedPeer,
  mode: 'move',
  services: [arriving],
  status: 'ready',
  phase: 'waiting',
};
const incoming: IncomingTransfer = {
  ...times,
  id: 'id',
  from: changedPeer,
  mode: 'move',
  services: [arriving],
  status: 'ready',
  phase: null,
};
const statusWith = (more: Partial<TransferStatus>): TransferStatus => ({
  available: true,
  reason: null,
  deviceKey: null,
  incomingCount: 0,
  outgoing: [],
  ...more,
});
const lastToast = () => useToastStore.getState().toasts.at(-1)?.title;

// The stores are shared by all tests of the module, so what one leaves behind would reach the
// next. The transfer store goes back to its initial state; of the app store only the services and
// their states are set again.
beforeEach(() => {
  useTransferStore.setState(useTransferStore.getInitialState());
  useAppStore.setState({ services: [service], states: {} });
});

// The peer counts as trusted when the dialog opens, so sending is possible at first. The refusal
// makes the dialog ask for the peers again, and only that second answer carries the changed pin.
test('a key that changed after the list was loaded blocks the send', async () => {
  openTransferSend({ serviceIds: [service.id] });
  const core = await showScreen(SendDialog);
  await act(() => core.request('transfer:peers').answer([{ ...changedPeer, pin: 'trusted' }]));
  await press('Send to Laptop');
  // The code travels inside the text of the error, in the form that parseTransferError reads.
  await act(() => core.request('transfer:send').fail('TRANSFER_ERROR {"code":"peer_key_changed","message":""}'));
  await act(() => core.request('transfer:peers').answer([changedPeer]));
  expect(screenText()).toContain('The security key of Laptop changed');
  expect(hasButton(/^Send/)).toBe(false);
});

test('the fingerprint that was shown is the one that is trusted', async () => {
  useTransferStore.setState({ peers: { state: 'ready', data: [changedPeer], error: null } });
  const core = await showScreen(() => <TransferPeersSection canSend />);
  expect(hasButton('Send session')).toBe(false);
  await press('Trust new key');
  await press('It matches, trust it');
  const request = core.request('transfer:trustPeer');
  expect(request.args).toEqual(['peer', FINGERPRINT]);
  // The answer takes the place of the stored peer without a reload of the list, and that alone
  // enables the send button.
  await act(() => request.answer({ ...changedPeer, pin: 'trusted' }));
  expect(hasButton('Send session')).toBe(true);
});

test('the moving screen cancels after asking', async () => {
  useTransferStore.setState({ status: statusWith({ outgoing: [outgoing] }) });
  // The key equals the localId of the outgoing transfer, which links the service to it.
  useAppStore.setState({ states: { [service.id]: { transfer: { key: 'tl', mode: 'move' } } as never } });
  const core = await showScreen(() => <MovingScreen service={service} />);
  await press('Cancel transfer');
  expect(screenText()).toContain('Cancel the transfer to Laptop?');
  // Both buttons have the same label: the first press opened the question and this one confirms
  // it.
  await press('Cancel transfer');
  expect(core.request('transfer:cancel').args).toEqual(['tl']);
});

// The transfer leaves the incoming list while its review is open, so the dialog has to find the
// outcome in the history under the same id.
test('an open review tells what has become of its transfer', async () => {
  useTransferStore.setState({ incoming: [incoming], incomingLoaded: true, review: { open: true, id: 'id' } });
  await showScreen(IncomingDialog);
  expect(hasButton('Accept')).toBe(true);
  await act(async () =>
    useTransferStore.setState({
      incoming: [],
      history: [{ id: 'id', direction: 'incoming', status: 'expired' } as never],
    }),
  );
  expect(screenText()).toContain('The transfer expired');
});

// The three endings differ only in the history entry. An import that kept the source must not be
// reported as a plain move.
test.each([
  [{ status: 'imported' }, 'Payroll moved to Laptop'],
  [{ status: 'imported', sourceKept: true }, 'Sessions weren’t removed from this PC'],
  [{ status: 'rejected' }, 'Laptop declined the transfer'],
])('an outgoing transfer that ends as %j is reported', async (entry, title) => {
  useTransferStore.setState({ status: statusWith({ outgoing: [outgoing] }) });
  const core = await showScreen(TransferHost);
  // The first status held the transfer and this one does not. Its absence makes the watcher ask
  // for the history, which is answered next.
  await act(async () => core.push('transfer:changed', statusWith({})));
  await act(() => core.request('transfer:history').answer([{ id: 'id', direction: 'outgoing', ...entry }]));
  expect(lastToast()).toBe(title);
});

// Both arriving services ask to replace the same one. In a move the first gets it and the twin is
// left out. In a copy the first would replace the service that it is a copy of, so it drops out
// and the twin gets the place.
test('no service is replaced twice, and none by a copy of itself', () => {
  const twin = { ...arriving, sourceId: 'chat-bbbbbb' };
  const choices = new Map([arriving, twin].map(({ sourceId }) => [sourceId, service.id]));
  const replacers = (mode: 'move' | 'copy') =>
    buildTransferAcceptInput([arriving, twin], mode, choices, useAppStore.getState()).replaced.map(
      ({ sourceId }) => sourceId,
    );
  expect([replacers('move'), replacers('copy')]).toEqual([[service.id], [twin.sourceId]]);
});
