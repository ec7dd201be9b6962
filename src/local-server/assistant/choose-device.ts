// Which of an account's computers an assistant's call is meant for.
import type { Failure } from '../hub/outcome';

/** `holds` and `allows` speak of the service that the call names, and of what it wants there. */
export type DeviceFacts = { id: string; name: string; isOnline: boolean; holds: boolean; allows: boolean };
export type Wish = { device?: string; account?: string };

export function resolveDevice(devices: DeviceFacts[], { device }: Wish): { id: string } | Failure {
  if (devices.length === 0) return { code: 'no_device', message: 'No desktop app is paired with this account.' };
  const named = devices.filter(({ id }) => device === undefined || id === device);
  const online = named.filter(({ isOnline }) => isOnline);
  const holding = online.filter(({ holds }) => holds);
  const allowing = holding.filter(({ allows }) => allows);

  const candidates = [allowing, holding, online, named].find((some) => some.length > 0) ?? [];
  if (candidates.length === 1) return { id: candidates[0]!.id };
  if (named.length > 0 && online.length === 0)
    return { code: 'device_offline', message: 'No desktop app is connected.' };
  const choices = devices.map(({ id, name, isOnline }) => `${id} (${name}${isOnline ? '' : ', offline'})`);
  return { code: 'device_required', message: `Name one of these as "device": ${choices.join('; ')}` };
}
