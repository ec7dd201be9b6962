// Tells the first script what the page does with microphones, cameras and calls.
import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import { MEDIA_COUNT_MAX } from '../../shared/services/page-messages';
import { watchCaptures } from './captures';
import { followChosenDevices } from './chosen-devices';
import { GUARD_EVENTS } from './guard-events';
import { watchTracks } from './media-tracks';
import { setTimer, tellFirstScript } from './natives';
import { watchConnections } from './peer-connections';
import type { Guard } from './start-guards';

/** Tracks and connections may end without a word. */
const CHECK_EVERY_MS = 1_000;

const { min } = Math;
const capped = (count: number) => min(count, MEDIA_COUNT_MAX);

export const installMediaShim: Guard = (secret) => {
  if (!navigator.mediaDevices) return; // the page came over an insecure connection
  const afterThisTurn = queueMicrotask.bind(window);
  const report = (message: ServiceMediaMessage) => void tellFirstScript(secret + GUARD_EVENTS.mediaReported, message);

  const tracks = watchTracks(updateSoon);
  const microphone = tracks.createGroup();
  const camera = tracks.createGroup();
  watchCaptures(tracks, { audio: microphone, video: camera }, followChosenDevices(secret));
  const connections = watchConnections(tracks, isFromPerson, updateSoon);

  let isUpdateDue = false;
  let isCheckDue = false;
  let use = { mic: 0, cam: 0 };
  let calls = { connected: 0, sending: 0 };

  /** What the page makes itself may be the microphone or the camera, filtered. */
  function isFromPerson(track: MediaStreamTrack): boolean {
    const group = tracks.groupOf(track);
    return group ? group === microphone || group === camera : use.mic + use.cam > 0;
  }

  /** Once for all that the page does in this turn. */
  function updateSoon() {
    if (isUpdateDue) return;
    isUpdateDue = true;
    afterThisTurn(() => {
      isUpdateDue = false;
      update();
    });
  }

  function update() {
    const mic = capped(microphone.countLive());
    const cam = capped(camera.countLive());
    if (mic !== use.mic || cam !== use.cam) {
      use = { mic, cam };
      report({ k: 'tracks', mic, cam });
    }
    const count = connections.count();
    const connected = capped(count.connected);
    const sending = capped(count.sending);
    if (connected !== calls.connected || sending !== calls.sending) {
      calls = { connected, sending };
      report({ k: 'pc', connected, sending });
    }
    if (count.open > 0 || mic + cam > 0) checkLater();
  }

  function checkLater() {
    if (isCheckDue) return;
    isCheckDue = true;
    setTimer(() => {
      isCheckDue = false;
      update();
    }, CHECK_EVERY_MS);
  }
};
