// Draws the pieces that features put into one place of the window.
import { ErrorBoundary } from '../boot/error-boundary';
import type { Slot } from './slots';

/** Each in a boundary of its own: a broken feature takes only its own piece away. */
export const SlotList = ({ slots }: { slots: readonly Slot[] }) =>
  slots.map(({ id, Component }) => (
    <ErrorBoundary key={id}>
      <Component />
    </ErrorBoundary>
  ));
