// What the appearance tab of a service does to its page, and how often the page loads for it.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from '../desk/application';
import { startSite, type TestSite } from '../fixtures/test-sites';

/**
 * Runs one application with a single service that points at a local test site, and counts how
 * often the site is asked for "/". The one test walks through the settings dialog in a fixed
 * order, and each count builds on the steps before it: 1 after zoom and style, 2 after the script,
 * 3 after the browser and 4 after the language. The site's answer hook keeps the headers of the
 * latest "/" request, so the last two steps can compare what the page says of itself with what the
 * site received.
 */
const ID = 'custom-00000a';
let app: Application;
let site: TestSite;
let asked: { browser?: string; language?: string } = {};
beforeAll(async () => {
  site = await startSite('Notes');
  site.answerWith(({ url, headers }) => {
    // Only listens: returning false leaves the answer to the site's own page.
    if (url === '/') asked = { browser: headers['user-agent'], language: headers['accept-language'] };
    return false;
  });
  app = await startApplication({ services: [{ id: ID, type: 'custom', name: 'Notes', url: site.url }] });
});
afterAll(() => Promise.all([app?.stop(), site.stop()]));

const soon = (read: () => unknown) => expect.poll(read, { timeout: 30_000 });
/**
 * A load can take the document away while the code runs in it. The rejection becomes a string that
 * matches no expectation, so a poll simply reads again.
 */
const inPage = async (code: string) => (await app.pageOf(ID)).evaluate(code).catch(() => 'between two documents');
const dialog = () => app.ui.getByTestId('service-settings');
const showTab = (name: string) => dialog().getByRole('tab', { name }).click();
const loads = () => site.loads.filter((path) => path === '/').length;

async function choose(list: string, option: string | RegExp) {
  await dialog().getByRole('combobox', { name: list }).click();
  await app.ui.getByRole('option', { name: option }).click();
}

test('zoom and style apply in place; script, browser and language load the page once each', async () => {
  await soon(() => inPage('document.title')).toBe('Notes');
  await app.ui.locator(`[data-service-id="${ID}"]`).click({ button: 'right' });
  await app.ui.getByRole('menuitem', { name: /settings/i }).click();
  await showTab('Appearance');

  const zoom = dialog().getByRole('slider');
  await zoom.press('End');
  await soon(() => inPage('devicePixelRatio')).toBe(2);
  await dialog().getByRole('button', { name: 'Reset' }).click();
  await soon(() => inPage('devicePixelRatio')).toBe(1);
  await soon(() => zoom.getAttribute('aria-valuetext')).toBe('100%');

  await dialog().getByRole('textbox', { name: 'Custom CSS' }).fill('body { color: rgb(1, 2, 3) }');
  await dialog().getByRole('button', { name: 'Save' }).click();
  await soon(() => inPage('getComputedStyle(document.body).color')).toBe('rgb(1, 2, 3)');

  const script = dialog().getByRole('textbox', { name: 'Custom JavaScript' });
  // The field does not exist until the risk is accepted. The locator looks it up anew at each use,
  // so the same constant finds it afterwards.
  expect(await script.count()).toBe(0);
  await dialog().getByRole('checkbox', { name: 'I understand the risk' }).click();
  await script.fill('document.title = "Scripted"');
  await showTab('General');
  await showTab('Appearance');
  await dialog().getByText('Not saved').waitFor();
  // The draft has survived the change of tabs, and neither it nor zoom and style have loaded the
  // page again.
  expect(loads()).toBe(1);
  await script.press('Control+s');
  await soon(() => inPage('document.title')).toBe('Scripted');
  expect(loads()).toBe(2);

  await choose('User-Agent', 'Firefox · Windows');
  // The title is part of the match so that the poll waits until the saved script has run in the
  // new document, too.
  await soon(() => inPage('navigator.userAgent + document.title')).toMatch(/Firefox\/140\.0Scripted$/);
  expect([loads(), asked.browser]).toEqual([3, expect.stringMatching(/Firefox\/140\.0$/)]);

  await choose('Site language', 'Other…');
  const language = dialog().getByRole('textbox', { name: 'Accept-Language value' });
  await language.and(app.ui.locator(':focus')).waitFor();
  await language.fill('nl-NL,nl;q=0.9');
  await language.press('Enter');
  await soon(() => inPage('navigator.language + document.title')).toBe('nl-NLScripted');
  expect([loads(), asked.language]).toEqual([4, 'nl-NL,nl;q=0.9']);
});
