import { Component, type ReactNode } from 'react';

interface Props {
  children: ReactNode;
  /** Takes the place of what fails to draw. */
  instead: (drawAnew: () => void) => ReactNode;
  onFailure: (error: Error) => void;
  /** What is drawn: with another value it is tried anew. */
  of?: unknown;
}

interface State {
  hasFailed: boolean;
  of?: unknown;
}

/** What fails to draw takes nothing around it along. */
export class Boundary extends Component<Props, State> {
  override state: State = { hasFailed: false };

  static getDerivedStateFromError(): Partial<State> {
    return { hasFailed: true };
  }

  static getDerivedStateFromProps({ of }: Props, state: State): State | null {
    return of === state.of ? null : { of, hasFailed: false };
  }

  override componentDidCatch(error: Error): void {
    this.props.onFailure(error);
  }

  override render(): ReactNode {
    const { children, instead } = this.props;
    return this.state.hasFailed ? instead(() => this.setState({ hasFailed: false })) : children;
  }
}
