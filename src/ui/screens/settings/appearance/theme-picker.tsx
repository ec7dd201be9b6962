// Dark, light, or as the system: each with a small picture of the window.
import { Check, type LucideIcon, Monitor, Moon, Sun } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import type { Settings } from '../../../../shared/app/settings';
import { RadioRoot } from '../../../kit/controls/arrow-groups';
import { cn } from '../../../kit/controls/class-names';
import { updateSettings } from '../../../logic/actions/settings';
import type { Theme } from '../../../logic/theme/appearance';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

const OPTIONS: ReadonlyArray<{
  value: Settings['theme'];
  text: 'appearance.themeSystem' | 'appearance.themeDark' | 'appearance.themeLight';
  Icon: LucideIcon;
}> = [
  { value: 'system', text: 'appearance.themeSystem', Icon: Monitor },
  { value: 'dark', text: 'appearance.themeDark', Icon: Moon },
  { value: 'light', text: 'appearance.themeLight', Icon: Sun },
];

export function ThemePicker() {
  const { t } = useTranslator();
  const theme = useAppStore((state) => state.settings.theme);
  return (
    <RadioRoot
      value={theme}
      onValueChange={(next) => void updateSettings({ theme: next as Settings['theme'] })}
      aria-label={t('appearance.colorMode')}
      className="grid grid-cols-3 gap-3"
    >
      {OPTIONS.map(({ value, text, Icon }) => (
        <RadioGroup.Item
          key={value}
          value={value}
          className="no-drag group overflow-hidden rounded-lg border border-line-strong text-left transition-[border-color,box-shadow] duration-150 hover:border-control data-[state=checked]:border-ring data-[state=checked]:shadow-focus"
        >
          <span className="relative block aspect-[8/5] w-full">
            <ThemePreview theme={value === 'light' ? 'light' : 'dark'} />
            {value === 'system' && <ThemePreview theme="light" className="[clip-path:inset(0_0_0_50%)]" />}
          </span>
          <span className="flex items-center gap-1.5 border-line border-t bg-surface px-2.5 py-2 font-medium text-caption">
            <Icon aria-hidden className="size-3.5 shrink-0 text-muted" />
            <span className="min-w-0 flex-1 truncate">{t(text)}</span>
            <Check
              aria-hidden
              strokeWidth={2.6}
              className="hidden size-3.5 shrink-0 text-accent-text group-data-[state=checked]:block"
            />
          </span>
        </RadioGroup.Item>
      ))}
    </RadioRoot>
  );
}

/** The window in small. It carries its own theme, so it looks the same in every other. */
const ThemePreview = ({ theme, className }: { theme: Theme; className?: string }) => (
  <span
    aria-hidden
    data-theme={theme}
    className={cn('absolute inset-0 flex gap-[4%] bg-frame p-[4%]', className)}
    style={{ colorScheme: theme }}
  >
    <span className="flex w-[11%] flex-col gap-[7%]">
      {['bg-accent', 'bg-pressed', 'bg-pressed', 'bg-pressed'].map((color, place) => (
        <span key={place === 0 ? 'open' : place} className={cn('aspect-square w-full rounded-[28%]', color)} />
      ))}
    </span>
    <span className="relative flex-1 rounded-sm bg-surface p-[7%] shadow-low">
      <span className="block h-[10%] w-[46%] rounded-full bg-muted" />
      <span className="mt-[9%] block h-[7%] w-[82%] rounded-full bg-line-strong" />
      <span className="mt-[6%] block h-[7%] w-[64%] rounded-full bg-line-strong" />
      <span className="absolute right-[7%] bottom-[10%] h-[16%] w-[28%] rounded-[3px] bg-accent-fill" />
    </span>
  </span>
);
