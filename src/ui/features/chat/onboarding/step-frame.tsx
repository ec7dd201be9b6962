// One step of the registration: how far it is, what it is about, and its form.
import type { FormEvent, ReactNode } from 'react';
import { cn } from '../../../kit/controls/class-names';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

/**
 * Lays out one registration step as a form: a row of bars for the progress, then the heading, the
 * lead and whatever fields and buttons the step passes in. The length of STEPS gives both the
 * number of bars and the total in the spoken label, so the two cannot disagree.
 */
const STEPS = [1, 2];

type StepFrameProps = { at: number; title: string; lead: string; onSubmit: () => void; children: ReactNode };

export function StepFrame({ at, title, lead, onSubmit, children }: StepFrameProps) {
  const { t } = useHvChatTranslator();

  function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load a page, and the state of the
    // step would be lost.
    event.preventDefault();
    onSubmit();
  }

  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <span
        role="img"
        aria-label={t('onboard.stepOf', { at, total: STEPS.length })}
        className="flex justify-center gap-1.5"
      >
        {STEPS.map((step) => (
          <span key={step} className={cn('h-1.5 w-6 rounded-full', step <= at ? 'bg-accent' : 'bg-pressed')} />
        ))}
      </span>
      <div className="text-center">
        <h2 className="font-semibold text-title">{title}</h2>
        <p className="mt-1 text-body-sm text-muted">{lead}</p>
      </div>
      {children}
    </form>
  );
}
