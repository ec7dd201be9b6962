// What the page asks of the send guard. Nothing here throws, and what succeeded shows in the status at once.
import type { ConsentKind } from '../../../../shared/assistant/automation-policy';
import type { ConsentInput, GuardOptions } from '../../../../shared/assistant/send-guard-status';
import { getBridge } from '../../../state/bridge/bridge';
import { cleanErrorText } from '../../../state/bridge/error-text';
import { sendGuardResource } from '../../../state/live-resources/send-guard-status';

export type RequestFailure = { readonly ok: false; readonly reason: 'error'; readonly detail: string };

async function change<Result extends { ok: boolean }>(
  request: () => Promise<Result>,
): Promise<Result | RequestFailure> {
  try {
    const result = await request();
    if (result.ok) await sendGuardResource.refresh();
    return result;
  } catch (error) {
    return { ok: false, reason: 'error', detail: cleanErrorText(error) };
  }
}

export const giveSendGuardConsent = (id: string, kind: ConsentKind, input: ConsentInput) =>
  change(() => getBridge().invoke('sendGuard:consent', id, kind, input));

export const setSendGuardOptions = (id: string, options: GuardOptions) =>
  change(() => getBridge().invoke('sendGuard:setOptions', id, options));

async function switchPause(channel: 'sendGuard:pause' | 'sendGuard:resume', id: string) {
  const result = await change(async () => {
    await getBridge().invoke(channel, id);
    return { ok: true };
  });
  return result.ok;
}
export const pauseSendGuard = (id: string) => switchPause('sendGuard:pause', id);
export const resumeSendGuard = (id: string) => switchPause('sendGuard:resume', id);
