// For a screen that shows a failure in its own place, and keeps what the user has entered.
import { cleanErrorText } from '../../state/bridge/error-text';

export type Settled<Value> = { ok: true; value: Value } | { ok: false; error: string };

/** Never fails. */
export async function settleAction<Value>(action: () => Promise<Value>): Promise<Settled<Value>> {
  try {
    return { ok: true, value: await action() };
  } catch (error) {
    return { ok: false, error: cleanErrorText(error) || 'error' };
  }
}
