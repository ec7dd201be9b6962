// The colour of the workspace.
import { Check } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import { useId } from 'react';
import { RadioRoot } from '../../kit/controls/arrow-groups';
import { WORKSPACE_COLORS } from '../../logic/model/workspace-look';
import { useTranslator } from '../../texts/ui-translator';

/**
 * Holds no choice of its own: the check mark follows `color`, and a click only reports the new
 * value through onChange. The match is by exact string, so a colour that is not written just as in
 * WORKSPACE_COLORS leaves all the circles without a mark.
 */
export function ColorChoice({ color, onChange }: { color: string; onChange: (color: string) => void }) {
  const { t } = useTranslator();
  // Ties the heading to the group, so that a screen reader names the group by it; useId keeps the
  // id unique on the page.
  const labelId = useId();
  return (
    <section>
      <h3 id={labelId} className="mb-2 font-medium text-body-sm">
        {t('workspaces.editor.color')}
      </h3>
      <RadioRoot value={color} onValueChange={onChange} aria-labelledby={labelId} className="flex flex-wrap gap-2.5">
        {WORKSPACE_COLORS.map((option) => (
          <RadioGroup.Item
            key={option}
            value={option}
            aria-label={t('workspaces.editor.colorLabel', { color: option })}
            className="flex size-7 items-center justify-center rounded-full text-white transition-[scale] duration-150 hover:scale-110"
            style={{ background: option }}
          >
            <RadioGroup.Indicator>
              <Check aria-hidden strokeWidth={3} className="size-4" />
            </RadioGroup.Indicator>
          </RadioGroup.Item>
        ))}
      </RadioRoot>
    </section>
  );
}
