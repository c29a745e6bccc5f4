import { createOtherBoxes } from '../../cabinet/other-boxes';
import type { Core } from '../../core/core';
import { remembered } from '../../shared/remembered';
import { boxesWithRounds } from '../workflow/shelf';
import type { Workbench } from './workbench';

/** A search reads them with every key. */
const boxesIn = remembered(boxesWithRounds);

const TOLD = ['developmentBatches', 'runs', 'revisions', 'profiles'] as const;

/** Whoever searches their records finds the boxes of load development as well. */
export function tellBoxes({ subject }: Pick<Core, 'subject'>, workbench: Workbench): () => void {
  const told = subject(createOtherBoxes);
  const stop = workbench.subscribe(({ snapshot }, { snapshot: before }) => {
    const isSame = TOLD.every((list) => snapshot[list] === before[list]);
    if (!isSame) told.setState({ boxes: () => boxesIn(snapshot) });
  });
  return () => {
    stop();
    told.setState(told.getInitialState());
  };
}
