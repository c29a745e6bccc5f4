import { useCore } from '../../core/core-context';
import { errorText } from '../../shared/error-text';
import { requireDone, SaidNo } from '../workbench/writes/require-done';
import { useWorkbench } from './bench-context';

/** For buttons far down a page: what the workbench says of a failure stands at its top, out of sight. */
export function useTelling() {
  const { alert } = useCore();
  const workbench = useWorkbench();
  return async (isDone: Promise<boolean>): Promise<boolean> => {
    try {
      await requireDone(workbench, isDone);
      return true;
    } catch (error) {
      if (error instanceof SaidNo) return false;
      const title = workbench.getState().isRefused ? 'Not possible now' : 'Save not confirmed';
      alert(title, errorText(error, 'Read your saved records again before you repeat this.'));
      return false;
    }
  };
}
