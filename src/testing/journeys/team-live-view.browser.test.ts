// A member watches a shared service with a PIN that the owner has given, and no longer than the owner allows it.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WHATSAPP } from '../desk/assisted-application';
import { openViewer } from '../desk/live-viewer';
import { inOwnNetwork } from '../desk/own-network';
import { startTeamApplications, type TeamApplications } from '../desk/team-applications';
import { invoke } from '../desk/two-applications';

const LIMIT = { timeout: 300_000 };
const [OWNER_PIN, PIN, WRONG_PIN] = ['204816', '482916', '909091'];
/**
 * Asks again and again for up to 40 seconds, until the matcher chained to it holds. The caller
 * must await that matcher, as the promise it returns is what does the waiting.
 */
const soon = (ask: () => unknown): ReturnType<typeof expect.poll> => expect.poll(ask, { timeout: 40_000 });

inOwnNetwork(import.meta.filename, () => {
  let desk: TeamApplications;
  beforeAll(async () => {
    desk = await startTeamApplications();
    await invoke(desk.owner, 'liveView:setEnabled', true, { pin: OWNER_PIN });
    await invoke(desk.owner, 'liveView:setServicePermission', WHATSAPP.id, 'control');
    desk.share();
  }, 240_000);
  // If the start fails, this hook still runs with nothing assigned, hence the optional call.
  afterAll(() => desk?.stop());

  type PinState = { pin: string };
  const members = async () => (await invoke<{ pc: { members: PinState[] } }>(desk.owner, 'team:status')).pc.members;
  const hasMembers = (count: number) => soon(async () => (await members()).length).toBe(count);
  /** On the Team page of the owner's settings. */
  async function givePin() {
    const { ui } = desk.owner;
    await ui.getByTestId('sidebar-settings').click();
    await ui.getByRole('tab', { name: 'Team', exact: true }).click();
    await ui.getByRole('button', { name: 'Set PIN' }).click();
    for (const [label, pin] of Object.entries({
      'New PIN': PIN,
      'Repeat new PIN': PIN,
      'Your Live View PIN': OWNER_PIN,
    })) {
      // Exact matching is needed: by default a label also matches on a part of its text whatever
      // the case, so "New PIN" would find "Repeat new PIN" too, and two fields for one label is an
      // error.
      await ui.getByLabel(label, { exact: true }).fill(pin);
    }
    await ui.getByRole('button', { name: 'Save PIN' }).click();
    await ui.getByText('PIN set').waitFor();
    await ui.getByRole('button', { name: 'Save PIN' }).waitFor({ state: 'detached' });
    await ui.keyboard.press('Escape');
    // The settings must be gone before this returns, because the next steps, among them a second
    // givePin, start from the sidebar.
    await ui.getByTestId('settings').waitFor({ state: 'detached' });
  }
  // Goes as far as handing over the PIN and doesn't wait for a picture, so that a wrong PIN can be
  // tried with it too.
  async function watch(pin = PIN) {
    const viewer = await openViewer(desk.browser, desk.rig.server, desk.budi.id);
    await viewer.watch(WHATSAPP.name);
    await viewer.code();
    await viewer.givePin(pin);
    return viewer;
  }
  const isSeen = async ({ seen }: Awaited<ReturnType<typeof watch>>) => (await seen()).frames > 0;

  test('the switch, a removed PIN and a removal each end the session at once', LIMIT, async () => {
    const { owner, rig, budi } = desk;
    await hasMembers(1);
    await givePin();
    const read = { origin: 'web', actor: { kind: 'member', id: budi.id }, account: WHATSAPP.id } as const;
    const payload = { chat: 'Sari Wulandari', limit: 1 };
    const { id: deviceId } = rig.server.hub.links.list().find(({ device }) => device.accountId !== budi.id)!.device;
    const command = () => rig.command('conversation.read', { ...read, deviceId, payload });

    // Pairs a way to end a session with what makes the next round possible. The removal has to
    // come last, since its undo merely waits for the empty list and brings nobody back.
    const ways: Array<[end: () => unknown, undo: () => unknown]> = [
      [() => invoke(owner, 'team:setEnabled', false), () => invoke(owner, 'team:setEnabled', true)],
      [() => invoke(owner, 'team:clearMemberPin', budi.id), givePin],
      [() => rig.server.team.teams.remove(desk.teamId(), budi.id), () => hasMembers(0)],
    ];
    for (const [end, undo] of ways) {
      const viewer = await watch();
      await soon(() => isSeen(viewer)).toBe(true);
      // The clock starts before the ending call, so the three seconds cover that call and the time
      // until the viewer has heard of it.
      const began = Date.now();
      await end();
      expect(await viewer.endReason()).toBe('access_revoked');
      expect(Date.now() - began).toBeLessThan(3_000);
      // Must come before the undo, which switches the team on again and with it the expected
      // refusal off.
      if (end === ways[0]![0]) expect(await command()).toMatchObject({ ok: false, error: { code: 'team_disabled' } });
      await undo();
      await viewer.page.close();
    }
  });

  test('wrong PINs lock the member out, also across a kill, and never the owner', LIMIT, async () => {
    const { owner, rig } = desk;
    // The test before this one ended by removing the member, so the share and the PIN are given
    // anew.
    desk.share();
    await hasMembers(1);
    await givePin();
    const viewer = await watch(WRONG_PIN);
    // Five wrong PINs in all: watch gives the first, which leaves 4, and the loop gives four more
    // after seeing 4, 3, 2 and 1. The last of them brings the lock instead of a new count.
    for (const left of [4, 3, 2, 1]) {
      await viewer.page.getByText(`Attempts left: ${left}`).waitFor();
      await viewer.givePin(WRONG_PIN);
    }
    expect(await viewer.endReason()).toBe('pin_locked');
    // A kill leaves no time for an orderly end, so a lock that is still there afterwards had been
    // stored before it.
    await owner.kill();
    await owner.start();
    await soon(() => rig.server.hub.links.list().length).toBe(2);
    await hasMembers(1);
    expect(await members()).toMatchObject([{ pin: 'locked' }]);

    // Without a member's id the viewer is opened for the owner, whose own PIN must still work
    // while the member is locked out.
    const own = await openViewer(desk.browser, rig.server);
    await own.watch(WHATSAPP.name);
    await own.givePin(OWNER_PIN);
    await soon(() => isSeen(own)).toBe(true);
  });
});
