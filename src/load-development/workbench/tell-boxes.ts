import { createOtherBoxes } from '../../cabinet/other-boxes';
import type { Core } from '../../core/core';
import { boxesWithRounds } from '../workflow/shelf';
import type { Workbench } from './workbench';

const TOLD = ['developmentBatches', 'runs', 'revisions', 'profiles'] as const;

/** Whoever searches their records finds the boxes of load development as well. */
export function tellBoxes({ subject }: Pick<Core, 'subject'>, workbench: Workbench): () => void {
  const told = subject(createOtherBoxes);
  const stop = workbench.subscribe(({ snapshot }, { snapshot: before }) => {
    const isSame = TOLD.every((list) => snapshot[list] === before[list]);
    if (!isSame) told.setState({ boxes: () => boxesWithRounds(snapshot) });
  });
  return () => {
    stop();
    told.setState(told.getInitialState());
  };
}
