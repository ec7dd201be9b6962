// The devices that the person has chosen in the settings, as the browser names them for this page. The first script
// finds them; sound goes to the chosen speaker at once.
import { type DeviceIds, GUARD_EVENTS } from './guard-events';
import { hearFirstScript, setTimer, tellFirstScript } from './natives';
import { directSound } from './speaker';

/** Without an answer the page goes on with what is known. */
const configWaitMs = 500;
const NONE: DeviceIds = { audioInput: null, videoInput: null, audioOutput: null };

export type FindDevices = () => Promise<DeviceIds>;

/** Answers how to look again: the person may just have chosen others. */
export function followChosenDevices(secret: string): FindDevices {
  const NativePromise = Promise;
  const chooseSpeaker = directSound();
  let devices = NONE;
  let wake = () => {};

  hearFirstScript(secret + GUARD_EVENTS.devicesFound, (found) => {
    devices = found as DeviceIds;
    wake();
    wake = () => {};
    chooseSpeaker(devices.audioOutput);
  });

  return () =>
    new NativePromise((resolve) => {
      const wakeOthers = wake;
      const answer = () => resolve(devices);
      wake = () => {
        wakeOthers();
        answer();
      };
      setTimer(answer, configWaitMs);
      tellFirstScript(secret + GUARD_EVENTS.devicesWanted);
    });
}
