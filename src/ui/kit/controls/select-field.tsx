// One choice out of a list.
import { ChevronDown } from 'lucide-react';
import { Select } from 'radix-ui';
import { Fragment, type KeyboardEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { cn } from './class-names';
import { MENU_ICON, MENU_SEPARATOR } from './menu-look';
import { fromKit, SelectOptions, toKit } from './select-options';
import { FIELD_CLASS } from './text-input';

/**
 * `value` identifies the option: it is the React key of its row and what `onChange` reports. It
 * has to be unique across all groups, because the lookup of the chosen option stops at the first
 * match.
 */
export type SelectOption<Value extends string = string> = {
  value: Value;
  label: string;
  icon?: ReactNode;
  hint?: ReactNode;
  disabled?: boolean;
};
export type SelectGroup<Value extends string = string> = {
  label?: string;
  options: ReadonlyArray<SelectOption<Value>>;
};

export type SelectFieldProps<Value extends string = string> = {
  /**
   * Null, or a value that no option has, leaves nothing chosen, and the placeholder shows.
   */
  value: Value | null;
  onChange: (value: Value) => void;
  options?: ReadonlyArray<SelectOption<Value>>;
  /** Instead of `options`. */
  groups?: ReadonlyArray<SelectGroup<Value>>;
  id?: string;
  placeholder?: string;
  ariaLabel?: string;
  ariaLabelledBy?: string;
  ariaDescribedBy?: string;
  invalid?: boolean;
  disabled?: boolean;
  testId?: string;
  size?: 'sm' | 'md';
  /**
   * Left out, the list opens and closes by itself; once set, the owner has to follow
   * `onOpenChange`, or the list stays as it is.
   */
  open?: boolean;
  onOpenChange?: (isOpen: boolean) => void;
  /** What gets the focus instead of the field, such as an input that the choice has brought up. */
  focusAfterClosing?: () => HTMLElement | null | undefined;
  className?: string;
};

/** By letters, and to either end, people get to options that are not drawn yet. */
const leadsAnywhere = ({ key }: KeyboardEvent) => (key.length === 1 && key !== ' ') || key === 'Home' || key === 'End';

export function SelectField<Value extends string = string>({
  value,
  onChange,
  options = [],
  groups = [{ options }],
  size = 'md',
  className,
  ...props
}: SelectFieldProps<Value>) {
  // Follows the list's state for a field whose owner passes no `open`. It only decides how many
  // rows are drawn and is never handed to the kit.
  const [isOpen, setIsOpen] = useState(false);
  // True from the first key that may lead to an undrawn row until the list next opens or closes.
  const [isKeyed, setIsKeyed] = useState(false);
  // A pressed key outranks the rest, even on a closed field, where letters pick an option without
  // opening the list. Otherwise an open list draws the rows in view, and a closed one just the
  // chosen row, so 500 options cost one row until it is opened.
  const drawn = isKeyed ? 'all' : (props.open ?? isOpen) ? 'seen' : 'chosen';
  // Runs in the capture phase, ahead of the kit's own key handler, which searches the rows that
  // exist at that moment. `flushSync` puts all of them in the document before this handler
  // returns; a plain state update would come too late for the same key press.
  const drawForKey = (event: KeyboardEvent) => leadsAnywhere(event) && flushSync(() => setIsKeyed(true));
  // Searches for the option, not just its value, since an empty value is allowed: with an option
  // of value '' the kit gets '=' and shows that label, whereas null finds nothing and the kit gets
  // '', its sign for no choice. For the same reason a '' coming back from the kit is not passed to
  // `onChange`.
  const chosen = groups.flatMap((group) => group.options).find((option) => option.value === value);
  return (
    <Select.Root
      value={chosen ? toKit(chosen.value) : ''}
      onValueChange={(next) => next !== '' && onChange(fromKit(next) as Value)}
      disabled={props.disabled}
      open={props.open}
      onOpenChange={(next) => {
        setIsOpen(next);
        // Each opening starts with the rows in view again, also after letters were typed on the
        // closed field.
        setIsKeyed(false);
        props.onOpenChange?.(next);
      }}
    >
      <Select.Trigger
        id={props.id}
        aria-label={props.ariaLabel}
        aria-labelledby={props.ariaLabelledBy}
        aria-describedby={props.ariaDescribedBy}
        aria-invalid={props.invalid || undefined}
        data-testid={props.testId}
        title={chosen?.label}
        onKeyDownCapture={drawForKey}
        className={cn(
          FIELD_CLASS,
          'flex w-full items-center gap-2 pr-2.5 pl-3 text-left text-body-sm data-[state=open]:border-ring [&>svg]:size-4 [&>svg]:shrink-0',
          size === 'sm' ? 'h-8' : 'h-9',
          className,
        )}
      >
        {chosen?.icon && <span className={MENU_ICON}>{chosen.icon}</span>}
        <span className={cn('min-w-0 flex-1 truncate', !chosen && 'text-subtle')}>
          <Select.Value placeholder={props.placeholder}>{chosen?.label}</Select.Value>
        </span>
        <ChevronDown aria-hidden className="text-subtle" />
      </Select.Trigger>
      <Select.Portal>
        <Select.Content
          position="popper"
          sideOffset={6}
          collisionPadding={10}
          onKeyDownCapture={drawForKey}
          onCloseAutoFocus={(event) => {
            // Asked only once the list closes, so it can return an element that the choice has
            // just brought up. Without one, the kit gives the focus back to the field.
            const next = props.focusAfterClosing?.();
            if (!next) return;
            // Stops the kit from focusing the field, which would take the focus away from `next`.
            event.preventDefault();
            next.focus();
          }}
          className={cn(
            'z-60 max-h-[min(360px,var(--radix-select-content-available-height))] min-w-(--radix-select-trigger-width)',
            'animate-menu-in overflow-hidden rounded-lg bg-raised p-1 shadow-menu',
          )}
        >
          <Select.Viewport>
            {groups.map((group, index) => (
              <Fragment key={index}>
                {index > 0 && <Select.Separator className={MENU_SEPARATOR} />}
                <Select.Group>
                  {group.label && (
                    <Select.Label className="px-2 pt-2 pb-1 font-semibold text-micro text-subtle uppercase tracking-wider">
                      {group.label}
                    </Select.Label>
                  )}
                  <SelectOptions options={group.options} chosen={value} drawn={drawn} />
                </Select.Group>
              </Fragment>
            ))}
          </Select.Viewport>
        </Select.Content>
      </Select.Portal>
    </Select.Root>
  );
}
