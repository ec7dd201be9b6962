// What the steps of the wizard have in common.
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../kit/controls/class-names';
import { useTranslator } from '../../texts/ui-translator';

/**
 * Fixes the order of the wizard's steps and draws what surrounds them. The type of a step is
 * derived from this list, so a new entry widens the type, the total and the bar together, and also
 * needs its text under home.onboarding.steps. The bar compares places in the list, while heading
 * and footer frame what a step passes in. Nothing here keeps state.
 */
export const WIZARD_STEPS = ['language', 'look', 'services', 'done'] as const;
export type WizardStep = (typeof WIZARD_STEPS)[number];

export function StepBar({ current }: { current: WizardStep }) {
  const { t } = useTranslator();
  // Counted from zero, so 'services' has place 2 and is announced as 3 of 4. The first two steps
  // then show a tick, the third its number in the accent colour, and the fourth a plain number.
  // The type admits just members of the list, so the place is not -1.
  const place = WIZARD_STEPS.indexOf(current);
  return (
    <ol
      aria-label={t('home.onboarding.stepLabel', { n: place + 1, total: WIZARD_STEPS.length })}
      className="flex shrink-0 items-center justify-center gap-2 text-caption"
    >
      {WIZARD_STEPS.map((step, index) => (
        <li
          key={step}
          aria-current={index === place ? 'step' : undefined}
          className="flex items-center gap-2 text-subtle aria-[current=step]:text-foreground"
        >
          {index > 0 && (
            <span aria-hidden className={cn('h-px w-6 sm:w-10', index <= place ? 'bg-accent' : 'bg-line-strong')} />
          )}
          <span
            className={cn(
              'flex size-5 items-center justify-center rounded-full border font-semibold text-micro tabular-nums',
              index < place && 'border-accent-line bg-accent-soft text-accent-text',
              index === place && 'border-transparent bg-accent-fill text-white',
              index > place && 'border-line-strong',
            )}
          >
            {index < place ? <Check aria-hidden strokeWidth={3} className="size-3" /> : index + 1}
          </span>
          <span className="font-medium">{t(`home.onboarding.steps.${step}`)}</span>
        </li>
      ))}
    </ol>
  );
}

/**
 * The children end up inside a paragraph, so they should be text or inline elements. A block such
 * as a div would be invalid HTML there.
 */
export const WizardHeading = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="text-center">
    <h2 className="text-balance font-semibold text-headline">{title}</h2>
    <p className="mx-auto mt-1.5 max-w-[58ch] text-balance text-body text-muted">{children}</p>
  </div>
);

/** Stays in sight while a long step scrolls. */
export const WizardFooter = ({ back, children }: { back?: ReactNode; children: ReactNode }) => (
  <div className="sticky bottom-0 mt-auto flex items-center gap-3 bg-linear-to-t from-65% from-canvas to-transparent pt-6 pb-5 forced-colors:bg-canvas">
    {back}
    <div className="ml-auto flex items-center gap-3">{children}</div>
  </div>
);
