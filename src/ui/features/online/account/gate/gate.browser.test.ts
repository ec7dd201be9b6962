// Every face of the screens that stand before the services, in the smallest window.
import assert from 'node:assert/strict';
import { afterAll, beforeAll, test } from 'vitest';
import type { AccountState } from '../../../../../shared/online/account-state';
import { type PageTrial, tryPage } from '../../../../../testing/desk/try-page';
import { SIGNED_IN } from '../../../../../testing/played-core/online-records';

/**
 * Walks the gate through its faces in a real page, once for each look. Both runs share one page,
 * started before them and stopped after them; each run opens the scene anew and then pushes
 * made-up core events. The steps build on each other, since the focus set in one is checked after
 * the next, so their order matters.
 */
let trial: PageTrial;
beforeAll(async () => {
  trial = await tryPage({ width: 720, height: 540 });
});
// If the start failed, trial is still undefined, and the optional call keeps a second error from
// hiding the first.
afterAll(() => trial?.stop());

/**
 * The expression is sent as text, so both values are written into it as JSON literals.
 */
const push = (event: string, payload: unknown) =>
  trial.page.evaluate(`standIn.push(${JSON.stringify(event)}, ${JSON.stringify(payload)})`);
/**
 * The changes are spread last and so win over the defaults: the code step below turns the phase
 * into signing_in this way.
 */
const signedOut = (changes: Partial<AccountState>) =>
  push('account:changed', { ...SIGNED_IN, phase: 'signed_out', account: null, ...changes });

/**
 * Ten minutes ahead, so the countdown is visible; browserOpened is false to bring up the box with
 * the link as well.
 */
const login = {
  userCode: 'BCDF-GHJK',
  verificationUri: 'https://app.halvana.example/perangkat/masuk',
  verificationUriComplete: 'https://app.halvana.example/perangkat/masuk?kode=BCDF-GHJK',
  expiresAt: new Date(Date.now() + 600_000).toISOString(),
  intervalS: 5,
  browserOpened: false,
};

for (const look of ['theme=dark&lang=id', 'theme=light&lang=en']) {
  test(`everybody can read and operate them: ${look}`, async () => {
    const { page, open, check } = trial;
    const isFirstButtonFocused = () =>
      page.waitForFunction(() => document.activeElement === document.querySelector('main button'));
    await open(`scene=everyday&${look}`);
    await signedOut({ error: { code: 'account_deleted' } });
    await page.getByTestId('account-gate').waitFor();
    // No button has it by itself: somebody may still be writing what was meant for a service.
    await page.waitForFunction(() => document.activeElement?.localName === 'main');
    await check('deleted');

    // From here the first button has the focus, and it must keep it when the error changes under
    // it.
    await page.keyboard.press('Tab');
    await isFirstButtonFocused();
    await signedOut({ error: { code: 'secure_storage' } });
    await isFirstButtonFocused();
    // Opens the collapsed keyring help, so that the check covers its contents too.
    await page.getByRole('button', { expanded: false }).click();
    await check('no keyring');

    await signedOut({ phase: 'signing_in', login });
    assert.match(`${await page.getByTestId('user-code').getAttribute('aria-label')}`, /: B C D F - G H J K$/);
    await check('code');

    await push('owner:changed', { state: 'mismatch', hint: 'b***@example.com' });
    await page.getByTestId('owner-mismatch').waitFor();
    await check('another owner');
  });
}
