// Draws the pieces that features put into one place of the window.

import type { Slot } from '../boot/lists/slots';
import { ErrorBoundary } from '../kit/controls/error-boundary';

/** Each in a boundary of its own: a broken feature takes only its own piece away. */
export const SlotList = ({ slots }: { slots: readonly Slot[] }) =>
  slots.map(({ id, Component }) => (
    <ErrorBoundary key={id}>
      <Component />
    </ErrorBoundary>
  ));
