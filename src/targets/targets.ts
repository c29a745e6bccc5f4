import { createStore } from 'zustand/vanilla';
import type { Core } from '../core/core';
import { createAppPaper, type Paper } from '../paper/paper';
import { createPrintableTarget, type PrintableTarget } from './calibration/printable-target';
import { createPrintableTargetOutput } from './calibration/target-output';
import { createGenericTargetOutput } from './library/generic-output';

/** What a shot goes at while nothing was printed for it. */
export const newSheet = (): PrintableTarget => createPrintableTarget({ mode: 'zero-group', paperSize: 'a4' });

interface TargetsPorts {
  paper: Paper;
  /** The sheets that the open document knows, the one printed last at the end. */
  printedTargets(): readonly PrintableTarget[];
}

export function createTargetSheets({ paper, printedTargets }: TargetsPorts) {
  let untouched = newSheet();
  /** The calibration sheet that the next shot is fired at. */
  const inUse = createStore<PrintableTarget>(() => untouched);
  return {
    inUse,
    sheets: createPrintableTargetOutput(paper),
    library: createGenericTargetOutput(paper),

    /** A record was opened: who printed at home and shoots now has the last sheet on the frame. */
    takeUpLastSheet(): void {
      const last = printedTargets().at(-1);
      if (!last) untouched = newSheet();
      inUse.setState(last ? createPrintableTarget(last) : untouched, true);
    },

    /** The sheet in use is a new one that nobody has chosen or printed. */
    isUntouched: () => inUse.getState() === untouched,
  };
}

/** Printed targets. */
export function createTargets(core: Core) {
  const { documents } = core;
  const printedTargets = () => documents.latest().targetPhotoWorkspace.printedTargets;
  const targets = createTargetSheets({ paper: core.subject(createAppPaper), printedTargets });
  return {
    ...targets,

    /** Takes up the last sheet of each record that is opened; on a new phone it arrives a little later. */
    watch(): () => void {
      targets.takeUpLastSheet();
      let openRecord = documents.recordKey();
      return documents.subscribe(() => {
        const isOpened = documents.recordKey() !== openRecord;
        openRecord = documents.recordKey();
        if (isOpened || (targets.isUntouched() && printedTargets().length > 0)) targets.takeUpLastSheet();
      });
    },
  };
}

export type Targets = ReturnType<typeof createTargets>;
