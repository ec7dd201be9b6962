// A person's own mouse and keyboard, with nothing attached to the browser: the pages tell their site what they see.
import assert from 'node:assert/strict';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';

/**
 * The field fills the page, so a click anywhere in it gives it the keyboard. Only a popup with
 * text in its field objects to being closed, as the main page has no opener. The beats grow with
 * each report and show that a page still runs.
 */
const PAGE = `<!doctype html><title>Chat</title><body style="margin:0">
<textarea id="field" autofocus style="display:block;width:100vw;height:100vh;box-sizing:border-box;font-size:30px"></textarea><script>
  let beats = 0, printed = 0, clicks = 0;
  ${telling(`{
    text: field.value, hasKeyboard: field.matches(':focus'), isVisible: document.visibilityState === 'visible',
    beats: ++beats, printed, clicks,
  }`)}
  onbeforeunload = (event) => field.value && opener && event.preventDefault();
  onclick = () => clicks++;
  onafterprint = () => printed++;
  onkeydown = ({ key }) => ({ F8: () => open('/popup'), F9: () => print() })[key]?.();
</script>`;
type Told = { text: string; hasKeyboard: boolean; isVisible: boolean; beats: number; printed: number; clicks: number };
const WAIT_MS = 15_000;
// Places in a window of the first size.
const TILE = { x: 40, y: 171 };
const TITLE_BAR = { x: 250, y: 24 };
const ADD_WORKSPACE = { x: 40, y: 110 };
const IN_TOOLTIP = { x: 90, y: 188 };
const IN_TILE_MENU = { x: 200, y: 300 };
const POPUP_CLOSE = { x: 1_168, y: 111 };
const CLOSE_ANYWAY = { x: 801, y: 445 };
const PRINT_SAVE = { x: 1_058, y: 619 };
/** Less red than this has a white page only behind a question. */
const DIMMED = 200;
/**
 * More red than this has only a page that is neither dimmed nor selected.
 */
const SELECTED = 230;
/**
 * Less than this have the tooltip and the menus, which lie over a lighter ground.
 */
const DARK = 60;

/**
 * Gives each test a site and an application of its own. It ends with an 'a' typed into the chat,
 * which is why the texts expected later begin with one.
 */
async function setup() {
  const site = await startTellingSite<Told>((_, response) => response.end(PAGE));
  onTestFinished(site.stop);
  const { told, sees } = site;
  const app = await startApplication({ isAttached: false, services: site.services('chat', 'mail') });
  onTestFinished(app.stop);
  await sees('chat', { isVisible: true });
  // The call fails as long as no window is active; the empty string makes until ask again.
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window', WAIT_MS);
  const point = (x: number, y: number) => app.xdotool('mousemove', '--window', window, x, y);
  const click = (x: number, y: number) => point(x, y).then(() => app.xdotool('click', 1));
  const press = (key: string) => app.xdotool('key', key);
  const type = (text: string) => app.xdotool('type', '--delay', 80, text);
  const redAt = async (x: number, y: number) => {
    // Four bytes stand for a pixel, red first. In a picture 1,000 wide, the place 90, 188 is pixel
    // 188,090 and its red is at byte 752,360.
    const { data, width } = PNG.sync.read(await app.picture());
    return data[4 * (y * width + x)]!;
  };
  /** A click that comes before the page's first frame misses it, and takes the keyboard that it had by itself. */
  const enter = async (page: string, text: string) => {
    // Clicks until the page has counted one, so it may be more than one click in the end.
    await until(() => click(700, 500).then(() => told.get(page)?.clicks), 'a click in the page', WAIT_MS);
    await sees(page, { hasKeyboard: true });
    await type(text);
    await sees(page, { text });
  };
  await enter('chat', 'a');
  return { app, window, told, sees, point, click, press, type, enter, redAt };
}

