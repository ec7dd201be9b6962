// Finds the devices that the person has chosen in the settings. They are chosen by name, since the browser gives them
// another id for each site, and a page learns their names only once it captures.
import type { ServiceHello } from '../../shared/services/page-messages';
import type { DeviceIds } from '../page-world/guard-events';
import type { Core } from './core';
import type { Guards } from './guards';
import { createRateLimit } from './rate-limit';

/** The settings may have changed since the page was loaded, but a page may capture as often as it likes. */
const helloRefreshMs = 2_000;

type Device = Pick<MediaDeviceInfo, 'kind' | 'label' | 'deviceId'>;

export function findDevices(chosen: ServiceHello['media']['devices'], devices: readonly Device[]): DeviceIds {
  const find = (kind: MediaDeviceKind, name: string | null) =>
    devices.find((device) => device.kind === kind && device.label === name)?.deviceId || null;
  return {
    audioInput: find('audioinput', chosen.audioInput),
    videoInput: find('videoinput', chosen.videoInput),
    audioOutput: find('audiooutput', chosen.audioOutput),
  };
}

export function tellChosenDevices(
  guards: Pick<Guards, 'hear' | 'tell'>,
  core: Pick<Core, 'request'>,
  settings: Promise<ServiceHello | null>,
) {
  const mayAsk = createRateLimit(1, helloRefreshMs);
  let latest = settings;

  async function tell() {
    const chosen = (await latest)?.media.devices;
    if (!chosen) return;
    let devices: readonly Device[] = [];
    if (Object.values(chosen).some((name) => name !== null)) {
      navigator.mediaDevices.addEventListener('devicechange', tell); // the browser keeps only one of the same
      devices = await navigator.mediaDevices.enumerateDevices();
    }
    guards.tell('devicesFound', findDevices(chosen, devices));
  }

  guards.hear('devicesWanted', () => {
    const known = latest;
    if (mayAsk()) latest = core.request('svc:hello', []).catch(() => known);
    tell();
  });
  tell(); // what the page plays before it captures goes to the chosen speaker too
}
