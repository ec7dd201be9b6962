// What the network screens ask of the core. Its pushes bring the new profiles and statuses into the store.
import type { ProfileInput, ProfileTestResult, WireguardImport } from '../../../../shared/privacy/network-profile';
import { reportFailure } from '../../../logic/actions/attempt';
import { type Settled, settleAction } from '../../../logic/actions/settle-action';
import { getBridge } from '../../../state/bridge/bridge';

export type TestOutcome = Settled<ProfileTestResult>;

export const createNetworkProfile = (input: ProfileInput) =>
  settleAction(() => getBridge().invoke('network:create', input));
export const updateNetworkProfile = (id: string, input: ProfileInput) =>
  settleAction(() => getBridge().invoke('network:update', id, input));
export const testNetworkProfile = (id: string) => settleAction(() => getBridge().invoke('network:test', id));
export const testNetworkDraft = (input: ProfileInput, baseId: string | null) =>
  settleAction(() => getBridge().invoke('network:testDraft', input, baseId));

/** Null when no file was chosen, or a toast tells what is wrong with it. */
export async function importWireguardFile(): Promise<WireguardImport | null> {
  try {
    return await getBridge().invoke('network:importWireguard');
  } catch (error) {
    reportFailure('network.editor.importFailed', error);
    return null;
  }
}
