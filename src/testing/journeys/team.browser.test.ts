// Team access from end to end: an owner shares a channel from the dashboard, and a member answers chats in it.
import { writeFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { WHATSAPP } from '../desk/assisted-application';
import { startTeamApplications, type TeamApplications } from '../desk/team-applications';
import { invoke, signInAs } from '../desk/two-applications';
import { watchScreen } from '../desk/watch-screen';
import { CHATS } from '../practice-pages/practice-pages';

const LOCK_PIN = '731905';
/**
 * Serves as a number for counting on the screen and as a CSS colour: toString(16) gives "ff00ff",
 * which has its six digits only because the first byte is not below 0x10.
 */
const MARK = 0xff00ff;
const LIMIT = { timeout: 180_000 };
const soon = (ask: () => unknown): ReturnType<typeof expect.poll> => expect.poll(ask, { timeout: 40_000 });

/**
 * Shared by the tests below, which must run in their order: the first makes the team and the
 * share, and the later ones use that membership, the open panel and the messages already sent.
 */
let desk: TeamApplications;
beforeAll(async () => {
  desk = await startTeamApplications();
}, 240_000);
afterAll(() => desk?.stop());

/**
 * Takes no picture unless HV_PICTURES names a folder. That folder must exist already, as writing
 * the file doesn't make it.
 */
async function shoot(name: string) {
  const folder = process.env['HV_PICTURES'];
  if (!folder) return;
  writeFileSync(`${folder}/${name}.png`, await desk.member.picture());
}

test('an owner invites a member and shares a channel, and the member has it in the sidebar', LIMIT, async () => {
  const { openDashboard, openOwnersPage, budi, member } = desk;
  const page = await openOwnersPage();
  await page.getByLabel('Team name').fill('Toko Sari');
  await page.getByRole('button', { name: 'Make a team' }).click();
  await page.getByLabel('Who is it for?').fill('Budi');
  await page.getByRole('button', { name: 'Make an invitation link' }).click();
  const link = await page.getByLabel('Invitation link').innerText();

  // Only the path and the query of the invitation are kept, because openDashboard gets the account
  // and the place to open separately.
  const invited = await openDashboard(budi.id, new URL(link).pathname + new URL(link).search);
  await invited.getByRole('button', { name: 'Join the team' }).click();
  await invited.getByText('No channels have been shared').waitFor();
  // The owner's page was loaded before Budi joined. The reload gives it the chance to show him,
  // and the boxes for his rights are ticked on it below.
  await page.reload();
  if (process.env['HV_PICTURES']) await page.screenshot({ path: `${process.env['HV_PICTURES']}/team-page.png` });
  await member.ui.getByTestId('team-welcome').waitFor({ timeout: 40_000 });
  await shoot('welcome');

  for (const right of ['Read', 'Send']) await page.getByLabel(`${right}: ${WHATSAPP.name}`).check();
  await page.getByLabel(`Live View: ${WHATSAPP.name}`).selectOption('control');
  const tile = member.ui.locator('[data-team-item]');
  await tile.waitFor({ timeout: 20_000 });
  await shoot('tile');
  // Has to be read before the delivery. Read afterwards, it might hold the new text already, and
  // the wait for a change would run out.
  const before = await tile.innerText();
  await desk.pages.whatsapp.deliver('saved', 'Are you there?');
  const started = Date.now();
  await soon(() => tile.innerText()).not.toBe(before);
  // The poll above would put up with 40 seconds, so the real limit is set here, and a slow tile
  // fails with its measured time.
  expect(Date.now() - started).toBeLessThan(5_000);
});

test(
  'a tile opens the inbox, already signed in; the answer is in the owner service, and has a name',
  LIMIT,
  async () => {
    const { member, panelPage, pages, owner } = desk;
    await member.ui.locator('[data-team-item]').click();
    const panel = await panelPage();
    // A pattern finds the title anywhere in the button's name, which may hold more than the title.
    await panel.getByRole('button', { name: new RegExp(CHATS.saved.title) }).click();
    await panel.getByText('Are you there?').first().waitFor();
    const message = panel.getByLabel('Message', { exact: true });
    await message.fill('Yes, we are open');
    expect(await message.evaluate((field: HTMLTextAreaElement) => field.spellcheck)).toBe(false);
    // A mark on the window of the present document. It is lost when the page loads anew, and so
    // tells the two loads apart.
    await panel.evaluate('window.isOld = true');
    await member.ui.locator('[data-team-item]').click(); // loads the page anew
    // Yields an empty text while the old document is still there, and undefined until the new one
    // has its field. Only a draft that has outlived the reload can therefore match.
    const draft = `window.isOld ? '' : document.querySelector('textarea')?.value`;
    await soon(() => panel.evaluate(draft)).toBe('Yes, we are open');
    await panel.getByRole('button', { name: 'Send' }).click();
    // Compares the whole list, so a second copy of the answer or one in another chat would fail as
    // well.
    await soon(pages.whatsapp.sent).toEqual([{ chat: 'saved', text: 'Yes, we are open' }]);
    await panel.getByText('Sent by Budi').waitFor();
    await shoot('panel');
    await owner.ui.getByTestId('sidebar-activity').click();
    await owner.ui.getByText('by Budi').first().waitFor();
  },
);

test('dialogs, the lock and the privacy screen cover the panel, which leaves them their keys', LIMIT, async () => {
  const { member, panelPage } = desk;
  const panel = await panelPage();
  // Paints a square of 50 by 50 pixels in the top right corner of the panel's own page. Whatever
  // covers the panel hides its colour from the screen.
  await panel.evaluate(
    (mark) => {
      const style = { position: 'fixed', inset: '0 0 auto auto', width: '50px', height: '50px', background: mark };
      Object.assign(document.body.appendChild(document.createElement('div')).style, style);
    },
    `#${MARK.toString(16)}`,
  );
  const screen = await watchScreen(member.environment);
  onTestFinished(screen.stop);
  const isCovered = async () => (await screen.count(MARK)) === 0;
  // Shows first that the colour can be seen at all. Without this, a square that was never drawn
  // would pass for a covered one.
  await soon(isCovered).toBe(false);
  await invoke(member, 'lock:configure', { method: 'pin', secret: LOCK_PIN });
  await member.ui.getByTestId('sidebar-settings').click();
  await soon(isCovered).toBe(true);
  await shoot('settings-over-panel');
  await member.ui.keyboard.press('Escape');
  // Between two covers the panel has to be back in sight, or the next check would pass on account
  // of the cover before it.
  await soon(isCovered).toBe(false);

  await invoke(member, 'privacyScreen:enter');
  await soon(isCovered).toBe(true);
  await shoot('privacy-over-panel');
  await invoke(member, 'privacyScreen:exit', null);
  await soon(isCovered).toBe(false);

  await panel.getByLabel('Message', { exact: true }).click();
  // The keys are sent through the window system and not to a page, after a real click at 900, 500.
  // They take the way a person's keys take, with the panel's field clicked just before.
  await member.xdotool('mousemove', 900, 500, 'click', 1, 'key', 'ctrl+shift+l');
  await soon(isCovered).toBe(true);
  await shoot('lock-over-panel');
  await invoke(member, 'lock:unlock', LOCK_PIN);
  await soon(isCovered).toBe(false);
  await shoot('panel-after-lock');
  // Takes the lock away again, so that the restart in the next test doesn't meet it.
  await invoke(member, 'lock:disable', LOCK_PIN);
});

test(
  'only the first opening signs in; an ended sign-in is renewed once; no other account meets it',
  LIMIT,
  async () => {
    const { member, rig, panelPage, share } = desk;
    const tile = () => member.ui.locator('[data-team-item]');
    // Counts over the whole log of the rig, which the earlier tests have used too. The checks
    // below therefore compare with the count taken at the start and not with fixed numbers.
    const handoffs = () => rig.requests.filter(({ path }) => path === '/v1/desktop/web-handoff').length;
    // Asks for the panel's page at each use, since a restart leaves an older page object without
    // its application.
    const chats = async () => (await panelPage()).getByRole('list', { name: 'Chats' }).getByRole('button').first();
    const before = handoffs();
    await member.restart();
    await tile().click();
    await (await chats()).waitFor();
    // The chats are in view by now, so the panel is signed in, and the unchanged count shows that
    // the sign-in outlived the restart.
    expect(handoffs()).toBe(before);

    await shoot('after-restart');
    // Throws away the session that the page keeps in its storage. The next opening has to fetch
    // one, which makes the count before + 1.
    await (await panelPage()).evaluate(() => localStorage.clear());
    await member.ui.getByTestId('home-button').click();
    await member.ui.getByTestId('team-panel-bar').waitFor({ state: 'detached' });
    await tile().click();
    await soon(handoffs).toBe(before + 1);
    await (await chats()).waitFor();
    // The void keeps the callback from returning the address. The page tries to leave for another
    // site, and that address must turn up among those the application has opened.
    await (await panelPage()).evaluate(() => void (location.href = 'https://elsewhere.example/'));
    await soon(() => member.opened().at(-1)).toBe('https://elsewhere.example/');

    await invoke(member, 'account:logout', { clearLocalData: false });
    await member.ui.getByTestId('team-sections').waitFor({ state: 'detached' });
    // Local data is kept at this logout, yet the panel's owner and session must be gone from the
    // file before someone else signs in.
    await soon(() => member.readJson('team.json')).toMatchObject({ panelOwner: null, panelSession: null });
    const dewi = rig.server.accounts.create({ email: 'dewi@example.org', name: 'Dewi' });
    share(dewi.id);
    await signInAs(member, dewi.id);
    await tile().click();
    // Exactly one more than before: a second renewal for Budi would have pushed the count past
    // this number, and the poll would fail.
    await soon(handoffs).toBe(before + 2);
    await (await chats()).waitFor();
    // Asks from within the page, with the session stored there, whom the service takes the visitor
    // for. A session left over from Budi would answer with his name.
    const visitor = await (await panelPage()).evaluate(async () => {
      const headers = { 'X-HV-Session': localStorage.getItem('hv.session')! };
      return (await (await fetch('/web/visitor', { headers })).json()).account.name;
    });
    expect(visitor).toBe('Dewi');
  },
);

test(
  'a message that is being typed stops when its sender loses the right to it, or leaves the team',
  LIMIT,
  async () => {
    const { rig, budi, pages, owner, teamId } = desk;
    const { teams, shares } = rig.server.team;
    const [share] = shares.list(teamId(), budi.id);
    const deviceId = share!.deviceId;
    const before = pages.whatsapp.sent().length;
    // The removal stands last because nothing in the loop makes Budi a member again, while a lost
    // right to send is restored by the line that puts the share back.
    const ways = [
      () => shares.set(teamId(), budi.id, { ...share!, send: false }),
      () => teams.remove(teamId(), budi.id),
    ];
    for (const takeAway of ways) {
      shares.set(teamId(), budi.id, share!);
      await pages.whatsapp.deliver('saved', 'Are you there?');
      // 53 characters four times over make 212, so that the typing is still going on when the
      // right is taken away.
      const payload = {
        to: CHATS.saved.title,
        text: 'This message is long enough to be typed for a while. '.repeat(4),
      };
      const order = { deviceId, account: WHATSAPP.id, origin: 'web', actor: { kind: 'member', id: budi.id } } as const;
      // Not awaited yet, because the right must go while the command is running. Its result is
      // read after that.
      const sending = rig.command('message.send', { ...order, payload });
      await soon(async () => (await pages.whatsapp.shown()).editorText).toContain('This message');
      takeAway();
      expect(await sending).toMatchObject({ ok: false, error: { code: 'permission_denied' } });
      // Nothing may have been sent in either round, not even the part that had been typed, so the
      // count from the start holds for both.
      expect(pages.whatsapp.sent()).toHaveLength(before);
    }
    expect(owner.log()).toContain('hak atas perintah dicabut');
  },
);
