// What the page captures with microphones and cameras.
import { type Capture, createChosenCapture } from './chosen-capture';
import type { FindDevices } from './chosen-devices';
import type { MediaTracks, TrackGroup } from './media-tracks';
import { apply, replaceMethod } from './natives';

type Groups = { readonly audio: TrackGroup; readonly video: TrackGroup };

export function watchCaptures(tracks: MediaTracks, groups: Groups, findDevices: FindDevices) {
  const captureChosen = createChosenCapture(tracks, findDevices);
  const ownDevices = navigator.mediaDevices;
  const { getUserMedia } = MediaDevices.prototype;

  async function capture(devices: unknown, constraints: unknown): Promise<MediaStream> {
    const request: Capture = (wishes) => apply(getUserMedia, devices as MediaDevices, [wishes]);
    const stream = await captureChosen(request, constraints as MediaStreamConstraints);
    tracks.visit(stream, (track, kind) => groups[kind].add(track));
    return stream;
  }

  replaceMethod(MediaDevices.prototype, 'getUserMedia', (_native, devices, args) => capture(devices, args[0]));

  type Callback = (result: unknown) => void;
  async function captureWithCallbacks(constraints: unknown, onStream: Callback, onError: Callback) {
    let stream: MediaStream;
    try {
      stream = await capture(ownDevices, constraints);
    } catch (error) {
      onError(error);
      return;
    }
    onStream(stream);
  }
  for (const name of ['getUserMedia', 'webkitGetUserMedia']) {
    replaceMethod(Navigator.prototype, name, (_native, _navigator, args) => {
      captureWithCallbacks(args[0], args[1] as Callback, args[2] as Callback);
    });
  }
}
