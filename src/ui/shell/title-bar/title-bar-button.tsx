// One of the small buttons at the right of the title bar, explained by a tooltip below it.

import type { ComponentProps } from 'react';
import type { CommandName } from '../../../shared/bridge/keyboard-commands';
import { cn } from '../../kit/controls/class-names';
import { Tooltip } from '../../kit/controls/tooltip';
import { shortcutKeys } from '../../logic/keyboard/key-labels';
import { useAppStore } from '../../state/store/app-store';

export type TitleBarButtonProps = Omit<ComponentProps<'button'>, 'aria-label'> & {
  label: string;
  /** When it says more than the label. */
  tip?: string;
  tipAlign?: 'center' | 'end';
  shortcut?: CommandName;
  /** While what it opens covers the tooltip's place. */
  hasTip?: boolean;
};

export function TitleBarButton({
  label,
  tip = label,
  tipAlign,
  shortcut,
  hasTip = true,
  className,
  ...button
}: TitleBarButtonProps) {
  const platform = useAppStore((state) => state.appInfo.platform);
  return (
    <Tooltip
      content={tip}
      side="bottom"
      align={tipAlign}
      keys={shortcut && shortcutKeys(shortcut, platform)}
      disabled={!hasTip}
    >
      <button
        type="button"
        aria-label={label}
        className={cn(
          'relative flex h-6 min-w-[30px] shrink-0 items-center justify-center gap-1.5 rounded-md text-muted transition-colors duration-150 hover:bg-hover hover:text-foreground',
          className,
        )}
        {...button}
      />
    </Tooltip>
  );
}
