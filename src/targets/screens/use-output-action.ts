import { useRef, useState } from 'react';
import { errorText } from '../../shared/error-text';

interface OutputState {
  /** What is being done; empty while nothing is. */
  busy: string;
  result: string;
  error: string;
}

const IDLE: OutputState = { busy: '', result: '', error: '' };

/** Runs one action at a time; what it answers, or why it failed, stays until the next one. */
export function useOutputAction(disabled: boolean) {
  const [state, setState] = useState(IDLE);
  const running = useRef(false);

  async function run(busy: string, action: () => Promise<string>): Promise<void> {
    if (running.current || disabled) return;
    running.current = true;
    setState({ ...IDLE, busy });
    try {
      setState({ ...IDLE, result: await action() });
    } catch (error) {
      const message = errorText(error, 'The generic target document could not be prepared.');
      setState({ ...IDLE, error: message });
    } finally {
      running.current = false;
    }
  }

  return { ...state, run };
}
