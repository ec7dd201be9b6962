// What comes up by itself, in the smallest window: everybody can read and operate it, and every text is there.
import { afterAll, beforeAll, test } from 'vitest';
import { type PageTrial, tryPage } from '../../testing/desk/try-page';
import { LIVE_VIEW_OFF, sampleSession } from '../../testing/played-core/live-view-samples';

let trial: PageTrial;
beforeAll(async () => {
  trial = await tryPage({ width: 720, height: 540 });
  await trial.page.addInitScript(() => localStorage.clear()); // some are shown only once
});
afterAll(() => trial?.stop());

const WHATSAPP = 'whatsapp-000001';
const soon = new Date(Date.now() + 600_000).toISOString();
const lock = { configured: true, locked: false, method: 'pin', failedAttempts: 0, retryAt: null, pinLength: 6 };
const update = { state: 'downloaded', version: '0.6.0', progress: null, error: null };
const share = { instanceId: WHATSAPP, serviceType: 'whatsapp', frameKind: 'main', sourceKind: 'screen' };

const SCREENS: ReadonlyArray<[testId: string, scene: string, event?: string, payload?: object]> = [
  ['app-lock-screen', 'everyday', 'lock:changed', { ...lock, locked: true }],
  ['app-lock-screen', 'everyday', 'lock:changed', { ...lock, locked: true, failedAttempts: 5, retryAt: soon }],
  [
    'unlock-surface',
    'everyday',
    'lock:changed',
    { ...lock, protectedServices: [WHATSAPP], lockedServices: [WHATSAPP] },
  ],
  ['call-banner', 'calls'],
  ['liveview-banner', 'everyday', 'liveView:changed', { ...LIVE_VIEW_OFF, enabled: true, sessions: [sampleSession()] }],
  [
    'share-banner',
    'everyday',
    'screenShare:state',
    {
      ...{ available: true, enabled: true, disabledReason: null, pickerOpen: false, blocked: [] },
      shares: [{ ...share, shareId: 'share-001', serviceName: 'Rapat', sourceLabel: '', startedAt: Date.now() }],
    },
  ],
  ['updated', 'everyday', 'updates:statusChanged', { ...update, justUpdatedFrom: '0.5.0' }],
  [
    'update-rejected',
    'everyday',
    'updates:statusChanged',
    { ...update, state: 'idle', rejected: { version: '0.6.0', reason: 'expired', at: soon } },
  ],
  ['mandatory-update', 'everyday', 'updates:statusChanged', { ...update, mandatory: true, requiredVersion: '0.6.0' }],
  ['team-sections', 'teams'],
  ['team-welcome', 'teamMember'],
];

for (const look of ['theme=dark&lang=id', 'theme=light&lang=en']) {
  test(`everybody can read and operate what comes by itself: ${look}`, async () => {
    const { page, check } = trial;
    for (const [testId, scene, event, payload] of SCREENS) {
      await trial.open(`scene=${scene}&${look}`);
      if (event) await page.evaluate(`standIn.push(${JSON.stringify(event)}, ${JSON.stringify(payload)})`);
      await page.getByTestId(testId).first().waitFor();
      await check(`${testId} ${event ?? scene}`);
    }
  });
}
