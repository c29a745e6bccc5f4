import { createOtherBoxes } from '../../cabinet/other-boxes';
import type { Core } from '../../core/core';
import { boxesWithRounds } from '../workflow/shelf';
import type { Workbench } from './workbench';

/** Whoever searches their records finds the boxes of load development as well. */
export function tellBoxes({ subject }: Pick<Core, 'subject'>, workbench: Workbench): () => void {
  const told = subject(createOtherBoxes);
  const tell = () => {
    const { snapshot } = workbench.getState();
    told.setState({ boxes: () => boxesWithRounds(snapshot) });
  };
  tell();
  const stop = workbench.subscribe(({ snapshot }, before) => {
    if (snapshot !== before.snapshot) tell();
  });
  return () => {
    stop();
    told.setState(told.getInitialState());
  };
}
