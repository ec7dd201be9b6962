// Opens a menu with the secondary mouse button, or with the menu key. The menu's own code, context-menu.tsx, comes with
// the first one that opens, so `content` should be loaded on demand too.
import { Slot } from 'radix-ui';
import { lazy, type MouseEvent, type ReactNode, Suspense, useState } from 'react';
import { ErrorBoundary } from '../boot/error-boundary';

const ContextMenu = lazy(async () => ({ default: (await import('./context-menu')).ContextMenu }));

export type MenuPoint = { readonly x: number; readonly y: number };

export type ContextMenuAreaProps = {
  /** The element it belongs to. */
  children: ReactNode;
  content: ReactNode;
  testId?: string;
};

export function ContextMenuArea({ children, content, testId }: ContextMenuAreaProps) {
  const [point, setPoint] = useState<MenuPoint | null>(null);

  function open(event: MouseEvent) {
    event.preventDefault();
    setPoint({ x: event.clientX, y: event.clientY });
  }

  return (
    <>
      <Slot.Root onContextMenu={open}>{children}</Slot.Root>
      {point && (
        <ErrorBoundary>
          <Suspense>
            <ContextMenu point={point} testId={testId}>
              {content}
            </ContextMenu>
          </Suspense>
        </ErrorBoundary>
      )}
    </>
  );
}
