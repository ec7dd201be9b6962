// Keeps an error in one piece of the page from taking the rest with it.
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { reportUiError } from '../../state/bridge/error-report';

export type ErrorBoundaryProps = {
  children?: ReactNode;
  /** What to show instead; nothing unless it is given. `isReported` tells whether the core's log knows. */
  fallback?: (error: unknown, reset: () => void, isReported: boolean) => ReactNode;
  report?: boolean;
  onError?: (error: unknown) => void;
};
type State = { failure: { error: unknown; isReported: boolean } | null };

export class ErrorBoundary extends Component<ErrorBoundaryProps, State> {
  override state: State = { failure: null };

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { error, isReported: false } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('[ui] error tak tertangani', error, componentStack);
    const { report = true, onError } = this.props;
    if (report && reportUiError('boundary', error, componentStack ?? undefined)) {
      this.setState({ failure: { error, isReported: true } });
    }
    onError?.(error);
  }

  reset = () => this.setState({ failure: null });

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return this.props.fallback?.(failure.error, this.reset, failure.isReported) ?? null;
  }
}
