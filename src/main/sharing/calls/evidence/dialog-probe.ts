// Looks into a service's page for the dialog of an incoming call, out of reach of the page's own scripts.
import callDomProbePage from 'page-function:incoming-call';
import * as v from 'valibot';
import type { Page } from '../../../../host/api';
import {
  type CallDialog,
  type CallDialogSelectors,
  DIALOG_CALLER_MAX_CHARS,
} from '../../../../shared/sharing/call-dialog';
import type { Timers } from '../../../base/timing/timers';

export const CALLS_WORLD_ID = 1_997;
export const DOM_PROBE_TIMEOUT_MS = 1_500;

const CallDialogSchema = v.strictObject({
  ringing: v.boolean(),
  kind: v.nullable(v.picklist(['voice', 'video'])),
  caller: v.nullable(v.pipe(v.string(), v.maxLength(DIALOG_CALLER_MAX_CHARS))),
});

export function parseProbeResult(raw: unknown): CallDialog | null {
  const { success, output } = v.safeParse(CallDialogSchema, raw);
  if (!success) return null;
  return output.ringing ? output : { ...output, caller: null };
}

/** Null when nothing could be learned. Never fails, and never takes longer than the limit. */
export async function runDomProbe(
  page: Pick<Page, 'isDestroyed' | 'isCrashed' | 'isLoadingMainFrame' | 'mainFrame'>,
  selectors: CallDialogSelectors,
  timers: Pick<Timers, 'after'>,
): Promise<CallDialog | null> {
  if (page.isDestroyed || page.isCrashed || page.isLoadingMainFrame || !page.mainFrame) return null;
  const script = `(() => { try { return (${callDomProbePage})(${JSON.stringify(selectors)}); } catch { return null; } })()`;
  let cancel = () => {};
  const tooLate = new Promise<null>((resolve) => {
    cancel = timers.after(DOM_PROBE_TIMEOUT_MS, () => resolve(null));
  });
  const answer = await Promise.race([page.mainFrame.runIsolated(CALLS_WORLD_ID, script).catch(() => null), tooLate]);
  cancel();
  return parseProbeResult(answer);
}
