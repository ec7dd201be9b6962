// The computer's end of live view, played by a test: a scripted desktop at the hub, and a bare connection in a page.
import type { Browser } from 'playwright-core';
import type { LocalServer } from '../../local-server/local-server';
import { computeSas, extractSdpFingerprint } from '../../shared/sharing/live-view-session-code';
import { bringDesktop, serviceEntry, type Wire } from '../fixtures/scripted-desktop';

export type PlayedComputer = Awaited<ReturnType<typeof playComputer>>;

/** Its picture is 800 by 400: red on the left, blue on the right. */
const PEER = `({ ice_servers: iceServers }) => {
  globalThis.pc?.close();
  const pc = (globalThis.pc = new RTCPeerConnection({ iceServers, iceTransportPolicy: 'relay' }));
  const canvas = Object.assign(document.createElement('canvas'), { width: 800, height: 400 });
  const context = canvas.getContext('2d');
  const paint = (colour, x) => ((context.fillStyle = colour), context.fillRect(x, 0, 400, 400));
  setInterval(() => (paint('red', 0), paint('blue', 400)), 200);
  pc.addTrack(Object.assign(canvas.captureStream().getTracks()[0], { contentHint: 'text' }));
  pc.onicecandidate = ({ candidate }) => candidate && toHub({ op: 'candidates', candidates: [candidate.toJSON()], end: false });
  pc.ondatachannel = ({ channel }) => {
    channel.onmessage = ({ data }) => heard(channel.label, data);
    if (channel.label !== 'input') return;
    globalThis.say = (message) => channel.send(JSON.stringify(message));
    say({ t: 'auth_required', methods: ['pin'], attempts_left: 5, locked_until: null });
  };
}`;
/**
 * Works on the global `pc` that `PEER` leaves behind, so a start has to come before an offer.
 * Without an argument `setLocalDescription` makes the answer itself; candidates follow on their
 * own through `toHub`.
 */
const ANSWER = `async ({ sdp }) => {
  await pc.setRemoteDescription({ type: 'offer', sdp });
  await pc.setLocalDescription();
  return pc.localDescription.sdp;
}`;

/**
 * Frames from the hub are carried out as code in the page, and the page calls back through `toHub`
 * and `heard`.
 */
export async function playComputer(browser: Browser, server: LocalServer, accountId: string) {
  const [{ link }, page] = await Promise.all([bringDesktop(server, accountId), browser.newPage()]);
  // The value travels as JSON inside the code, so functions and undefined fields are lost. `code`
  // may also be the name of a global: `say` exists only once the viewer's input channel has
  // arrived.
  const run = <Answer>(code: string, value: unknown) => page.evaluate<Answer>(`(${code})(${JSON.stringify(value)})`);
  // `sid` is read at each sending, so it is empty before the first start and then follows the
  // newest one.
  const toHub = (fields: object) => link.send({ type: 'live_view', sid, ...fields });
  const say = (message: object) => run('say', message);
  const [frames, heard]: [Wire[], Array<{ channel: string; data: string }>] = [[], []];
  let sid = '';
  let code: string | null = null;
  let forge = (answer: string) => answer;

  async function take(frame: Wire) {
    frames.push(frame);
    if (frame.op === 'start') {
      // Set first, since all that is sent from here on must carry the new session. `ready` waits
      // until the page has its connection, which an offer needs.
      sid = frame.sid;
      await run(PEER, frame);
      toHub({ op: 'state', state: 'ready', mode: frame.mode });
    }
    if (frame.op === 'offer') {
      const sdp = await run<string>(ANSWER, frame);
      // Computed from the page's real answer, before `forge` may change what is sent. A forged
      // fingerprint therefore leaves `code` as it was.
      code = await computeSas(extractSdpFingerprint(sdp), extractSdpFingerprint(frame.sdp));
      toHub({ op: 'answer', sdp: forge(sdp) });
    }
    for (const candidate of frame.candidates ?? [])
      await run('(one) => pc.addIceCandidate(one).catch(() => {})', candidate);
  }

  // Both must exist in the page before `PEER` runs, because its handlers call them.
  await page.exposeFunction('toHub', toHub);
  await page.exposeFunction('heard', (channel: string, data: string) => heard.push({ channel, data }));
  const report = (block: object = {}) =>
    link.sendInventory([serviceEntry('one', { live_view: 'control' })], ['live_view'], {
      live_view: { enabled: true, pin_set: true, pin_locked_until: null, ...block },
    });
  await report();
  // Runs beside the test and takes one frame at a time, so an offer is not handled before the
  // start ahead of it has finished.
  void (async () => {
    for (;;) await take(await link.next('live_view'));
  })().catch(() => {}); // the test has closed the page

  return {
    /** From the hub, and from the viewer itself. */
    frames,
    heard,
    report,
    toHub,
    say,
    // A function, because the code is null until the first offer and changes with later ones.
    code: () => code,
    forgeAnswers(change: typeof forge) {
      forge = change;
    },
    // `more` is spread last and can replace any field, even the code.
    sayStatus: (more: object = {}) =>
      say({
        ...{ t: 'status', video: 'live', reason: null, input: 'on', input_reason: null, mode: 'control', sas: code },
        ...{ account: 'one', service: 'whatsapp', service_name: 'WhatsApp', view: { w: 800, h: 400 }, ...more },
      }),
    close: () => page.close(),
  };
}