test('keys go where the person means them to go', async () => {
  const { sees, point, click, press, type, redAt } = await setup();

  // The find bar had the keyboard last that was given by a command; then a click took it.
  await press('ctrl+f');
  await sees('chat', { hasKeyboard: false });
  await click(700, 500);
  await sees('chat', { hasKeyboard: true });
  await press('End'); // on a quick computer the two clicks were a double click
  await press('ctrl+shift+k');
  await sees('chat', { hasKeyboard: false, isVisible: false });
  // Meant for the palette. Had the page got it, its text below would be 'amai' and not 'a'.
  await type('mai');
  await press('Escape');
  await sees('chat', { text: 'a', hasKeyboard: true });

  // A tooltip lies over the page, which goes on as if it were not there.
  const hasTooltip = async () => (await redAt(IN_TOOLTIP.x, IN_TOOLTIP.y)) < DARK;
  // Two places one pixel apart, so that each new try moves the pointer even if it already rests on
  // the tile.
  const hover = async () => {
    await point(TILE.x, TILE.y); // while the palette fades, the pointer finds nothing under it
    await point(TILE.x + 1, TILE.y);
    return hasTooltip();
  };
  await until(hover, 'the tooltip', WAIT_MS);
  await sees('chat', { hasKeyboard: true, isVisible: true });
  // Typed while the tooltip shows, it must still reach the page and turn 'a' into 'ab c'.
  await type('b c');
  await sees('chat', { text: 'ab c' });
  // The pointer still rests on the tile, so the tooltip has to go without being left.
  await until(async () => !(await hasTooltip()), 'the end of the tooltip', WAIT_MS);

  await point(700, 500);
  // Opens something that hides the page; Escape must bring back both the page and its keyboard, as
  // the 'd' then shows.
  await press('ctrl+j');
  await sees('chat', { hasKeyboard: false, isVisible: false });
  await press('Escape');
  await sees('chat', { hasKeyboard: true });
  await type('d');
  await sees('chat', { text: 'ab cd' });
});

test('the first menu of a tile stays open, though its code has yet to load', async () => {
  const { app, point, redAt } = await setup();
  await point(TILE.x, TILE.y);
  await app.xdotool('click', 3);
  const isOpen = async () => (await redAt(IN_TILE_MENU.x, IN_TILE_MENU.y)) < DARK;
  await until(isOpen, 'the menu', WAIT_MS);
  await new Promise((later) => setTimeout(later, 1_000)); // longer than the service takes to get the keyboard back
  // A second look, as a menu that opened may have been closed when the service took the keyboard
  // back.
  assert.ok(await isOpen());
}, 60_000);

test('the title bar opens no menu of the browser, whose "Reload" would end the application', async () => {
  const { app, point, sees, press, type } = await setup();
  await point(TITLE_BAR.x, TITLE_BAR.y);
  await app.xdotool('click', 3);
  await new Promise((later) => setTimeout(later, 1_000));
  // Where "Reload" would be if the browser's menu had opened at the right click.
  await point(TITLE_BAR.x + 25, TITLE_BAR.y + 74);
  await app.xdotool('click', 1);
  await new Promise((later) => setTimeout(later, 1_000));
  // The click may have moved the caret, so the 'b' is put at the end. 'ab' then proves that the
  // page kept its text and that the application still runs.
  await press('End');
  await type('b');
  await sees('chat', { text: 'ab' });
}, 60_000);

test('a dialog that a click opens over a service has the keyboard', async () => {
  const { app, sees, click, press, type } = await setup();
  await click(ADD_WORKSPACE.x, ADD_WORKSPACE.y);
  await sees('chat', { isVisible: false, hasKeyboard: false });
  await new Promise((later) => setTimeout(later, 1_000)); // the dialog's code has yet to load
  // No click into the dialog comes first: the keyboard must be there by itself.
  await type('Work');
  await press('Return');
  const file = join(app.userData, 'workspaces.json');
  // The file may not exist before the first workspace is saved, hence the look for it before the
  // reading.
  await until(() => existsSync(file) && readFileSync(file, 'utf8').includes('"Work"'), 'the workspace', WAIT_MS);
}, 60_000);

