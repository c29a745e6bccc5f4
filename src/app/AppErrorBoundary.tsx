import { Component, type ReactNode } from 'react';
import { errorText } from '../shared/error-text';
import { ErrorPage } from './ErrorPage';

interface AppErrorBoundaryProps {
  children: ReactNode;
  onFailure: (error: unknown) => void;
}

/** A screen that fails while drawing takes nothing else down with it. */
export class AppErrorBoundary extends Component<AppErrorBoundaryProps, { message: string | null }> {
  override state = { message: null };

  static getDerivedStateFromError(error: unknown) {
    return { message: errorText(error, 'An unexpected screen error occurred.') };
  }

  override componentDidCatch(error: unknown) {
    this.props.onFailure(error);
  }

  override render() {
    const { message } = this.state;
    if (message === null) return this.props.children;
    return (
      <ErrorPage
        action="TRY SCREEN AGAIN"
        detail={message}
        onAction={() => this.setState({ message: null })}
        text="TallowVane stopped a malformed screen from closing the application."
        title="Your record is safe"
      />
    );
  }
}
