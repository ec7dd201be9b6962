// How the page sends requests to the core on the user's behalf: a failure never reaches the caller, it becomes a toast.

import type { Answer, CallArguments } from '../../../shared/bridge/message-types';
import type { InvokeChannel } from '../../../shared/bridge/ui-messages';
import { getBridge } from '../../state/bridge/bridge';
import { nextOptimisticSeq } from '../../state/store/pending';
import type { Dictionary } from '../../texts/id/dictionary';
import type { TextKey, TextValues } from '../../texts/translator';
import { getTranslator } from '../../texts/ui-translator';
import { toast } from '../toasts/toast-queue';

export type AppTextKey = TextKey<Dictionary>;

/** In the language in use at this moment. */
export const reportFailure = (key: AppTextKey, error: unknown, values?: TextValues) =>
  toast.error(getTranslator().t(key, values), error);

/** Answers whether the core did it. */
export async function attempt<Channel extends InvokeChannel>(
  failureKey: AppTextKey,
  channel: Channel,
  ...args: CallArguments<Channel>
): Promise<boolean> {
  try {
    await getBridge().invoke(channel, ...args);
    return true;
  } catch (error) {
    reportFailure(failureKey, error);
    return false;
  }
}

/** The two steps of a change that shows at once and is settled by the core's answer. */
export type OptimisticSlice<Change, Value> = {
  push: (seq: number, change: Change) => void;
  /** Without an update the change disappears again. */
  resolve: (seq: number, updateBase?: (base: Value) => Value) => void;
};

export async function attemptChange<Change, Value, Channel extends InvokeChannel>(
  { push, resolve }: OptimisticSlice<Change, Value>,
  change: Change,
  request: { failureKey: AppTextKey; channel: Channel; args: CallArguments<Channel> },
  confirm: (base: Value, answer: Answer<Channel>) => Value,
): Promise<boolean> {
  const seq = nextOptimisticSeq();
  push(seq, change);
  try {
    const answer = await getBridge().invoke(request.channel, ...request.args);
    resolve(seq, (base) => confirm(base, answer));
    return true;
  } catch (error) {
    resolve(seq);
    reportFailure(request.failureKey, error);
    return false;
  }
}
