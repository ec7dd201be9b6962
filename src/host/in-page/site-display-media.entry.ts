// What a site's own code calls as `getDisplayMedia`. The host's script beside it does the work: see
// display-media.entry.ts. They meet at `performance`, under a name that the site does not know.
export function start(siteEvent: string) {
  const { mediaDevices } = navigator;
  if (!mediaDevices) return; // the page came over an insecure connection
  const listen = performance.addEventListener.bind(performance);
  const tell = performance.dispatchEvent.bind(performance);
  let lastAsk = 0;

  const capture = (video: unknown) =>
    new Promise<MediaStream>((resolve, reject) => {
      const ask = `${siteEvent}:${++lastAsk}`;
      const take = (answer: Event) => {
        if (answer instanceof MediaStreamTrackEvent) resolve(new MediaStream([answer.track]));
        else reject(new DOMException('Permission denied', 'NotAllowedError'));
      };
      listen(ask, take, { once: true });
      tell(new CustomEvent(siteEvent, { detail: { ask, video } }));
    });
  // Passes for the browser's own, also where a page reads its source.
  MediaDevices.prototype.getDisplayMedia = new Proxy(MediaDevices.prototype.getDisplayMedia, {
    apply: (_native, _devices, [options]: [DisplayMediaStreamOptions?]) => capture(options?.video),
  });
}
