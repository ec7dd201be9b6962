// A `getDisplayMedia` that works inside a view, where the browser's own always fails. The host decides what it shows.
import { type CastTrack, createCastTrack, resolveCastLimits } from './cast-track';
import { CAST_MESSAGES, type CastNews } from './cast-wire';
import type { createPageChannel } from './page-channel';

export function start(host: ReturnType<typeof createPageChannel>['pageHost']) {
  const casts = new Map<number, CastTrack>();
  let lastNumber = 0;

  host.onMessage(CAST_MESSAGES.news, (news) => {
    const { cast, picture } = news as CastNews;
    const known = casts.get(cast);
    if (picture !== null) return void known?.show(picture).finally(() => host.send(CAST_MESSAGES.taken, [cast]));
    casts.delete(cast);
    known?.end();
  });

  navigator.mediaDevices.getDisplayMedia = async ({ video } = {}) => {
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
    return new MediaStream([cast.track]);
  };
}
