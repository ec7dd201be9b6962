// Lets another device into the account, after the user had time to compare what both screens show.
import { deviceLabelProblem } from '../../../../shared/chat/chat-labels';
import { HVCHAT_LINK_CONFIRM_MS } from '../../../../shared/chat/chat-limits';
import type { HvChatResult } from '../../../../shared/chat/chat-result';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import type { Logger } from '../../../base/logging/log';
import { forbidden, LINK_CONFIRM_WAIT, UNAVAILABLE } from '../refusals';
import type { SlotState } from '../slot/slot-state';
import type { AccountCore } from './account-core';

/**
 * An offer that claims to last more than an hour from now is refused like an invalid code.
 */
const LINK_PREVIEW_HORIZON_MS = 60 * 60_000;
/** After these the offer is spent. */
const LINK_FINAL_DETAILS = ['link_code_invalid', 'link_expired', 'fingerprint_mismatch', 'link_already_used'];

export type DeviceApproval = ReturnType<typeof createDeviceApproval>;
export type DeviceApprovalDeps = {
  core: AccountCore;
  state: Pick<SlotState, 'read' | 'patch'>;
  isGated: () => boolean;
  now: () => number;
  log: Logger;
};

export function createDeviceApproval({ core, state, isGated, now, log }: DeviceApprovalDeps) {
  // The latest offer that passed the checks, with the key the engine gave for it and the time from
  // which the user's wait counts. There is one at a time.
  let preview: { code: string; sigPub: string; at: number } | null = null;
  const canAsk = () => core.host !== null && !core.isCancelled && state.read().phase === 'ready';

  /** Only the device that holds the account's key may add or remove others. */
  function learnAik<Result extends HvChatResult<unknown>>(result: Result): Result {
    const isMissing = !result.ok && result.error === 'forbidden' && result.detail === 'aik_not_on_device';
    const { phase, holdsAik } = state.read();
    // The refusal teaches what the state did not know yet. It is patched only while ready and only
    // once; the result itself goes back unchanged.
    if (isMissing && !core.isCancelled && phase === 'ready' && holdsAik !== false) state.patch({ holdsAik: false });
    return result;
  }

  return Object.freeze({
    // The answer leaves out sig_pub. It is kept here, and approve() sends exactly that key, so
    // what is approved is tied to the offer that was previewed.
    async preview({ code }: { code: string }): Promise<HvChatResult<Omit<EngineResult<'link.preview'>, 'sig_pub'>>> {
      if (!canAsk()) return UNAVAILABLE;
      // Dropped before asking, so that a failed or refused preview leaves no older offer to
      // approve.
      preview = null;
      const offer = await core.ask('link.preview', { code });
      if (core.isCancelled) return UNAVAILABLE;
      if (!offer.ok) return offer;
      const { device_id, label, sig_pub, expires_at_ms } = offer.value;
      const at = now();
      if (expires_at_ms <= at) return forbidden('link_expired');
      const isLabelBad = deviceLabelProblem(label) !== null;
      if (isLabelBad || expires_at_ms - at > LINK_PREVIEW_HORIZON_MS) {
        const details = { why: isLabelBad ? 'label' : 'expires' };
        log.warn('pratinjau taut ditolak main: tawaran di luar aturan', details);
        return forbidden('link_code_invalid');
      }
      preview = { code, sigPub: sig_pub, at };
      return isGated() ? UNAVAILABLE : { ok: true, value: { device_id, label: label.trim(), expires_at_ms } };
    },

    async approve({ code }: { code: string }): Promise<HvChatResult<EngineResult<'link.approve'>>> {
      if (!canAsk()) return UNAVAILABLE;
      const held = preview;
      // Approval needs the latest preview to be for this very code. With no preview at all,
      // held?.code is undefined and is refused in the same way.
      if (held?.code !== code) return forbidden('link_preview_required');
      // Without this the difference would be negative, and the user would wait for the whole jump
      // as well. Set back by an hour, the clock would hold up the approval for that hour; now the
      // normal wait simply begins again.
      if (now() < held.at) held.at = now(); // the clock was set back
      if (now() - held.at < HVCHAT_LINK_CONFIRM_MS) return LINK_CONFIRM_WAIT;
      const answer = learnAik(await core.ask('link.approve', { code, sig_pub: held.sigPub }));
      if (core.isCancelled) return UNAVAILABLE;
      // Only a success or a final refusal uses the offer up. After another failure the preview
      // stays, and approving again needs no new wait.
      const isSpent = answer.ok || (answer.error === 'forbidden' && LINK_FINAL_DETAILS.includes(answer.detail ?? ''));
      // A new preview may have been made during the call. Comparing the objects leaves that newer
      // one in place.
      if (isSpent && preview === held) preview = null;
      if (answer.ok) log.info('perangkat baru disetujui');
      return answer;
    },
    // Uses the same learnAik as approve(), since removing a device can be refused for the same
    // missing key.
    revoke: async (deviceId: string) => learnAik(await core.tell('devices.revoke', { device_id: deviceId })),
    forget() {
      preview = null;
    },
  });
}
