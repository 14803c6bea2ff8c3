/** Keeps a fault in what it holds from taking the rest of the app down. */
import { Component, type ReactNode } from 'react';

interface FenceProps {
  /** For the console. */
  name: string;
  children: ReactNode;
  /** What is drawn after a fault; nothing unless given. */
  instead?: (again: () => void) => ReactNode;
  onFault?: () => void;
}

export class Fence extends Component<FenceProps, { broken: boolean }> {
  override state = { broken: false };
  static getDerivedStateFromError = () => ({ broken: true });

  override componentDidCatch(error: unknown): void {
    console.error(this.props.name, error);
    this.props.onFault?.();
  }

  override render() {
    return this.state.broken ? this.props.instead?.(() => this.setState({ broken: false })) : this.props.children;
  }
}
