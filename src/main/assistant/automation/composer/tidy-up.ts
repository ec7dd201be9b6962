// Leaves the message box as the user had it, however the send has ended.
import type { ComposerReading } from '../../../../shared/assistant/page-operations';
import type { AutomationContext } from '../adapter';
import { errorName } from '../errors';
import { collapseWs, looseText } from '../text-rules';
import { type ComposerPlace, createComposerPort, holds, isEmpty } from './port';
import { clearComposer, composerMissing, typeText } from './typing';

const TIDY_MS = 8_000;

/** Opens the target again, and answers whether it is the same chat. The command's own context may be cancelled. */
export type Reopen = (context: AutomationContext) => Promise<boolean>;
export type Leftovers = { draft: string; text: string; isSubmitted: boolean; reopen?: Reopen };

/** For work that must be done after a cancellation too. */
export const withOwnTime = (context: AutomationContext, limitMs: number): AutomationContext => ({
  ...context,
  command: { ...context.command, requirePermission() {} }, // the user's own draft needs none
  signal: AbortSignal.timeout(limitMs),
  deadline: context.now() + limitMs,
});

/** Answers whether the draft had to be typed again. */
async function restore(
  place: ComposerPlace,
  context: AutomationContext,
  { draft, text }: Pick<Leftovers, 'draft' | 'text'>,
  isOurs: (reading: ComposerReading) => boolean,
) {
  const port = createComposerPort(place, withOwnTime(context, TIDY_MS));
  const reading = await port.run('read');
  if (!reading.ok) throw composerMissing();
  if (holds(reading, draft)) return false;
  if (isOurs(reading)) await clearComposer(port);
  if (collapseWs(draft) === '') return false;
  // The page may empty the box only a moment after it has shown the bubble, or with a frame that is still to come.
  if (!(await port.readUntil(isEmpty, 1_000))) {
    if (looseText(reading.text) === looseText(text)) await port.run('pasteOnceSent', { text: draft });
    return false;
  }
  await typeText(port, draft, { isDraft: true });
  return true;
}

/** For a chat that was opened anew. The user may have written since, so only our own text goes. */
export async function giveDraftBack(
  place: ComposerPlace,
  context: AutomationContext,
  leftovers: Pick<Leftovers, 'draft' | 'text'>,
) {
  await createComposerPort(place, withOwnTime(context, TIDY_MS)).requireFree();
  const isStartOfMessage = (reading: ComposerReading) => looseText(leftovers.text).startsWith(looseText(reading.text));
  return restore(place, context, leftovers, isStartOfMessage);
}

/** Answers whether all is as it was; it never fails. */
export async function tidyUp(place: ComposerPlace, context: AutomationContext, leftovers: Leftovers): Promise<boolean> {
  const { draft, isSubmitted, reopen } = leftovers;
  const { log } = context;
  if (isSubmitted && collapseWs(draft) === '') return true;

  try {
    if (await restore(place, context, leftovers, () => !isSubmitted)) log.debug('draf pengguna dipulihkan');
    return true;
  } catch (error) {
    log.warn('gagal merapikan kotak pesan setelah mengirim', { error: errorName(error) });
  }

  // Another chat is open, or the page has loaded anew.
  const isOpen = await reopen?.(withOwnTime(context, TIDY_MS)).catch((error) => {
    log.warn('chat tujuan gagal dibuka ulang', { error: errorName(error) });
  });
  if (!isOpen) return false;
  try {
    if (await giveDraftBack(place, context, leftovers)) log.debug('draf pengguna dipulihkan setelah chat berpindah');
    return true;
  } catch (error) {
    log.warn('gagal merapikan chat tujuan setelah chat berpindah', { error: errorName(error) });
    return false;
  }
}
