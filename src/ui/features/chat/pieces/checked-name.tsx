// A name that somebody else has chosen: cleaned, kept from turning the text around it, and marked when it may deceive.
import { TriangleAlert } from 'lucide-react';
import { checkLabel, displayLabel } from '../../../../shared/chat/label-check';
import { cn } from '../../../kit/controls/class-names';
import { type ChatTranslator, useHvChatTranslator } from '../../../texts/chat/chat-translator';

export function RiskBadge({ compact = false }: { compact?: boolean }) {
  const { t } = useHvChatTranslator();
  const text = t('labelRisk.badge');
  return (
    <span
      title={compact ? text : undefined}
      className="ml-1.5 inline-flex shrink-0 items-center gap-1 align-middle text-micro text-warning"
    >
      <TriangleAlert aria-hidden className="size-3.5" />
      <span className={cn(compact && 'sr-only')}>{text}</span>
    </span>
  );
}

export const hasLabelRisk = (label: string) => checkLabel(label).risks.length > 0;

/** For the end of a spoken label. */
export const spokenRiskSuffix = ({ t }: ChatTranslator, label: string) =>
  hasLabelRisk(label) ? `, ${t('labelRisk.spoken')}` : '';

export type CheckedNameProps = { name: string; badge?: 'icon' | 'text' | false; id?: string; className?: string };

export function CheckedName({ name, badge = 'icon', id, className }: CheckedNameProps) {
  const { t } = useHvChatTranslator();
  const { display, risks } = checkLabel(name);
  return (
    <>
      <bdi id={id} className={className}>
        {display.trim() === '' ? t('labelRisk.blank') : display}
      </bdi>
      {badge !== false && risks.length > 0 && <RiskBadge compact={badge === 'icon'} />}
    </>
  );
}

const MARKER = '\ue000';

/** A translated sentence around a name. `text` gets a stand-in for the name. */
export function LabelInText({ text, label }: { text: (label: string) => string; label: string }) {
  const sentence = text(MARKER);
  const at = sentence.indexOf(MARKER);
  const [before, after] = at < 0 ? [sentence, ''] : [sentence.slice(0, at), sentence.slice(at + MARKER.length)];
  return (
    <>
      {before}
      <bdi>{displayLabel(label)}</bdi>
      {after}
    </>
  );
}
