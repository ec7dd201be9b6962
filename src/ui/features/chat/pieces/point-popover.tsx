// A small panel that opens at a point of the window.
import { Popover } from 'radix-ui';
import type { ReactNode } from 'react';
import { focusQuietly } from '../../../logic/view-host/quiet-focus';

/**
 * Opens a popover at window coordinates by anchoring it to an invisible span of one pixel. It is
 * open for as long as it is mounted: closing only calls onClose, and the parent has to remove it.
 */
export const POPOVER_CLASS = 'z-60 animate-menu-in rounded-lg bg-raised p-2 shadow-menu outline-none';

export type PointPopoverProps = {
  x: number;
  y: number;
  onClose: () => void;
  /** Gets the focus afterwards. */
  control: HTMLElement | null;
  children: ReactNode;
};

export const PointPopover = ({ x, y, onClose, control, children }: PointPopoverProps) => (
  <Popover.Root open onOpenChange={(isOpen) => !isOpen && onClose()}>
    <Popover.Anchor asChild>
      <span aria-hidden className="fixed size-px" style={{ left: x, top: y }} />
    </Popover.Anchor>
    <Popover.Portal>
      <Popover.Content
        side="top"
        align="center"
        sideOffset={8}
        collisionPadding={12}
        className={POPOVER_CLASS}
        onCloseAutoFocus={(event) => {
          // Stops the popover's own return of focus, since it has no trigger. The given control
          // gets it, if it is still in the document.
          event.preventDefault();
          if (control?.isConnected) focusQuietly(control);
        }}
      >
        {children}
      </Popover.Content>
    </Popover.Portal>
  </Popover.Root>
);
