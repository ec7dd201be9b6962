// The real encoder between a service's page and a viewer in a second browser. They meet at a relay on this computer.
import { resolve } from 'node:path';
import { chromium } from 'playwright-core';
import type { Host, Page } from '../../host/api';
import { findBrowser } from '../../host/browser/process/find-browser';
import { createHost } from '../../host/host';
import { openRelay } from '../../local-server/live-view/relay';
import { nullLogger } from '../../main/base/logging/logger';
import { systemTimers } from '../../main/base/timing/timers';
import { registerAppSchemePrivileges } from '../../main/desktop/app-pages/page-server';
import { createCaptureTickets } from '../../main/sharing/live-view/encoder/capture-tickets';
import { createEncoderHost } from '../../main/sharing/live-view/encoder/encoder-host';
import { hubCandidates } from '../../shared/sharing/live-view-address-filters';
import type { EncoderSendChannel } from '../../shared/sharing/live-view-encoder-channels';
import type { CaptureTarget, EncoderReport, EncoderReports } from '../../shared/sharing/live-view-encoder-messages';
import { hasProgram, startPrivateDesktop } from './private-desktop';

export type EncoderRig = Awaited<ReturnType<typeof startEncoderRig>>;
/** `colours` are those of the left and the right edge, as "rgb" with 0 or 1 for each part. */
export type SeenPicture = { size: string; colours: string[]; frames: number };

const appFolder = resolve(import.meta.dirname, '../../..');
const LOOPBACK = 'allow-loopback-in-peer-connection';

const VIEWER = `async (iceServers) => {
  const pc = (globalThis.pc = new RTCPeerConnection({ iceServers, iceTransportPolicy: 'relay', bundlePolicy: 'max-bundle' }));
  const { track } = pc.addTransceiver('video', { direction: 'recvonly' }).receiver;
  const input = pc.createDataChannel('input');
  input.onmessage = ({ data }) => input.send('echo ' + data);
  let last = null;
  let frames = 0;
  new MediaStreamTrackProcessor({ track }).readable.pipeTo(new WritableStream({
    write(frame) { last?.close(); last = frame; frames++; },
  }));
  globalThis.seen = () => {
    if (!last) return { size: '', colours: [], frames };
    const { displayWidth: width, displayHeight: height } = last;
    const context = new OffscreenCanvas(width, height).getContext('2d');
    context.drawImage(last, 0, 0);
    globalThis.canvas = context.canvas;
    const colour = (x) => [...context.getImageData(x, height >> 1, 1, 1).data].slice(0, 3).map((part) => part >> 7).join('');
    return { size: width + 'x' + height, colours: [colour(8), colour(width - 8)], frames };
  };
  globalThis.answered = Promise.withResolvers(); // candidates may come before the answer
  const candidates = [];
  const gathered = new Promise((done) => { pc.onicecandidate = ({ candidate }) => (candidate ? done(candidates.push(candidate.toJSON())) : done()); });
  const offer = await pc.createOffer();
  await pc.setLocalDescription(offer);
  await gathered;
  return { sdp: offer.sdp, candidates };
}`;

export async function startEncoderRig() {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen('1440x900'); // what reaches beyond the window is not drawn
  if (hasProgram('openbox')) desktop.start('openbox', []);
  const host: Host = createHost({
    appFolder,
    userDataFolder: resolve(desktop.folder, 'data'),
    environment: desktop.environment,
    endProcess() {},
  });
  registerAppSchemePrivileges(host.app);
  host.app.setBrowserSwitch(LOOPBACK);
  const executablePath = findBrowser({ platform: process.platform, environment: process.env }).file;
  const [relay, browser] = await Promise.all([
    openRelay(),
    chromium.launch({ executablePath, args: [`--${LOOPBACK}`] }),
    host.app.ready(),
  ]);

  const reports: EncoderReport[] = [];
  const listeners = new Set<(...report: EncoderReport) => void>();
  const tickets = createCaptureTickets({ now: Date.now });
  const encoder = createEncoderHost({
    host,
    pagesDir: resolve(appFolder, 'dist/ui'),
    timers: systemTimers,
    log: nullLogger,
    hasValidTicket: tickets.hasValid,
    grantCapture() {
      const pageId = Number(tickets.take()?.instanceId);
      return host.app.pages().find(({ id }) => id === pageId) ?? null;
    },
    onMessage(...report) {
      reports.push(report);
      for (const listener of listeners) listener(...report);
    },
    onGone() {},
  });

  /** Answers when the viewer's channel is open. */
  async function connect(profile: 'classic' | 'v2') {
    const sid = crypto.randomUUID();
    const viewer = await browser.newPage();
    const iceServers = [relay.iceServer];
    const tellViewer = (code: string) => viewer.evaluate(code).catch(() => {}); // it has been closed
    const opened = new Promise<void>((done, fail) => {
      listeners.add((...[channel, payload]) => {
        if (!('sid' in payload) || payload.sid !== sid) return;
        if (channel === 'liveViewEnc:answer')
          tellViewer(
            `answered.resolve(pc.setRemoteDescription(${JSON.stringify({ type: 'answer', sdp: payload.sdp })}))`,
          );
        if (channel === 'liveViewEnc:candidates') {
          for (const entry of hubCandidates(payload.candidates))
            tellViewer(`answered.promise.then(() => pc.addIceCandidate(${JSON.stringify(entry)}))`);
        }
        if (channel === 'liveViewEnc:state' && payload.channels.input === 'open') done();
        if (channel === 'liveViewEnc:error') fail(new Error(payload.code));
      });
    });
    encoder.acquire(sid);
    encoder.send('liveViewEnc:start', {
      sid,
      iceServers,
      iceTransportPolicy: 'relay',
      quality: 'auto',
      profile,
      gpu: 'off',
    });
    const { sdp, candidates } = await viewer.evaluate<{ sdp: string; candidates: [] }>(
      `(${VIEWER})(${JSON.stringify(iceServers)})`,
    );
    encoder.send('liveViewEnc:candidates', { sid, candidates, end: true });
    encoder.send('liveViewEnc:offer', { sid, seq: 1, sdp, restart: false });
    await opened;
    return {
      sid,
      viewer,
      seen: () => viewer.evaluate<SeenPicture>('seen()'),
      reported: <Channel extends EncoderSendChannel>(wanted: Channel) =>
        reports.flatMap(([channel, payload]) =>
          channel === wanted && 'sid' in payload && payload.sid === sid ? [payload as EncoderReports[Channel]] : [],
        ),
      capture(page: Page, target?: CaptureTarget) {
        encoder.send('liveViewEnc:capture', { sid, ticketId: tickets.issue(sid, String(page.id)).id, target });
      },
      async end() {
        encoder.send('liveViewEnc:end', { sid, reason: 'user_stopped' });
        encoder.release(sid);
        await viewer.close();
      },
    };
  }

  const window = host.createWindow({ kind: 'main', bounds: { width: 1280, height: 800 }, page: { partition: 'ui' } });
  return {
    host,
    window,
    encoder,
    connect,
    /** In the window, but not shown. */
    async openService(address: string, size: { width: number; height: number }) {
      const view = host.createView({ partition: 'service' });
      view.setBounds({ x: 0, y: 0, ...size });
      window.addView(view);
      await view.page.load(address);
      return view;
    },
    async stop() {
      encoder.dispose();
      host.app.exit(0);
      await browser.close();
      relay.close();
      await desktop.stop();
    },
  };
}
