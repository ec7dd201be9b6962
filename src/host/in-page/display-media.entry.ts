// A `getDisplayMedia` that works inside a view, where the browser's own always fails. The host decides what it shows.
import { type CastTrack, createCastTrack, resolveCastLimits } from './cast-track';
import { CAST_MESSAGES, type CastNews } from './cast-wire';
import type { createPageChannel } from './page-channel';

/** What the pages around this one let it do. */
type WithPolicy = { featurePolicy: { allowsFeature(name: string): boolean } };
type CaptureAsked = CustomEvent<{ ask: string; video?: MediaTrackConstraints | boolean } | null>;

/** `siteEvent`: under this name the code of the site beside this script asks, by site-display-media.entry.ts. */
export function start(host: ReturnType<typeof createPageChannel>['pageHost'], siteEvent: string | null) {
  const casts = new Map<number, CastTrack>();
  let lastNumber = Math.floor(Math.random() * 2 ** 40); // the frames of a page must not share one

  host.onMessage(CAST_MESSAGES.news, (news) => {
    const { cast, picture } = news as CastNews;
    const known = casts.get(cast);
    if (picture !== null) return void known?.show(picture).finally(() => host.send(CAST_MESSAGES.taken, [cast]));
    casts.delete(cast);
    known?.end();
  });

  async function capture(video: MediaTrackConstraints | boolean | undefined): Promise<MediaStreamTrack> {
    const isForbidden = !(document as unknown as WithPolicy).featurePolicy.allowsFeature('display-capture');
    if (isForbidden) throw new DOMException('Permission denied', 'NotAllowedError');
    const number = ++lastNumber;
    const limits = resolveCastLimits(video);
    const cast = createCastTrack({
      limits,
      onLimits: (next) => host.send(CAST_MESSAGES.limit, [number, next]),
      onStopped: () => casts.delete(number) && host.send(CAST_MESSAGES.stop, [number]),
    });
    casts.set(number, cast);
    if ((await host.request(CAST_MESSAGES.start, [number, limits])) !== true) {
      cast.track.stop();
      throw new DOMException('Permission denied', 'NotAllowedError');
    }
    if (cast.track.getSettings().width === undefined) await cast.nextPicture();
    return cast.track;
  }

  if (siteEvent === null) {
    navigator.mediaDevices.getDisplayMedia = async ({ video } = {}) => new MediaStream([await capture(video)]);
    return;
  }
  performance.addEventListener(siteEvent, (event) => {
    const { ask, video } = (event as CaptureAsked).detail ?? {};
    if (ask === undefined) return;
    // Only an event of this kind brings a track from one world into another.
    capture(video).then(
      (track) => performance.dispatchEvent(new MediaStreamTrackEvent(ask, { track })),
      () => performance.dispatchEvent(new Event(ask)),
    );
  });
}
