// The alerts about new devices of the chat accounts. Those of one account lie together.
import type { HvChatDeviceView } from '../../../shared/chat/chat-records';
import { loadSoon } from './accounts-extension';
import { type HvChatDeviceAlert, useHvChatShellStore } from './hv-chat-shell-store';

const alerts = () => useHvChatShellStore.getState().alerts;

export function setHvChatAlerts(list: readonly HvChatDeviceAlert[]) {
  useHvChatShellStore.setState({ alerts: list, deviceAlert: list[0] ?? null });
  if (list.length > 0) loadSoon();
}

/** Of the account whose alert is shown: one device, or all. */
export function dismissHvChatAlert(deviceId?: string) {
  const slot = alerts()[0]?.slot;
  if (slot === undefined) return;
  setHvChatAlerts(
    alerts().filter((alert) => alert.slot !== slot || (deviceId !== undefined && alert.device_id !== deviceId)),
  );
}

export const clearHvChatAlertsOfSlot = (slot: string) =>
  setHvChatAlerts(alerts().filter((alert) => alert.slot !== slot));

export function putHvChatAlert(slot: string, device: HvChatDeviceView) {
  const list = alerts();
  const alert = { ...device, slot };
  const known = list.findIndex((old) => old.slot === slot && old.device_id === device.device_id);
  if (known >= 0) {
    setHvChatAlerts(list.with(known, alert));
    return;
  }
  const last = list.findLastIndex((old) => old.slot === slot);
  setHvChatAlerts(list.toSpliced(last < 0 ? list.length : last + 1, 0, alert));
}
