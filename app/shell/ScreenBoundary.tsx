import { Component, type ReactNode } from 'react';
import { Empty } from '../components/layout/Empty.tsx';
import { jsExceptionHandler } from '../services/startup/crashLog.ts';

interface State {
  hasFailed: boolean;
}

/** A screen that fails to draw takes no other one with it, and can be drawn anew. */
export class ScreenBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { hasFailed: false };

  static getDerivedStateFromError(): State {
    return { hasFailed: true };
  }

  override componentDidCatch(error: Error): void {
    jsExceptionHandler(error, true);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <Empty
        icon="ph:warning-circle"
        action={{ label: 'Try again', onPress: () => this.setState({ hasFailed: false }) }}
      >
        This screen could not be shown.
      </Empty>
    );
  }
}
