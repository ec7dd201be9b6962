// The first script of the window in which a person picks what a service may show. It knows its own few messages.
import { ipcChannel } from '../../shared/bridge/ui-messages';
import type { PageHost } from '../../shared/services/page-host';
import { PICKER_EVENTS, PICKER_REQUESTS, type PickerBridge } from '../../shared/sharing/screen-share';

declare const pageHost: PageHost;

function wireName(known: readonly string[], name: string) {
  if (!known.includes(name)) throw new Error(`saluran tidak dikenal: ${String(name)}`);
  return ipcChannel(name);
}

const bridge = Object.freeze({
  invoke: async (name: string, ...args: unknown[]) => pageHost.request(wireName(PICKER_REQUESTS, name), args),
  on: (name: string, listener: (payload: never) => void) =>
    pageHost.onMessage(wireName(PICKER_EVENTS, name), listener as (payload: unknown) => void),
}) as PickerBridge;

Object.defineProperty(globalThis, 'hvPicker', { value: bridge });
