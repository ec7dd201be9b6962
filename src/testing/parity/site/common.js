// What the probes share.
export const OTHER_SITE = `http://127.0.0.1:${location.port}`;
export const next = (source, type) => new Promise((done) => source.addEventListener(type, done, { once: true }));
export const hear = async (source) => (await next(source, 'message')).data;
export const readJson = async (...request) => (await fetch(...request)).json();

/** The first message of a window that the page has just opened. */
export const hearFrom = (other) =>
  new Promise((done) => addEventListener('message', ({ source, data }) => source === other && done(data)));

export function addFrame(attributes) {
  const frame = Object.assign(document.createElement('iframe'), attributes);
  document.body.append(frame);
  return frame.contentWindow;
}
