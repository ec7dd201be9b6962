// The place for toasts in the bar above the content.
import { useEffect, useState } from 'react';
import { cn } from '../controls/class-names';
import { toastSizeMode, useToastExit, useToastSlot, useWidth } from './toast-place';
import { ToastView } from './toast-view';

const MARGIN = 16;
const WIDTH = 220 + MARGIN;

export type ToastLaneProps = { className?: string; onPresentChange?: (isPresent: boolean) => void };

export function ToastLane({ className, onPresentChange }: ToastLaneProps) {
  const { item, more } = useToastSlot('topbar');
  const { shown, leaving } = useToastExit(item);
  const [lane, setLane] = useState<HTMLElement | null>(null);
  const width = useWidth(lane);
  const isPresent = shown !== null;

  useEffect(() => onPresentChange?.(isPresent), [isPresent, onPresentChange]);

  return (
    <div
      ref={setLane}
      className={cn('flex min-w-0 shrink grow items-center justify-end', className)}
      style={{ flexBasis: isPresent ? WIDTH : 0, paddingInline: isPresent ? MARGIN / 2 : 0 }}
    >
      {shown && width > 0 && (
        <ToastView
          key={shown.id}
          item={shown}
          more={more}
          placement="topbar"
          mode={toastSizeMode(width - MARGIN)}
          leaving={leaving}
        />
      )}
    </div>
  );
}
