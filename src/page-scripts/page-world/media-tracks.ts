// The page's tracks by what they capture: the microphone or the camera. The copy of a track captures the same, also after
// the track itself has stopped.
import { apply, getterOf, replaceMethod } from './natives';
import { createWeakList } from './weak-list';

export type TrackGroup = {
  add(track: MediaStreamTrack): void;
  countLive(): number;
};
export type MediaTracks = ReturnType<typeof watchTracks>;

/** `onChange` hears of new tracks and of those that the page stops; others may end by themselves. */
export function watchTracks(onChange: () => void) {
  const groups = new WeakMap<object, TrackGroup>();
  const groupOf = groups.get.bind(groups);
  const setGroup = groups.set.bind(groups);
  const { getTracks } = MediaStream.prototype;
  const nativeStop = MediaStreamTrack.prototype.stop;
  const readyState = getterOf(MediaStreamTrack.prototype, 'readyState');
  const kindOf = getterOf(MediaStreamTrack.prototype, 'kind');

  const isLive = (track: MediaStreamTrack) => readyState(track) === 'live';
  const stop = (track: MediaStreamTrack) => apply(nativeStop, track, []);
  const tracksOf = (stream: unknown): MediaStreamTrack[] => apply(getTracks, stream as MediaStream, []);

  function visit(stream: unknown, take: (track: MediaStreamTrack, kind: 'audio' | 'video') => void) {
    const tracks = tracksOf(stream);
    for (let index = 0; index < tracks.length; index++) {
      const track = tracks[index]!;
      take(track, kindOf(track) as 'audio' | 'video');
    }
  }

  function createGroup(): TrackGroup {
    const tracks = createWeakList<MediaStreamTrack>();
    const group: TrackGroup = {
      add(track) {
        if (groupOf(track)) return;
        setGroup(track, group);
        tracks.add(track);
        onChange();
      },
      countLive: () => tracks.keep(isLive),
    };
    return group;
  }

  replaceMethod(MediaStreamTrack.prototype, 'stop', (native, track, args) => {
    apply(native, track, args);
    if (groupOf(track as MediaStreamTrack)) onChange();
  });
  replaceMethod(MediaStreamTrack.prototype, 'clone', (native, track, args) => {
    const copy = apply(native, track, args) as MediaStreamTrack;
    groupOf(track as MediaStreamTrack)?.add(copy);
    return copy;
  });
  replaceMethod(MediaStream.prototype, 'clone', (native, stream, args) => {
    const copy = apply(native, stream, args);
    const originals = tracksOf(stream);
    const copies = tracksOf(copy); // in the same order
    for (let index = 0; index < copies.length; index++) groupOf(originals[index]!)?.add(copies[index]!);
    return copy;
  });

  return { createGroup, groupOf, isLive, stop, visit };
}
