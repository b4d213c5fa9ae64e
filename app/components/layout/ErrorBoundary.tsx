import { Component, type ReactNode } from 'react';

interface Props {
  children: ReactNode;
  /** Rendered after an error. */
  fallback: (retry: () => void) => ReactNode;
  onFailure: (error: Error) => void;
  /** If this value changes, the children are rendered again. */
  resetKey?: unknown;
}

interface State {
  hasFailed: boolean;
  resetKey?: unknown;
}

/** Catches errors of its children during rendering. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { hasFailed: false };

  static getDerivedStateFromError(): Partial<State> {
    return { hasFailed: true };
  }

  static getDerivedStateFromProps({ resetKey }: Props, state: State): State | null {
    return resetKey === state.resetKey ? null : { resetKey, hasFailed: false };
  }

  override componentDidCatch(error: Error): void {
    this.props.onFailure(error);
  }

  override render(): ReactNode {
    const { children, fallback } = this.props;
    return this.state.hasFailed ? fallback(() => this.setState({ hasFailed: false })) : children;
  }
}
