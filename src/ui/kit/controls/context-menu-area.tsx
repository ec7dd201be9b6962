// Opens a menu with the secondary mouse button, or with the menu key. The menu's own code, context-menu.tsx, comes with
// the first one that opens, so `content` should be loaded on demand too.
import { Slot } from 'radix-ui';
import { lazy, type MouseEvent, type ReactNode, Suspense, useState } from 'react';
import { ErrorBoundary } from './error-boundary';
import { useMenuLease } from './menu-lease';

const ContextMenu = lazy(async () => ({ default: (await import('./context-menu')).ContextMenu }));

export type MenuRequest = {
  readonly x: number;
  readonly y: number;
  /** The control whose menu was asked for. It has the focus again afterwards. */
  readonly control: HTMLElement | null;
  readonly at: number;
};

export type ContextMenuAreaProps = {
  /** The element it belongs to. */
  children: ReactNode;
  content: ReactNode;
  testId?: string;
};

export function ContextMenuArea({ children, content, testId }: ContextMenuAreaProps) {
  const [request, setRequest] = useState<MenuRequest | null>(null);

  function open(event: MouseEvent) {
    event.preventDefault();
    const control = (event.target as Element).closest<HTMLElement>('button');
    setRequest({ x: event.clientX, y: event.clientY, control, at: event.timeStamp });
  }

  return (
    <>
      <Slot.Root onContextMenu={open}>{children}</Slot.Root>
      {request && (
        <ErrorBoundary>
          <Suspense fallback={<Opening />}>
            <ContextMenu key={request.at} request={request} testId={testId}>
              {content}
            </ContextMenu>
          </Suspense>
        </ErrorBoundary>
      )}
    </>
  );
}

/**
 * Covers the service while the menu's code loads. The press has closed the tooltip: without another cover the service
 * would get the keyboard back, and that closes a menu.
 */
function Opening() {
  useMenuLease(true);
  return null;
}
