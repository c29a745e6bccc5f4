import { Component, type ReactNode } from 'react';
import { Empty } from './Empty';

interface RecordBoundaryProps {
  /** What the user calls the record. */
  name: string;
  /** Known before it is drawn. */
  isDamaged?: boolean;
  /** Leads to the others, where the record had the page for itself. */
  wayOut?: ReactNode;
  children: ReactNode;
}

/** A damaged record that can't be drawn leaves the page to the others. */
export class RecordBoundary extends Component<RecordBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    const { name, isDamaged, wayOut, children } = this.props;
    if (!isDamaged && !this.state.hasFailed) return children;
    return (
      <>
        <Empty text={`“${name}” is damaged and can’t be shown. It stays as it is stored.`} />
        {wayOut}
      </>
    );
  }
}
