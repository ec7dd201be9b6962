// Makes the typed message leave the box, and never triggers it again while the page may still be sending it.
import type { OutgoingReading } from '../../../../shared/assistant/page-operations';
import { AutomationError, ChatChangedError } from '../errors';
import { displayedMatches } from '../text-rules';
import { stepTimeout } from '../waits';
import { type ComposerPort, holds, isEmpty, type Snapshot } from './port';
import { type TypingOptions, typeText } from './typing';

const TRIGGERS = ['enter', 'click', 'synthetic'] as const;
type Trigger = (typeof TRIGGERS)[number];

export type Submission = TypingOptions & { text: string; snapshot: Snapshot; fire: () => void };

export const showsMessage = ({ isNew, last }: OutgoingReading, text: string) =>
  isNew && last !== null && displayedMatches(last.text, text);

/** Answers the trigger that worked; null when the page stands still, and may yet send. */
export async function typeAndSubmit(port: ComposerPort, submission: Submission): Promise<Trigger | null> {
  const { text, snapshot, fire } = submission;
  const isDelivered = async () => showsMessage(await port.outgoing(snapshot), text) || isEmpty(await port.run('read'));
  let typed = await typeText(port, text, submission);
  for (const trigger of TRIGGERS) {
    if (!(await pull(port, trigger, fire))) continue;
    if (await port.settle(isDelivered, Boolean, stepTimeout(port.context, 3_500))) return trigger;
    // A page may finish a send only with its next frame; a second trigger before that would send twice.
    if (!(await port.run('frame')).handled) return null;
    if (await port.settle(isDelivered, Boolean, 400)) return trigger;
    const reading = await port.run('read');
    if (isEmpty(reading)) return trigger;
    if (reading.ok && !holds(reading, typed)) typed = await typeText(port, text, submission);
  }
  throw new AutomationError('failed', 'sendButtonDeaf');
}

/** Answers whether the page got the trigger. */
async function pull(port: ComposerPort, trigger: Trigger, fire: () => void): Promise<boolean> {
  const { driver, context } = port;
  if (trigger === 'enter' && !driver.isFocused()) return false;
  await port.requireFree();
  port.mayGoOn();
  try {
    const hasFired =
      trigger === 'enter'
        ? await driver.press('Enter', { signal: context.signal })
        : (await port.run(trigger === 'click' ? 'clickSend' : 'enterKey')).ok;
    if (hasFired) fire();
    return hasFired;
  } catch (error) {
    // Only a refusal is sure. A call that was cancelled or has failed may have run all the same.
    if (!(error instanceof ChatChangedError)) fire();
    throw error;
  }
}
