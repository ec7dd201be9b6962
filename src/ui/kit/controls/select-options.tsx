// The options of a select field. Each costs the browser a moment, so of a long list only the part is drawn that is seen.
import { Check } from 'lucide-react';
import { Select } from 'radix-ui';
import { useEffect, useRef, useState } from 'react';
import { cn } from './class-names';
import { MENU_ICON, MENU_ITEM } from './menu-look';
import type { SelectOption } from './select-field';

/** Two to three times as many as are seen at once, so that the arrow keys always find the next one. */
const DRAWN_ROWS = 36;
/** Fewer would draw anew at every turn of the wheel. */
const STEP = 6;

// The kit knows no empty value; an option may well have one ("the system's network").
export const toKit = (value: string) => `=${value}`;
export const fromKit = (value: string) => value.slice(1);

export type SelectOptionsProps = {
  options: readonly SelectOption[];
  chosen: string | null;
  /** "chosen": the list is closed. "all": a key may lead to any of them. */
  drawn: 'chosen' | 'seen' | 'all';
};

export function SelectOptions({ options, chosen, drawn }: SelectOptionsProps) {
  const rows = useRef<HTMLDivElement>(null);
  const chosenAt = options.findIndex(({ value }) => value === chosen);
  const [middle, setMiddle] = useState(chosenAt);
  const isPart = drawn === 'seen' && options.length > DRAWN_ROWS;

  useEffect(() => {
    const list = rows.current?.closest<HTMLElement>('[data-radix-select-viewport]');
    if (!list || !isPart) return;
    function follow() {
      const { offsetTop, offsetHeight } = rows.current!;
      const seenMiddle = list!.scrollTop + list!.clientHeight / 2 - offsetTop;
      setMiddle(Math.round((seenMiddle / offsetHeight) * (options.length / STEP)) * STEP);
    }
    list.addEventListener('scroll', follow, { passive: true });
    return () => list.removeEventListener('scroll', follow);
  }, [isPart, options.length]);

  if (drawn === 'chosen') return chosenAt >= 0 && <SelectRow option={options[chosenAt]!} />;
  const first = isPart ? Math.max(0, Math.min(middle - DRAWN_ROWS / 2, options.length - DRAWN_ROWS)) : 0;
  const shown = isPart ? options.slice(first, first + DRAWN_ROWS) : options;
  return (
    <div ref={rows}>
      <Gap rows={first} />
      {shown.map((option, at) => (
        <SelectRow key={option.value} option={option} position={first + at + 1} count={options.length} />
      ))}
      <Gap rows={options.length - first - shown.length} />
    </div>
  );
}

const Gap = ({ rows }: { rows: number }) =>
  rows > 0 && <div aria-hidden style={{ height: `calc(var(--spacing-menu-item) * ${rows})` }} />;

function SelectRow({ option, position, count }: { option: SelectOption; position?: number; count?: number }) {
  return (
    <Select.Item
      value={toKit(option.value)}
      disabled={option.disabled}
      aria-posinset={position}
      aria-setsize={count}
      className={cn(MENU_ITEM, 'data-[state=checked]:font-medium')}
    >
      {option.icon && <span className={MENU_ICON}>{option.icon}</span>}
      <span className="min-w-0 flex-1 truncate">
        <Select.ItemText>{option.label}</Select.ItemText>
      </span>
      {option.hint && <span className="shrink-0 text-micro text-subtle">{option.hint}</span>}
      <span className="size-4 shrink-0">
        <Select.ItemIndicator>
          <Check aria-hidden className="size-4 text-accent-text" />
        </Select.ItemIndicator>
      </span>
    </Select.Item>
  );
}
