// The browser tells a site the names of its devices only after a capture in the same run, even if the person has allowed
// the microphone long ago. So the first script's first look at them leads to a capture that gets no device.

/** What the page tells in place of the kinds of a call: first that it wants the names, then that this call is for them. */
export const NAMES_WANTED = 'names-wanted';
const NAMES_ONLY = 'names-only';
/** The host runs it once the names were wanted and the site may know them. */
export const LEARN_NAMES = 'learnDeviceNames()';

/** For the world of the first script. `tellCall` tells there of a call, and without kinds of its end. */
export const DEVICE_NAMES_SCRIPT = `if (globalThis.MediaDevices) {
  const { enumerateDevices, getUserMedia } = MediaDevices.prototype, media = navigator.mediaDevices;
  const areNamed = (devices) => devices.some(({ label }) => label !== '');
  let isAsked = false;
  MediaDevices.prototype.enumerateDevices = async () => {
    const devices = await enumerateDevices.call(media);
    if (!isAsked && devices.length > 0 && !areNamed(devices)) tellCall('', ['${NAMES_WANTED}']);
    isAsked = true;
    return devices;
  };
  // The names are there once the application has its own rights back.
  const waitForNames = async (triesLeft) => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    if (areNamed(await enumerateDevices.call(media))) media.dispatchEvent(new Event('devicechange'));
    else if (triesLeft > 0) waitForNames(triesLeft - 1);
  };
  globalThis.learnDeviceNames = async () => {
    tellCall('names', ['${NAMES_ONLY}']);
    try {
      const stream = await getUserMedia.call(media, { audio: true });
      for (const track of stream.getTracks()) track.stop(); // the computer was too busy to keep the device back
    } catch {
      // As it should be.
    }
    tellCall('names', []);
    waitForNames(20);
  };
}`;
