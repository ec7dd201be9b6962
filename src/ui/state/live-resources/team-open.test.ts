import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import type { AccountState } from '../../../shared/online/account-state';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { useAppStore } from '../store/app-store';
import { setAccountStatus } from './account-status';
import { forgetTeamPinWithAccount, openTeamItem, submitTeamOpenPin, teamOpenStore } from './team-open';

const item = { teamId: 't', view: 'inbox' } as const;
const signIn = (id: string) => setAccountStatus({ phase: 'signed_in', account: { id } } as AccountState);

function lock({ configured = true, app = false, services = [] as string[] }) {
  const { lock, settings } = useAppStore.getState();
  useAppStore.setState({
    lock: { ...lock, configured, protectedServices: services },
    settings: { ...settings, lock: { ...settings.lock, app } },
  });
}

test('the first opening for an account proves the PIN, where the lock guards anything', async () => {
  const { request, waiting } = installManualBridge();
  onTestFinished(forgetTeamPinWithAccount());
  signIn('ani');
  for (const unguarded of [{ configured: false, app: true }, { app: false }]) {
    lock(unguarded);
    const opening = openTeamItem(item);
    await request('team:open').answer();
    assert.deepEqual(await opening, { ok: true });
  }

  lock({ services: ['wa-1'] });
  assert.equal(await openTeamItem(item, { external: true }), 'pin');
  assert.deepEqual(waiting(), []);

  const wrong = submitTeamOpenPin('000000');
  await request('team:open').fail('PIN salah');
  assert.deepEqual(await wrong, { ok: false, detail: 'PIN salah' });
  assert.notEqual(teamOpenStore.getState().pending, null);

  const right = submitTeamOpenPin('123456');
  const sent = request('team:open');
  assert.deepEqual(sent.args, [item, { pin: '123456', external: true }]);
  await sent.answer();
  assert.deepEqual([await right, teamOpenStore.getState().pending], [{ ok: true }, null]);

  void openTeamItem(item);
  assert.deepEqual(request('team:open').args, [item]);
  setAccountStatus({ phase: 'signed_out', account: null } as AccountState);
  signIn('ani');
  assert.equal(await openTeamItem(item), 'pin');
});
