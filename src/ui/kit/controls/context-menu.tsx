// A menu at the pointer. `ContextMenuArea` opens it, and menu.tsx has its items.
import { DropdownMenu as Kit, Portal } from 'radix-ui';
import { type ReactNode, useId, useState } from 'react';
import { focusQuietly } from '../../logic/view-host/quiet-focus';
import { leaveFocusElsewhere } from '../dialogs/focus-return';
import type { MenuRequest } from './context-menu-area';
import { MenuPanel } from './menu';
import { changeMenu, useMenuLease } from './menu-lease';

export type ContextMenuProps = {
  request: MenuRequest;
  children: ReactNode;
  testId?: string | undefined;
};

/** It is open from its first moment on; another request takes another menu. */
export function ContextMenu({ request: { x, y, control }, children, testId }: ContextMenuProps) {
  const [isOpen, setIsOpen] = useState(true);
  const mustCover = useMenuLease(isOpen);
  const openerId = useId();

  return (
    <Kit.Root modal={false} open={isOpen} onOpenChange={(next) => changeMenu(next, setIsOpen)}>
      <Portal.Root>
        {/* The kit lays the menu beside its button and gives the focus back to that. Nobody sees this one. */}
        <Kit.Trigger asChild id={openerId}>
          <span
            aria-hidden
            tabIndex={-1}
            className="fixed"
            style={{ left: x, top: y }}
            onFocus={(event) => (control ? focusQuietly(control) : event.currentTarget.blur())}
          />
        </Kit.Trigger>
      </Portal.Root>
      <Kit.Portal>
        <MenuPanel
          mustCover={mustCover}
          side="right"
          align="start"
          sideOffset={2} // or letting go of the mouse button would pick the first item
          aria-labelledby={undefined}
          data-opener={openerId}
          onCloseAutoFocus={leaveFocusElsewhere}
          testId={testId}
        >
          {children}
        </MenuPanel>
      </Kit.Portal>
    </Kit.Root>
  );
}
