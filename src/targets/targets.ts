import { createStore } from 'zustand/vanilla';
import type { Core } from '../core/core';
import { createAppPaper, type Paper } from '../paper/paper';
import { lastPrintedTarget } from './calibration/last-printed';
import { createPrintableTarget, type PrintableTarget } from './calibration/printable-target';
import { createPrintableTargetOutput } from './calibration/target-output';
import { createGenericTargetOutput } from './library/generic-output';

const newSheet = () => createPrintableTarget({ mode: 'zero-group', paperSize: 'a4' });

interface TargetsPorts {
  paper: Paper;
  /** The sheets that the open document knows, the one printed last at the end. */
  printedTargets(): readonly PrintableTarget[];
}

export function createTargetSheets({ paper, printedTargets }: TargetsPorts) {
  /** The calibration sheet that the next shot is fired at. */
  const inUse = createStore<PrintableTarget>(newSheet);
  return {
    inUse,
    sheets: createPrintableTargetOutput(paper),
    library: createGenericTargetOutput(paper),

    /** A record was opened: who printed at home and shoots now has the last sheet on the frame. */
    takeUpLastSheet(): void {
      inUse.setState(lastPrintedTarget(printedTargets()) ?? newSheet(), true);
    },
  };
}

/** Printed targets. */
export const createTargets = (core: Core) =>
  createTargetSheets({ paper: core.subject(createAppPaper), printedTargets: () => [] });

export type Targets = ReturnType<typeof createTargets>;
