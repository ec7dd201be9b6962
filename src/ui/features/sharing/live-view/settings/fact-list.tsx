// Short things worth knowing, each with its sign, some with more behind an "i".

import type { LucideIcon } from 'lucide-react';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { TextWithTrailing } from '../../../../kit/controls/text-with-trailing';

type Explained = { text: string; info?: string };

/**
 * Without info, or with an empty one, the bare text comes back with no element around it, so it
 * fits into a paragraph or a span alike. The text also names the tip for screen readers.
 */
export const ExplainedText = ({ text, info }: Explained) =>
  info ? (
    <TextWithTrailing text={text} trailing={<InfoTip content={info} label={text} className="ml-1 align-middle" />} />
  ) : (
    text
  );

/**
 * The text serves as the React key, so two facts in one list must not have the same text. Icon is
 * taken out first, which leaves just text and info for ExplainedText.
 */
export const FactList = ({ facts }: { facts: ReadonlyArray<Explained & { Icon: LucideIcon }> }) => (
  <ul className="flex flex-col gap-2.5 text-body-sm text-muted">
    {facts.map(({ Icon, ...fact }) => (
      <li key={fact.text} className="flex gap-2.5">
        <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-accent-text" />
        <span>
          <ExplainedText {...fact} />
        </span>
      </li>
    ))}
  </ul>
);
