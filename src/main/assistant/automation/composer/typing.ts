// Gets a text into the message box, exactly, by whichever way the page's editor takes.
import type { ComposerReading, LineBreakMethod } from '../../../../shared/assistant/page-operations';
import type { TypingPlan } from '../../send-guard/send-ticket';
import { AutomationError, ChatChangedError, errorName } from '../errors';
import { collapseWs } from '../text-rules';
import { sleep } from '../waits';
import { type ComposerPort, holds, isEmpty } from './port';
import { planTypingSteps, TypingClock, type TypingStep, typingDurationMs, typingUnits } from './typing-plan';

type TypingMethod = 'keyboard' | 'paste' | 'exec';
export type TypingOptions = {
  pace?: TypingPlan;
  /** Called before each Shift+Enter: a page may take that as a send. */
  onRisk?: () => void;
  /** The text is the user's own and must not go out, so no kind of Enter is pressed. */
  isDraft?: boolean;
};

export const composerMissing = () => new AutomationError('failed', 'composerMissing');

/** The page has sent the lines so far. To type the message once more would send them twice. */
class SentByLineBreakError extends AutomationError {
  constructor() {
    super('failed', 'noLineBreak');
  }
}

export async function clearComposer(port: ComposerPort) {
  const reading = await port.run('read');
  if (!reading.ok) throw composerMissing();
  if (isEmpty(reading)) return;
  for (let tries = 0; tries < 3; tries++) {
    await port.run('clear');
    if (await port.readUntil(isEmpty, 400)) return;
  }
  throw new AutomationError('failed', 'composerFull');
}

/** Answers the text as the box now shows it. */
export async function typeText(port: ComposerPort, text: string, options: TypingOptions): Promise<string> {
  const { log } = port.context;
  const methods: TypingMethod[] = options.isDraft ? ['paste', 'exec'] : ['keyboard', 'paste', 'exec'];
  for (const method of methods) {
    await clearComposer(port);
    if (!options.isDraft) await port.requireFree(); // without the draft it is certain
    await port.run('focus');
    try {
      await (method === 'paste' ? port.run('paste', { text }) : typeSteps(port, text, method, options));
    } catch (error) {
      port.mayGoOn();
      if (error instanceof ChatChangedError || error instanceof SentByLineBreakError) throw error;
      log.debug('cara mengetik gagal, mencoba cara lain', { method, error: errorName(error) });
    }
    const isRight = (now: ComposerReading) => holds(now, text) || (method === 'paste' && holdsFormatted(now, text));
    const reading = await port.readUntil(isRight, 700);
    if (reading) return reading.text;
    log.debug('isi kotak pesan tidak sesuai, mencoba cara lain', { method });
  }
  await clearComposer(port);
  throw new AutomationError('failed', 'composerDeaf');
}

/** An editor may turn `*this*` into formatting: of a pasted text all of it, of a typed one only some. */
function holdsFormatted({ ok, text }: ComposerReading, message: string) {
  const withoutMarks = (marked: string) => collapseWs(marked.replace(/[*_~`]/g, ''));
  return ok && withoutMarks(text) !== '' && withoutMarks(text) === withoutMarks(message);
}

async function typeSteps(port: ComposerPort, text: string, method: 'keyboard' | 'exec', options: TypingOptions) {
  const { signal } = port.context;
  const pace = method === 'keyboard' ? options.pace : undefined;
  const steps: TypingStep[] = planTypingSteps(text, Math.random, pace ? undefined : 0); // no budget: whole lines
  const units = typingUnits(steps);
  const clock = new TypingClock(units, pace ? typingDurationMs(units, pace, Math.random) : 0);
  for (const step of steps) {
    port.mayGoOn();
    if (step.kind === 'break') await lineBreak(port, method === 'keyboard', options);
    else await insert(port, step.text, method);
    clock.advance(typingUnits([step]));
    await sleep(clock.waitMs(), signal);
  }
}

async function insert(port: ComposerPort, text: string, method: 'keyboard' | 'exec') {
  // Through the port, so that the text cannot fall into a chat that has opened since the check.
  const fromInside = () => port.run('execInsert', { text });
  if (method === 'exec') return void (await fromInside());
  await port.check();
  await port.driver.insertText(text, { signal: port.context.signal, fallback: fromInside });
}

async function lineBreak(port: ComposerPort, mayUseRealKeys: boolean, { onRisk, isDraft }: TypingOptions) {
  const before = await port.run('signature');
  const hasGrown = (now: ComposerReading) => now.sig > before.sig;
  const hasLeft = (now: ComposerReading) => isEmpty(now) && !isEmpty(before);
  async function hasTaken() {
    const now = await port.readUntil((reading) => hasGrown(reading) || hasLeft(reading), 400);
    if (now && hasLeft(now)) throw new SentByLineBreakError();
    return now !== null;
  }

  if (!isDraft) onRisk?.();
  const isPressed = mayUseRealKeys && (await port.driver.press('Shift+Enter', { signal: port.context.signal }));
  if (isPressed && (await hasTaken())) return;
  const methods: LineBreakMethod[] = isDraft ? ['beforeinput', 'execCommand'] : ['key', 'beforeinput', 'execCommand'];
  for (const method of methods) {
    await port.run('lineBreak', { method });
    if (await hasTaken()) return;
  }
  throw new AutomationError('failed', 'noLineBreak');
}
