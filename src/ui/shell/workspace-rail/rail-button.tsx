// One tab of the workspace rail: an avatar whose name and details are in its tooltip.
import { type ReactNode, useEffect, useRef } from 'react';
import { cn } from '../../kit/controls/class-names';
import { Tooltip } from '../../kit/controls/tooltip';

export type RailButtonProps = {
  label: string;
  detail?: string;
  keys: readonly string[];
  isActive: boolean;
  /** A service hangs over it and would go into it. */
  isDropTarget?: boolean;
  onSelect: () => void;
  testId: string;
  children: ReactNode;
};

export function RailButton({
  label,
  detail,
  keys,
  isActive,
  isDropTarget = false,
  onSelect,
  testId,
  children,
}: RailButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  // A key or a service may have opened one that lies further down.
  useEffect(() => {
    if (isActive) button.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);
  return (
    <Tooltip content={{ title: label, lines: detail ? [detail] : [] }} keys={keys} side="right" sideOffset={14}>
      <button
        ref={button}
        type="button"
        role="tab"
        aria-selected={isActive}
        aria-label={detail ? `${label}, ${detail}` : label}
        data-testid={testId}
        data-drop-target={isDropTarget || undefined}
        onClick={onSelect}
        className={cn(
          'relative flex shrink-0 items-center justify-center rounded-[11px] p-[3px] transition-[background-color,scale,box-shadow] duration-150',
          isActive ? 'bg-pressed' : 'hover:bg-hover',
          isDropTarget && 'scale-110 ring-2 ring-accent',
        )}
      >
        {children}
      </button>
    </Tooltip>
  );
}
