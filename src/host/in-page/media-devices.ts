// The names of microphones, cameras and speakers: the browser tells them to the shell page, and to no view.
const KINDS = { audioinput: 'audioInput', videoinput: 'videoInput', audiooutput: 'audioOutput' } as const;
/** These stand for whatever the system uses. */
const STAND_INS = ['default', 'communications'];

export async function readMediaDevices() {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices
    .filter(({ deviceId }) => !STAND_INS.includes(deviceId))
    .map(({ kind, label }) => ({ kind: KINDS[kind], label }));
}
