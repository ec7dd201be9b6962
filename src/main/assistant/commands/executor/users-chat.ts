// Gives the user back the chat that was open before a command. Each step has a time limit of its own, so it also
// happens after the command was cancelled; none can fail the command.
import { type AutomationContext, isSameChat, type ServiceAdapter } from '../../automation/adapter';
import type { PageDriver } from '../../automation/page-driver';
import { codeOf } from './failure-rules';

const CAPTURE_MS = 3_000;
const CHAT_RESTORE_MS = 10_000;

/** Notes the open chat. The answer brings it back, or else closes the chat of the command. */
export async function captureUsersChat(adapter: ServiceAdapter, driver: PageDriver, context: AutomationContext) {
  /** Undefined when the step failed, or the adapter does not have it. */
  async function step<T>(limitMs: number, problem: string, work: (own: AutomationContext) => Promise<T> | undefined) {
    // The command's diag has told where the command ended; these steps must not write over it.
    const own = {
      ...context,
      diag: undefined,
      signal: AbortSignal.timeout(limitMs),
      deadline: context.now() + limitMs,
    };
    try {
      return await work(own);
    } catch (error) {
      context.log.debug(problem, { errorCode: codeOf(error) });
      return undefined;
    }
  }
  const capture = () => step(CAPTURE_MS, 'chat pengguna tidak tercatat', (own) => adapter.currentChat?.(driver, own));

  const before = await capture();

  /** Answers whether the user finds again what they had open. */
  return async function settle({ mayReload }: { mayReload: boolean }): Promise<boolean> {
    const theirs = before && (before.title || before.key) ? before : null;
    if (theirs) {
      await step(CHAT_RESTORE_MS, 'chat pengguna tidak bisa dibuka kembali', (own) =>
        adapter.restoreChat?.(driver, theirs, own, mayReload),
      );
      const open = await capture();
      if (open === null) return false;
      if (open && isSameChat(theirs, open)) return true;
    }
    await step(CHAT_RESTORE_MS, 'chat tidak bisa ditutup', (own) => adapter.closeChat?.(driver, own));
    return before === null;
  };
}
