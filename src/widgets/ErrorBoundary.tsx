/** Keeps a fault in what it holds from taking the rest of the app down. */
import { Component, type ReactNode } from 'react';

interface ErrorBoundaryProps {
  /** For the console. */
  name: string;
  children: ReactNode;
  /** What is drawn after a fault; nothing unless given. */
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
