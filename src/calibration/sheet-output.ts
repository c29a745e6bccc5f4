import { createStore } from 'zustand/vanilla';
import type { DocumentStore } from '../document/document-store';
import type { Dialogs } from '../platform/dialogs';
import { activeLoad, activeRifle } from '../records/active-pair';
import type { Notice } from '../records/forms/record-form';
import { errorText } from '../shared/error-text';
import { latestRun } from '../shared/latest-run';
import { createPrintableTarget, type PrintableTarget } from '../targets/calibration/printable-target';
import type { PrintableTargetOutput } from '../targets/calibration/target-output';
import { withPrintedTargets } from '../targets/photos/printed-targets';
import { createTargetPhotoTargetLink, type TargetLink } from '../targets/photos/target-link';
import type { Targets } from '../targets/targets';
import { targetLabels } from './range-day/target-labels';

interface SheetState {
  /** One sheet leaves the app at a time. */
  targetActionBusy: boolean;
  targetStatusText: string;
}

const READY: SheetState = {
  targetActionBusy: false,
  targetStatusText: 'Ready. Print at 100% / Actual size and verify both 100 mm scale bars.',
};

interface OutputRule {
  label: string;
  look: 'primary' | 'secondary';
  /** Does it, and says what came of it. */
  perform(sheets: PrintableTargetOutput, target: PrintableTarget): Promise<string>;
}

const printDialogOpened = ({ targetId }: PrintableTarget) =>
  `Android print dialog opened for retained target ${targetId}. Select 100% / Actual size.`;

/** The ways in which a sheet leaves the app. */
export const SHEET_OUTPUTS = {
  print: {
    label: 'PRINT NOW',
    look: 'primary',
    async perform(sheets, target) {
      await sheets.printPrintableTarget(target);
      return printDialogOpened(target);
    },
  },
  share: {
    label: 'SHARE PDF',
    look: 'secondary',
    async perform(sheets, target) {
      const { fileName } = await sheets.sharePrintableTargetPdf(target);
      return `${fileName} was retained and the Android share sheet is open.`;
    },
  },
  export: {
    label: 'EXPORT PDF TO FILES',
    look: 'secondary',
    async perform(sheets, target) {
      const { status } = await sheets.exportPrintableTargetPdfToFiles(target);
      return status === 'cancelled'
        ? 'Export cancelled. The retained PDF remains available in TallowVane.'
        : 'The retained target PDF was exported to the Files location you selected.';
    },
  },
} as const satisfies Readonly<Record<string, OutputRule>>;

export type OutputKind = keyof typeof SHEET_OUTPUTS;

interface SheetPorts {
  targets: Pick<Targets, 'inUse' | 'sheets'>;
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  dialogs: Dialogs;
}

/** The calibration sheet in use: made, printed, shared and saved. */
export function createSheetOutput({ targets: { inUse, sheets }, documents, dialogs }: SheetPorts) {
  const state = createStore<SheetState>(() => READY);
  const runs = latestRun();

  function use(target: PrintableTarget, targetStatusText: string): void {
    inUse.setState(target, true);
    state.setState({ targetStatusText });
  }

  /** True once it is done and still concerns the open record. */
  async function run(failure: Notice, work: () => Promise<string>): Promise<boolean> {
    if (state.getState().targetActionBusy) return false;
    const { isLatest } = runs.begin();
    state.setState({ targetActionBusy: true });
    try {
      const targetStatusText = await work();
      if (isLatest()) state.setState({ targetActionBusy: false, targetStatusText });
      return isLatest();
    } catch (error) {
      if (!isLatest()) return false;
      const message = errorText(error, failure.message);
      state.setState({ targetActionBusy: false, targetStatusText: message });
      dialogs.show({ title: failure.title, message });
      return false;
    }
  }

  const remember = (link: TargetLink) => documents.update((document) => withPrintedTargets(document, [link]));

  return {
    ...state,

    /** Takes a sheet in use, and says so. */
    use,

    /** A new sheet for the active rifle and load at the distance set now; the kind and paper stay unless given. */
    newPrintableTarget(change: Partial<Pick<PrintableTarget, 'mode' | 'paperSize'>> = {}): void {
      const { mode, paperSize } = inUse.getState();
      const document = documents.latest();
      const distanceM = Math.round(document.environment.targetDistanceM);
      const context = targetLabels(activeRifle(document), activeLoad(document), distanceM);
      const target = createPrintableTarget({ mode, paperSize, ...change, context });
      use(target, `New target ${target.targetId} ready.`);
    },

    async runTargetAction(kind: OutputKind): Promise<void> {
      const target = inUse.getState();
      const failure = {
        title: 'Printable target failed',
        message: 'The target PDF could not be prepared.',
      };
      const isOut = await run(failure, () => SHEET_OUTPUTS[kind].perform(sheets, target));
      if (isOut) remember(createTargetPhotoTargetLink(target));
    },

    /** Prints a planned sheet as it was planned, whatever new sheets look like by now. */
    async sendExactPlannedTargetToPrint(target: PrintableTarget, link: TargetLink): Promise<void> {
      if (state.getState().targetActionBusy) return;
      inUse.setState(target, true);
      const failure = {
        title: 'Planned target print failed',
        message: 'The exact planned target could not be printed.',
      };
      const isOut = await run(failure, async () => {
        await sheets.printRetainedPrintableTarget(target, link);
        return printDialogOpened(target);
      });
      if (isOut) remember(link);
    },

    /** Another account's record was opened. */
    reset(): void {
      runs.cancel();
      state.setState(READY);
    },
  };
}

export type SheetOutput = ReturnType<typeof createSheetOutput>;
