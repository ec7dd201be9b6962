// What several features show in one place of the window. A broken one takes only its own piece away.
import { Children, type ReactNode } from 'react';
import { ErrorBoundary } from './error-boundary';

export const FeaturePieces = ({ children }: { children: ReactNode }) =>
  Children.map(children, (piece) => <ErrorBoundary>{piece}</ErrorBoundary>);
