// A small button of the bar above a service, with its name and keys in a tooltip.

import type { ReactNode } from 'react';
import type { CommandName } from '../../../shared/bridge/keyboard-commands';
import { shortcutKeys } from '../../logic/keyboard/key-labels';
import { useAppStore } from '../../state/store/app-store';
import { Button } from './button';
import { Tooltip } from './tooltip';

export type TopBarButtonProps = {
  label: string;
  icon: ReactNode;
  onClick: () => void;
  disabled?: boolean;
  /** Only for a button that stays pressed. */
  pressed?: boolean;
  shortcut?: CommandName;
  testId?: string;
};

export function TopBarButton({ label, icon, onClick, disabled, pressed, shortcut, testId }: TopBarButtonProps) {
  const platform = useAppStore((state) => state.appInfo.platform);
  return (
    <Tooltip content={label} keys={shortcut && shortcutKeys(shortcut, platform)} sideOffset={6}>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={label}
        aria-pressed={pressed}
        disabled={disabled}
        data-testid={testId}
        onClick={onClick}
      >
        {icon}
      </Button>
    </Tooltip>
  );
}
