// What a page learns about its browser by looking around.
import { addFrame, hearFrom, next, OTHER_SITE } from './common.js';

/**
 * These go to the browser one at a time below, so each hint has an answer of its own.
 */
const HINTS = 'architecture bitness formFactors fullVersionList model platformVersion uaFullVersion wow64'.split(' ');
/**
 * The template runs over several lines, so it is split at runs of whitespace; a split at single
 * spaces would leave line breaks and empty names in the list.
 */
const PERMISSIONS = `notifications geolocation camera microphone clipboard-read clipboard-write persistent-storage midi
  background-sync screen-wake-lock storage-access local-fonts idle-detection window-management display-capture
  accelerometer`.split(/\s+/);
/**
 * Written without the parentheses, which the probe adds: `hover:hover` is asked as
 * `(hover:hover)`. A query must not contain a space, since the list is split at whitespace.
 */
const MEDIA_QUERIES = `display-mode:browser pointer:fine hover:hover prefers-color-scheme:light
  prefers-reduced-motion:reduce scripting:enabled forced-colors:active`.split(/\s+/);
const CODECS = ['audio/ogg;codecs=opus', 'audio/mpeg', 'video/webm;codecs=vp9', 'video/mp4;codecs=avc1.42E01E'];

/**
 * Makes one probe for each name without running it: `each('codec', ['audio/mpeg'], f)` gives `{
 * 'codec audio/mpeg': () => f('audio/mpeg') }`. As the calls are separate, a name that the browser
 * refuses fails alone.
 */
const each = (prefix, names, probe) => Object.fromEntries(names.map((one) => [`${prefix} ${one}`, () => probe(one)]));

/** Every name that the browser offers, each as an answer of its own. */
export function listSurface() {
  // Reads descriptors and not `window[name]`, so that no getter runs. A getter has no `value` and
  // yields its bare name, while a constructor also yields the members of its prototype, such as
  // `Event.preventDefault`. `chrome` is a plain object without a prototype property, so its own
  // members are listed.
  const names = Object.getOwnPropertyNames(window).flatMap((name) => {
    const { value } = Object.getOwnPropertyDescriptor(window, name);
    const members = Object.getOwnPropertyNames(value?.prototype ?? (name === 'chrome' ? value : {}));
    return [name, ...members.map((member) => `${name}.${member}`)];
  });
  // Prefixed, because a feature may share its name with a property of the window.
  const features = document.featurePolicy.allowedFeatures().map((name) => `feature ${name}`);
  return Object.fromEntries([...names, ...features].map((name) => [`has ${name}`, 'yes']));
}

/**
 * The values are functions, of which some answer at once and others with a promise, so a caller
 * has to await them and expect either a throw or a rejection.
 */
