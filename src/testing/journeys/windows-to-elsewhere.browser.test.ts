// Windows that lead from a service to another site: a link that works only once, a payment, a tool of a learning
// platform, a sign-in. Each request arrives once and whole, and its answer is seen, as in the browser by itself.
import assert from 'node:assert/strict';
import { text } from 'node:stream/consumers';
import { onTestFinished, test } from 'vitest';
import { prepareApplication, writeOpener } from '../desk/application';
import { launchPlainBrowser } from '../desk/plain-browser';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

/** OTHER and SERVICE stand for the sites' addresses. */
const PAGES: Record<string, string> = {
  '/': `<style>
      body > *, button { position: fixed; left: 0; width: 100%; height: 20%; border: 0 }
      #shop { top: 0 } #course { top: 20% } #account { top: 40% } #work { top: 60% } iframe { top: 80% }
    </style>
    <form id="shop" method="post" action="OTHERpay">
      <input type="hidden" name="amount" value="10"><button type="button" onclick="pay()">Pay</button>
    </form>
    <form id="course" method="post" action="OTHERtool" target="_blank"><button name="token" value="7">Open tool</button></form>
    <button id="account" onclick="open('/leave', 'sign-in', 'width=500,height=500')">Sign in</button>
    <button id="work" onclick="window.open('/leave')">Sign in at work</button>
    <iframe src="/letter"></iframe>
    <script>
      function pay() {
        open('about:blank', 'pay', 'width=500,height=500');
        shop.target = 'pay';
        shop.submit();
      }
    </script>`,
  '/letter': `<a href="OTHERconfirm?key=1" target="_blank" rel="noreferrer" style="position:fixed;inset:0">Confirm</a>`,
  '/leave': `<form method="post" action="OTHERcompany"><input name="request" value="5"></form>
    <script>document.forms[0].submit()</script>`,
  '/company': `<form method="post" action="SERVICEback"><input name="response" value="6"></form>
    <script>document.forms[0].submit()</script>`,
  '/back': `<script>opener.fetch('/signed-in').then(() => close())</script>`,
};
const ANSWER = `Thank you<script>fetch('/seen' + location.pathname).then(() => setTimeout(close, 100))</script>`;
const SIGN_IN = ['GET /leave', 'POST /company request=5', 'POST /back response=6', 'GET /signed-in'];
/** What the sites hear after a click on each part of the page, from its top. */
const DEEDS = [
  ['POST /pay amount=10', 'GET /seen/pay'],
  ['POST /tool token=7', 'GET /seen/tool'],
  SIGN_IN,
  SIGN_IN,
  // Last: by now there is a connection over which it could go out before anybody is asked.
  ['GET /confirm?key=1'],
];
const QUIET_MS = 1_000; // a second request would have come by then

async function startSites() {
  const sites = [await startSite('Service'), await startSite('Other', '', '127.0.0.1')] as const;
  const [service, other] = sites;
  const heard: string[] = [];
  for (const site of sites) {
    onTestFinished(site.stop);
    site.answerWith((request, response) => {
      const path = request.url!;
      if (path === '/favicon.ico') return false;
      const html = PAGES[path] ?? (path.startsWith('/se') || path.startsWith('/si') ? '' : ANSWER);
      void text(request).then((body) => {
        heard.push(`${request.method} ${path} ${body}`.trim());
        response.writeHead(200, { 'Content-Type': 'text/html' });
        response.end(`<!doctype html>${html.replaceAll('OTHER', other.url).replaceAll('SERVICE', service.url)}`);
      });
      return true;
    });
  }
  return { service, heard };
}

/** Clicks on each part, and answers what the sites heard of it. */
async function clickAll(heard: string[], click: (part: number) => Promise<unknown>) {
  await until(() => heard.includes('GET /letter'), 'the service', 45_000);
  await new Promise((resolve) => setTimeout(resolve, QUIET_MS));
  const all: string[][] = [];
  for (const [part, wanted] of DEEDS.entries()) {
    heard.length = 0;
    await click(part);
    await until(() => heard.length >= wanted.length, `${wanted}, not ${heard}`, 15_000).catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, QUIET_MS));
    all.push(heard.filter((request) => request !== 'GET /seen/confirm'));
  }
  return all;
}

test('the browser by itself', async () => {
  const { service, heard } = await startSites();
  const browser = await launchPlainBrowser();
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ viewport: { width: 800, height: 800 } });
  await page.goto(service.url);
  assert.deepEqual(await clickAll(heard, (part) => page.mouse.click(400, 80 + 160 * part)), DEEDS);
});

test('the application', async () => {
  const { service, heard } = await startSites();
  const app = await prepareApplication({
    isAttached: false,
    services: [{ id: 'custom-00000a', type: 'custom', url: service.url }],
  });
  onTestFinished(app.stop);
  app.environment['PATH'] = `${writeOpener(app.desktop.folder)}:${app.environment['PATH']}`;
  await app.start();
  const click = (part: number) => app.xdotool('mousemove', 800, 200 + 140 * part, 'sleep', 0.3, 'click', 1);
  assert.deepEqual(await clickAll(heard, click), DEEDS);
  assert.equal(app.opened().length, 1);
});
