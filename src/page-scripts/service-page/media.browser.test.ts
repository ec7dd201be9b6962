// Microphones, cameras, calls and fullscreen of service pages in the real browser, with devices that it makes up.
import assert from 'node:assert/strict';
import { cpSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { systemTimers } from '../../main/base/timing/timers';
import { MediaUsageTracker } from '../../main/services/permissions/media-usage';
import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import { until } from '../../testing/desk/private-desktop';
import { openManager, startMessages } from '../../testing/fixtures/test-manager';
import { startSite, type TestSite } from '../../testing/fixtures/test-sites';
import { testDefinition, testService } from '../../testing/fixtures/test-views';
import { type RealDesk, startRealDesk } from '../../testing/host-contract/real-desk';

/** Replaces all that the guards could use by functions that keep what they are given and fail. Then it takes a call. */
const HOSTILE_PAGE = `<!doctype html><script>(() => {
  const heard = (window.heard = []);
  const { apply, defineProperty, getOwnPropertyDescriptor, ownKeys } = Reflect;
  const { getUserMedia } = MediaDevices.prototype;
  const { mediaDevices } = navigator;
  const owners = [Reflect, Math, JSON, crypto, performance, window];
  for (const name of ownKeys(window)) if (/^[A-Z]/.test(String(name)) && window[name]?.prototype) owners.push(window[name].prototype);
  const targets = owners.flatMap((owner) => ownKeys(owner).map((key) => ({ owner, key })));
  for (let index = 0; index < targets.length; index++) {
    const { owner, key } = targets[index];
    const known = getOwnPropertyDescriptor(owner, key);
    const spoilt = function () { heard[heard.length] = arguments; throw 'spoilt'; };
    if (key === 'constructor' || !known?.configurable) continue;
    if (known.get && owner !== window) defineProperty(owner, key, { get: spoilt });
    else if (typeof known.value === 'function') defineProperty(owner, key, { value: spoilt });
  }
  try { new Set().add(window); } catch {} // the only one that it hears
  apply(getUserMedia, mediaDevices, [{ audio: true }]);
})();</script>`;

let desk: RealDesk;
let application: Awaited<ReturnType<RealDesk['start']>>;
let site: TestSite;
let views: ReturnType<typeof openManager>;
const usage = new MediaUsageTracker();
const asked: string[][] = [];
let agrees: boolean | Promise<boolean> = true;
const heard: ServiceMediaMessage[] = [];

beforeAll(async () => {
  site = await startSite('call');
  site.answerWith((request, response) => {
    if (request.url !== '/hostile') return false;
    response.writeHead(200, { 'Content-Type': 'text/html' }).end(HOSTILE_PAGE);
    return true;
  });
  desk = await startRealDesk();
  const root = resolve(import.meta.dirname, '../../..');
  cpSync(join(root, 'dist/page-scripts'), join(desk.appFolder, 'dist/page-scripts'), { recursive: true });
  application = await desk.start(undefined, { 'use-fake-device-for-media-stream': undefined });
  const { host } = application;
  views = openManager(
    host,
    {
      services: [
        testService('call', { url: site.url }),
        testService('hostile', { url: `${site.url}hostile` }),
        testService('music', { url: site.url.replace('localhost', 'music.localhost') }),
        testService('radio', { url: site.url.replace('localhost', 'radio.localhost') }),
      ],
      definitions: [testDefinition({ allowedHosts: [], permissions: ['media', 'fullscreen'] })],
      deps: {
        permissions: {
          granted: (id) => ({ audio: id === 'music', video: false }),
          denied: () => ({ audio: false, video: false }),
        },
        askMedia: async (_service, kinds) => asked.push([...kinds]) > 0 && agrees,
        mediaUsage: usage,
      },
    },
    systemTimers,
    Date.now,
  );
  startMessages(host, views, {
    calls: () => ({
      handleServiceMedia: (_id, _page, message) => void heard.push(message),
      observeNotification() {},
      observeNotificationClose() {},
    }),
    mediaUsage: usage,
  });
  views.manager.activate('call');
  await until(() => views.status('call') === 'ready' && views.isShown('call'), 'the page', 20_000);
});

afterAll(async () => {
  await application?.end();
  await desk?.stop();
  await site?.stop();
});

const run = <T>(code: string) => views.pageOf('call').mainFrame?.run(code) as Promise<T>;

async function click() {
  const { debugger: browser } = views.pageOf('call');
  if (!browser.isAttached) await browser.attach('1.3');
  for (const type of ['mousePressed', 'mouseReleased']) {
    browser.send('Input.dispatchMouseEvent', { type, x: 50, y: 50, button: 'left', clickCount: 1 }).catch(() => {});
  }
}

const TELL_TRACK = `(stream) => {
  const [track] = stream.getTracks();
  track.stop();
  return [track.label, track.getSettings().echoCancellation];
}`;

test('a chosen microphone that gives no answer leaves the page the usual one', async () => {
  views.changeSettings({ calls: { devices: { audioInput: { label: 'Fake Audio Input 2' } } } });
  let answer = (_isAllowed: boolean) => {};
  const capture = run(`navigator.mediaDevices.getUserMedia({ audio: true }).then(${TELL_TRACK})`);
  await until(() => asked.length === 1, 'the first question');
  agrees = new Promise((resolve) => {
    answer = resolve;
  });
  assert.deepEqual(await capture, ['Fake Default Audio Input', true]);
  assert.equal(asked.length, 2);
  answer(true);
  agrees = true;
  await until(() => !usage.inUse('call', 'all'), 'the end of the late one');
  views.changeSettings({ calls: {} });
});

test('the core knows what a page captures, until its last copy has stopped', async () => {
  await run(`navigator.mediaDevices.getUserMedia({ audio: true, video: true }).then((stream) => {
    window.stream = stream;
    window.copy = stream.getAudioTracks()[0].clone();
  })`);
  await until(() => usage.inUse('call', 'audio') && usage.inUse('call', 'video'), 'the camera');
  await run(`stream.getTracks().forEach((track) => track.stop())`);
  await until(() => !usage.inUse('call', 'video'), 'the end of the camera');
  assert.equal(usage.inUse('call', 'audio'), true);
  await run('copy.stop()');
  await until(() => !usage.inUse('call', 'all'), 'the end of the microphone');
});

test('popups and frames of a page count too', async () => {
  const { app } = application.host;
  await run(`document.onclick = () => void open('/popup')`);
  await click();
  const popup = await until(() => app.windows().find(({ kind }) => kind === 'popup'), 'the popup');
  const runThere = (code: string) => popup.page?.mainFrame?.run(code).catch(() => null);
  await until(() => runThere(`document.readyState === 'complete' && location.pathname === '/popup'`), 'its page');
  await runThere(
    `navigator.mediaDevices.getUserMedia({ video: true }).then((stream) => void (window.stream = stream))`,
  );
  await until(() => usage.inUse('call', 'video'), 'its camera');
  popup.destroy();
  await until(() => !usage.inUse('call', 'video'), 'its end');

  await run(`new Promise((resolve) => {
    const frame = Object.assign(document.createElement('iframe'), { src: '/frame' });
    frame.onload = async () => {
      await frame.contentWindow.navigator.mediaDevices.getUserMedia({ audio: true });
      frame.remove();
      resolve();
    };
    document.body.append(frame);
  })`);
  assert.deepEqual([usage.mayBeInUse('call', 'audio'), usage.mayBeInUse('call', 'video')], [true, false]);
});

test('a page gets the devices that the person has chosen, unless it names others', async () => {
  asked.length = 0;
  const choose = (audioInput: string) =>
    views.changeSettings({
      calls: { devices: { audioInput: { label: audioInput }, audioOutput: { label: 'Fake Audio Output 1' } } },
    });
  const capture = (wish: string) =>
    run<[string, boolean]>(`navigator.mediaDevices.getUserMedia({ audio: ${wish} }).then(${TELL_TRACK})`);
  choose('Fake Audio Input 1'); // not the one of the test before, so that it is seen when the page has heard of both
  await until(async () => (await capture('true'))[0] === 'Fake Audio Input 1', 'the first choice');
  assert.deepEqual(await capture('{ echoCancellation: false }'), ['Fake Audio Input 1', false]);
  assert.equal((await capture(`{ deviceId: 'default' }`))[0], 'Fake Default Audio Input');
  assert.ok(asked.every((kinds) => kinds.join() === 'audio'));
  const speakers = await run(`(async () => {
    const [byPage, byUs, context] = [new Audio(), new Audio(), new AudioContext()];
    await byPage.setSinkId('default');
    for (const sound of [byPage, byUs]) sound.play().catch(() => {});
    context.destination;
    for (let tries = 0; tries < 100 && !(byUs.sinkId && context.sinkId); tries++)
      await new Promise((resolve) => setTimeout(resolve, 100));
    const devices = await navigator.mediaDevices.enumerateDevices();
    return [byPage, byUs, context].map(({ sinkId }) => devices.findLast(({ deviceId }) => deviceId === sinkId)?.label);
  })()`);
  assert.deepEqual(speakers, ['Fake Default Audio Output', 'Fake Audio Output 1', 'Fake Audio Output 1']);
  choose('Fake Audio Input 2');
  await until(async () => (await capture('true'))[0] === 'Fake Audio Input 2', 'the other choice');
});

test('after a refusal a page still believes that it can ask', async () => {
  agrees = false;
  const refusal = await run(`navigator.mediaDevices.getUserMedia({ audio: true }).catch(({ name }) => name)`);
  agrees = true;
  const state = await run(`navigator.permissions.query({ name: 'microphone' }).then(({ state }) => state)`);
  assert.deepEqual([refusal, state], ['NotAllowedError', 'prompt']);
});

test('the core hears of calls', async () => {
  await run(`(async () => {
    const [here, there] = (window.call = [new RTCPeerConnection(), new RTCPeerConnection()]);
    here.onicecandidate = ({ candidate }) => there.addIceCandidate(candidate);
    there.onicecandidate = ({ candidate }) => here.addIceCandidate(candidate);
    const [voice] = (await navigator.mediaDevices.getUserMedia({ audio: true })).getTracks();
    here.addTrack((window.voice = voice));
    await here.setLocalDescription();
    await there.setRemoteDescription(here.localDescription);
    await there.setLocalDescription();
    await here.setRemoteDescription(there.localDescription);
  })()`);
  const calls = () => heard.filter(({ k }) => k === 'pc').map((message) => Object.values(message).slice(1));
  await until(() => calls().at(-1)?.join() === '2,1', 'the call');
  await run(`voice.stop(); call.forEach((end) => end.close())`);
  await until(() => calls().at(-1)?.join() === '0,0', 'its end');
});

test('a page fills the screen only when the core agrees', async () => {
  await run(`document.onclick = () => {
    document.body.requestFullscreen().then(() => 'entered', String).then((result) => (window.result = result));
  }; document.onfullscreenerror = () => (window.failed = true)`);
  const ask = async () => {
    await run('window.result = null');
    await click();
    return until(() => run<string | null>('result'), 'the result');
  };
  views.changeSettings({ calls: { fullscreen: false } });
  assert.equal(await ask(), 'TypeError: Permissions check failed');
  assert.deepEqual(await run('[failed, document.fullscreenElement]'), [true, null]);
  views.changeSettings({ calls: { fullscreen: true } });
  assert.equal(await ask(), 'entered');
  await run('document.exitFullscreen()');
});

test('a page that replaces all that it can hides nothing and hears nothing', async () => {
  views.manager.sleep.wake('hostile');
  await until(() => usage.inUse('hostile', 'audio'), 'its microphone', 20_000);
  assert.equal(await views.pageOf('hostile').mainFrame?.run('heard.length'), 1);
});

test('the chosen speaker counts before a page captures anything, if the person has allowed the microphone', async () => {
  const open = async (id: string) => {
    views.manager.activate(id);
    await until(() => views.status(id) === 'ready', 'the page', 20_000);
    const run = (code: string) => views.pageOf(id).mainFrame?.run(code);
    await run('void (window.sound = new AudioContext()).destination');
    return () =>
      run(`navigator.mediaDevices.enumerateDevices().then((devices) =>
      devices.findLast(({ deviceId }) => deviceId === sound.sinkId)?.label)`);
  };
  asked.length = 0;
  views.changeSettings({ calls: { devices: { audioOutput: { label: 'Fake Audio Output 1' } } } });
  const [speakerOfRadio, speakerOfMusic] = [await open('radio'), await open('music')];
  await until(async () => (await speakerOfMusic()) === 'Fake Audio Output 1', 'the speaker');
  assert.equal(await speakerOfRadio(), '');
  assert.deepEqual(asked, []);
});