export const windowProbes = {
  ...each(
    'navigator',
    'userAgent webdriver language languages platform vendor onLine cookieEnabled pdfViewerEnabled doNotTrack hardwareConcurrency deviceMemory maxTouchPoints'.split(
      ' ',
    ),
    (name) => navigator[name],
  ),
  ...each('hint', HINTS, (name) => navigator.userAgentData.getHighEntropyValues([name])),
  ...each('permission', PERMISSIONS, async (name) => (await navigator.permissions.query({ name })).state),
  ...each('media query', MEDIA_QUERIES, (query) => matchMedia(`(${query})`).matches),
  ...each('codec', CODECS, (type) => new Audio().canPlayType(type)),
  plugins: () => [...navigator.plugins].map(({ name }) => name),
  // `name` is the name of the window here. In a tab of its own `top === self` holds and
  // `frameElement` is null.
  place: () => [top === self, opener, frameElement, name, document.referrer, location.ancestorOrigins.length],
  history: () => [history.length, navigation.canGoBack],
  context: () => [isSecureContext, crossOriginIsolated, originAgentCluster],
  screen: () => [screen.width, screen.height, screen.colorDepth, devicePixelRatio],
  locale: () => Intl.DateTimeFormat().resolvedOptions(),
  'notification permission': () => Notification.permission,
  'a logged error is left unread'() {
    // The getter notes that somebody read the error's `name`, and returns a string as a name
    // should be. Logging alone need not read it, so the answer turns false when the console looks
    // into the object during the call.
    let isRead = false;
    const error = Object.defineProperty(new Error(), 'name', { get: () => String((isRead = true)) });
    console.debug({ error });
    return !isRead;
  },
  'stack of an error': () => new Error().stack.split('\n').length,
  'frames are drawn': () => new Promise((done) => requestAnimationFrame(() => done(true))),
  'idle time': () => new Promise((done) => requestIdleCallback(() => done(true))),
  'in sight': () =>
    new Promise((done) => new IntersectionObserver(([seen]) => done(seen.isIntersecting)).observe(document.body)),
  // `getContext` gives null for a kind of context that it cannot make.
  webgl: () => document.createElement('canvas').getContext('webgl2') !== null,
  'sound before a click': () => new AudioContext().state,
  // Only the kinds are kept, as labels are withheld until the page may use the devices.
  devices: async () => (await navigator.mediaDevices.enumerateDevices()).map(({ kind }) => kind),
  battery: async () => (await navigator.getBattery()).charging,
  gamepads: () => navigator.getGamepads().length,
  badge: () => navigator.setAppBadge(1),
  'clear key': async () => {
    // At least one audio or video capability is required; a configuration without any is refused
    // whatever the browser supports.
    const videoCapabilities = [{ contentType: 'video/webm;codecs=vp9' }];
    return (await navigator.requestMediaKeySystemAccess('org.w3.clearkey', [{ videoCapabilities }])).keySystem;
  },
  passkeys: () => PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable(),
  async 'form sent from a frame'() {
    // The frame must bear its name before the form is submitted, as the form's `target` finds it
    // by that name; otherwise the answer would open in a new window.
    const frame = addFrame({ name: 'answer' });
    const form = Object.assign(document.createElement('form'), { action: '/self', method: 'POST', target: 'answer' });
    // A form outside the document is not submitted.
    document.body.append(form);
    form.submit();
    return hearFrom(frame);
  },
  async 'PDF in a frame'() {
    const frame = addFrame({ src: '/document.pdf' });
    // `addFrame` gives the window of the frame, not its element. Before `load` that window may
    // still hold the blank first document, whose content type would say nothing of the PDF.
    await next(frame.frameElement, 'load');
    return frame.document.contentType;
  },
  'frame of the site': () => hearFrom(addFrame({ src: '/self' })),
  'frame of another site': () => hearFrom(addFrame({ src: `${OTHER_SITE}/self` })),
  'frame in a sandbox': () => hearFrom(addFrame({ src: '/self', sandbox: 'allow-scripts' })),
  'frame from a text': () => hearFrom(addFrame({ srcdoc: '<script>parent.postMessage(origin, "*")</script>' })),
  'frame from a blob'() {
    // The type makes the frame read the blob as a page, so that its script runs and posts its
    // origin.
    const page = new Blob(['<script>parent.postMessage(origin, "*")</script>'], { type: 'text/html' });
    return hearFrom(addFrame({ src: URL.createObjectURL(page) }));
  },
  async 'peer connection'() {
    const [caller, callee] = [new RTCPeerConnection(), new RTCPeerConnection()];
    // Comes before the offer, which would otherwise have nothing to negotiate.
    caller.createDataChannel('chat');
    // Without an argument the connection writes the description that its state calls for: an offer
    // here, an answer for the callee once it knows the offer. The four steps must keep this order.
    await caller.setLocalDescription();
    await callee.setRemoteDescription(caller.localDescription);
    await callee.setLocalDescription();
    await caller.setRemoteDescription(callee.localDescription);
    // `stable` once offer and answer are exchanged. No ICE candidates are passed on, so this tells
    // of the negotiation and not of a connection.
    return caller.signalingState;
  },
};