test('a service that is dragged in the sidebar can be let go above a page', async () => {
  const { app, point } = await setup();
  // The order of the services is the order in which their names first stand in the file.
  const isMoved = () => {
    const file = readFileSync(join(app.userData, 'services.json'), 'utf8');
    return file.indexOf('"mail"') < file.indexOf('"chat"');
  };
  // Takes the second tile, 54 pixels below the first, up to the first one's height and then out
  // over the page, where it is let go. A try that moved nothing is repeated; one that worked ends
  // the loop, so the order is not changed back.
  const drag = async () => {
    await point(TILE.x, TILE.y + 54);
    await app.xdotool('mousedown', 1);
    for (const x of [TILE.x, TILE.x + 30, 400, 700]) await point(x, TILE.y);
    await app.xdotool('mouseup', 1, 'sleep', 1);
    return isMoved();
  };
  await until(drag, 'another order', WAIT_MS); // what drags has yet to load
}, 60_000);

test('a popup stays with its service, and is not closed over unsaved work without a question', async () => {
  const { told, sees, click, press, type, enter, redAt } = await setup();
  // Wants more than ten new beats from now on, so a popup that is hidden but was put to sleep
  // would fail.
  const goesOn = async () => {
    const { beats = 0 } = told.get('popup') ?? {};
    await until(() => told.get('popup')!.beats > beats + 10, 'the popup to go on', WAIT_MS);
  };
  await press('F8');
  await sees('popup', { isVisible: true });
  await enter('popup', 'draft');

  // The second tile is the mail service. The popup belongs to the chat and must vanish with it,
  // then return with its text.
  await click(TILE.x, TILE.y + 54);
  await sees('mail', { isVisible: true, hasKeyboard: true });
  await sees('popup', { isVisible: false });
  await goesOn();
  await click(TILE.x, TILE.y);
  await sees('popup', { isVisible: true, text: 'draft' });

  await click(700, 500);
  await sees('popup', { hasKeyboard: true });
  // The question dims the white page behind it, which is how a picture shows that it is there.
  const askToClose = async () => {
    await click(POPUP_CLOSE.x, POPUP_CLOSE.y);
    await until(async () => (await redAt(700, 600)) < DIMMED, 'the question', WAIT_MS);
  };
  await askToClose();
  await press('ctrl+a'); // finds nothing to select: the windows behind would keep its colour
  await press('Escape');
  await until(async () => (await redAt(700, 600)) > SELECTED, 'the end of the question', WAIT_MS);
  // Refusing to close must leave the popup its text and its keyboard: 'draft' becomes 'draft on'.
  await type(' on');
  await sees('popup', { text: 'draft on' });
  await askToClose();
  await new Promise((later) => setTimeout(later, 1_000)); // a box that has just appeared takes no click
  await click(CLOSE_ANYWAY.x, CLOSE_ANYWAY.y);
  await sees('chat', { hasKeyboard: true });

  // Without unsaved work there is no question.
  told.delete('popup');
  await press('F8');
  await sees('popup', { text: '', hasKeyboard: true });
  // With an empty field one click is enough, and the keyboard goes straight back to the chat.
  await click(POPUP_CLOSE.x, POPUP_CLOSE.y);
  await sees('chat', { hasKeyboard: true });
});

test('a page that prints gets the dialog, and goes on after it', async () => {
  const { sees, press, redAt } = await setup();
  await press('F9');
  // The button is far darker than the white page that stands there without the dialog.
  const isSaveButtonThere = async () => (await redAt(PRINT_SAVE.x, PRINT_SAVE.y)) < 30;
  await until(isSaveButtonThere, 'the dialog', 2 * WAIT_MS);
  await press('Escape');
  // The page hears of the end of printing also when the dialog is cancelled, and must hear of it
  // once.
  await sees('chat', { printed: 1 });
});

test('the window cannot be made smaller than its least size', async () => {
  const { app, window } = await setup();
  // Takes the width and height, such as '720x540', from what xdotool prints.
  const size = async () => /Geometry: (\S+)/.exec(await app.xdotool('getwindowgeometry', window))?.[1];
  const before = await size();
  await app.xdotool('windowsize', window, 300, 200);
  // The window changes some time after the request, so a change is awaited before the size is
  // judged.
  await until(async () => (await size()) !== before, 'another size', WAIT_MS);
  // 300 by 200 was asked for, but both sides stop at their least size.
  assert.equal(await size(), '720x540');
});
