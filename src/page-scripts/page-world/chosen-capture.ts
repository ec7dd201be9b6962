// Captures from the camera and microphone that the person has chosen, where the page names none itself.
import type { FindDevices } from './chosen-devices';
import type { MediaTracks } from './media-tracks';
import { apply, setTimer } from './natives';

/** A device that hangs must not keep the page from the one that works. */
const BETTER_WITHIN_MS = 3_000;

type Constraints = MediaStreamConstraints | undefined;
export type Capture = (constraints: Constraints) => Promise<MediaStream>;
type Chosen = { audio: string | null; video: string | null };

/** The page wants any device of the kind. Old pages name theirs under `mandatory` or `optional`. */
function isOpen(wish: unknown): boolean {
  if (typeof wish !== 'object' || wish === null) return wish === true;
  const { deviceId, mandatory, optional } = wish as Record<string, unknown>;
  return !deviceId && !mandatory && !optional;
}

/** The page's other wishes stay: the browser reads them through this one. */
const withDevice = (wish: unknown, id: string | null) =>
  id === null ? wish : { __proto__: wish === true ? null : wish, deviceId: { __proto__: null, exact: id } };

function withDevices(constraints: Constraints, { audio, video }: Chosen): Constraints {
  if (audio === null && video === null) return constraints;
  const chosen: object = {
    __proto__: constraints,
    audio: withDevice(constraints?.audio, audio),
    video: withDevice(constraints?.video, video),
  };
  return chosen;
}

export function createChosenCapture(tracks: MediaTracks, findDevices: FindDevices) {
  const NativePromise = Promise;
  const { getSettings } = MediaStreamTrack.prototype;
  const deviceOf = (track: MediaStreamTrack) => (apply(getSettings, track, []) as MediaTrackSettings).deviceId;

  async function choose(constraints: Constraints): Promise<Chosen> {
    const { audioInput, videoInput } = await findDevices();
    return {
      audio: isOpen(constraints?.audio) ? audioInput : null,
      video: isOpen(constraints?.video) ? videoInput : null,
    };
  }

  function isFrom(chosen: Chosen, stream: MediaStream): boolean {
    let isChosen = true;
    tracks.visit(stream, (track, kind) => {
      if (chosen[kind] !== null && chosen[kind] !== deviceOf(track)) isChosen = false;
    });
    return isChosen;
  }

  /** Null when that fails or takes too long. */
  const captureSoon = (capture: Capture, constraints: Constraints) =>
    new NativePromise<MediaStream | null>((resolve) => {
      let isLate = false;
      setTimer(() => {
        isLate = true;
        resolve(null);
      }, BETTER_WITHIN_MS);
      const finish = async () => {
        try {
          const stream = await capture(constraints);
          if (isLate) tracks.visit(stream, tracks.stop);
          resolve(stream);
        } catch {
          resolve(null);
        }
      };
      finish();
    });

  return async (capture: Capture, constraints: Constraints): Promise<MediaStream> => {
    const known = await choose(constraints);
    let stream: MediaStream;
    try {
      stream = await capture(withDevices(constraints, known));
    } catch (error) {
      const isRefused = (error as Error).name === 'NotAllowedError'; // another try would ask the person again
      if (isRefused || (known.audio === null && known.video === null)) throw error;
      return capture(constraints); // the chosen device does not work now
    }
    // Devices are chosen by name, and the browser tells a page their names only once it captures.
    const chosen = await choose(constraints);
    if (isFrom(chosen, stream)) return stream;
    const better = await captureSoon(capture, withDevices(constraints, chosen));
    if (better === null) return stream;
    tracks.visit(stream, tracks.stop);
    return better;
  };
}
