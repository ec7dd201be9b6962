// Code that runs beside the page.
import { hear, next } from './common.js';

/**
 * Gives code an address, for interfaces that take a script only by URL. The address is not
 * revoked, so it stays valid as long as the page.
 */
const fromText = (code) => URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));

/**
 * A port holds its messages back until it is started, unless `onmessage` is assigned. Starting it
 * before `hear` loses nothing, as messages are delivered in a later turn.
 */
function hearShared(...words) {
  const { port } = new SharedWorker(...words);
  port.start();
  return hear(port);
}

/**
 * Resolves once the worker has reached `activated`. The loop is needed because `statechange` also
 * fires for the steps before it, and because even `registration.active` may still be activating. A
 * scope that is already registered with a finished worker resolves without waiting.
 */
export async function activate(script, scope) {
  const registration = await navigator.serviceWorker.register(script, { scope });
  const worker = registration.active ?? registration.waiting ?? registration.installing;
  while (worker.state !== 'activated') await next(worker, 'statechange');
  return registration;
}

export const workerProbes = {
  worker: () => hear(new Worker('/self.js')),
  'worker as a module': () => hear(new Worker('/self.js', { type: 'module' })),
  'worker of a worker': () =>
    hear(
      new Worker(
        fromText(
          `new Worker(URL.createObjectURL(new Blob(['postMessage(1)']))).onmessage = ({ data }) => postMessage(data)`,
        ),
      ),
    ),
  'shared worker': () => hearShared('/self.js'),
  'shared worker from a text': () => hearShared(fromText('onconnect = ({ ports }) => ports[0].postMessage(origin)')),
  async 'service worker'() {
    // Each of these probes has its own scope, so that the registrations stay apart even where the
    // script is the same.
    const { active } = await activate('/self.js', '/described/');
    // The worker answers through the port it is handed; the port is what matters in the message,
    // and its other end stays here.
    const { port1, port2 } = new MessageChannel();
    active.postMessage('', [port2]);
    port1.start();
    return hear(port1);
  },
  async 'update of a service worker'() {
    // `update()` resolves with the registration, hence the awaits one inside the other.
    return (await (await activate('/self.js', '/updated/')).update()).active.state;
  },
  async 'notification of a service worker'() {
    const { active } = await activate('/notifying-worker.js', '/notifying/');
    const { port1, port2 } = new MessageChannel();
    active.postMessage('', [port2]);
    port1.start();
    return hear(port1);
  },
  async 'background sync'() {
    // Registering resolves without a value, so a word stands for success.
    await (await activate('/self.js', '/synced/')).sync.register('outbox');
    return 'registered';
  },
  async 'audio worklet'() {
    // One channel of 128 frames is a single block of rendering, so one call of `process` fills it.
    const context = new OfflineAudioContext(1, 128, 8_000);
    const code = `registerProcessor('half', class extends AudioWorkletProcessor { process(_, [[out]]) { out.fill(0.5) } })`;
    // The node can only be made after the module has registered `half`; its constructor throws for
    // an unknown name.
    await context.audioWorklet.addModule(fromText(code));
    new AudioWorkletNode(context, 'half').connect(context.destination);
    return (await context.startRendering()).getChannelData(0)[0];
  },
  'paint worklet': () => CSS.paintWorklet.addModule(fromText(`registerPaint('none', class { paint() {} })`)),
  broadcast() {
    // The listening channel is opened in the same turn that starts the worker, as a channel hears
    // nothing that was posted before it existed.
    new Worker(fromText(`new BroadcastChannel('news').postMessage('heard')`));
    return hear(new BroadcastChannel('news'));
  },
};
