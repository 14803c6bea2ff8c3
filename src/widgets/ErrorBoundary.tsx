/** Catches errors that occur while its children render, so that the rest of the app keeps working. */
import { Component, type ReactNode } from 'react';

interface ErrorBoundaryProps {
  /** Logged together with the error. */
  name: string;
  children: ReactNode;
  /** Rendered after an error. Calling `retry` renders the children again. Without a fallback, nothing is shown. */
  fallback?: (retry: () => void) => ReactNode;
  onError?: () => void;
}

export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasError: boolean }> {
  override state = { hasError: false };
  static getDerivedStateFromError = () => ({ hasError: true });

  override componentDidCatch(error: unknown): void {
    console.error(this.props.name, error);
    this.props.onError?.();
  }

  override render() {
    return this.state.hasError ? this.props.fallback?.(() => this.setState({ hasError: false })) : this.props.children;
  }
}
