import { createStore } from 'zustand/vanilla';
import { ask, type Notice } from '../../core/asking';
import { createBusy } from '../../core/busy';
import { type LongAction, perform } from '../../core/long-action';
import type { DocumentStore } from '../../document/document-store';
import { exportPdfButton, type OutputButton, sharePdfButton } from '../../paper/output-button';
import type { Dialogs } from '../../platform/dialogs';
import { sentText } from '../../platform/sent-text';
import { activeLoad } from '../../records/active-pair';
import type { Timers } from '../../shared/timers';
import { createPrintableTarget, type PrintableTarget } from '../../targets/calibration/printable-target';
import { printedLink, withPrintedTargets } from '../../targets/photos/printed-targets';
import { createTargetPhotoTargetLink, type TargetLink } from '../../targets/photos/target-link';
import type { Targets } from '../../targets/targets';
import { isSheetDone } from '../ledger/standing-shots';
import {
  chosenDistanceM,
  distancesOfSheet,
  isSheetOfAnother,
  labelsOfSheet,
  plannedLabels,
  type SheetDistance,
  sheetDistanceLabel,
} from './target-labels';

interface SheetState {
  /** One sheet leaves the app at a time. */
  targetActionBusy: boolean;
  targetStatusText: string;
  /** What the owner has said that sheets are for, and what SOLUTION was set to by then; null until then. */
  saidDistance: { value: SheetDistance; solutionM: number } | null;
}

const READY: SheetState = {
  targetActionBusy: false,
  targetStatusText: 'Ready. Print at 100% / Actual size and verify both 100 mm scale bars.',
  saidDistance: null,
};

const printDialogOpened = ({ targetId }: PrintableTarget) =>
  sentText(
    'print',
    `Android print dialog opened for retained target ${targetId}. Select 100% / Actual size.`,
  );

export type OutputKind = 'print' | 'share' | 'export';

interface DistanceQuestion extends Notice {
  zero: string;
  solution: string;
}

interface SheetPorts {
  targets: Pick<Targets, 'inUse' | 'sheets'>;
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  dialogs: Dialogs;
  timers: Timers;
}

/** The calibration sheet in use: made, printed, shared and saved. */
export function createSheetOutput({ targets: { inUse, sheets }, documents, dialogs, timers }: SheetPorts) {
  const state = createStore<SheetState>(() => READY);
  const busy = createBusy();
  busy.subscribe((doing) => state.setState({ targetActionBusy: doing !== null }));
  // Whoever shoots takes another sheet into use, too: what was said of the one before isn't said of that.
  inUse.subscribe(({ targetId }, before) => {
    if (targetId !== before.targetId) state.setState({ targetStatusText: READY.targetStatusText });
  });

  /** Another distance on SOLUTION is for other sheets. */
  function meantDistance(): SheetDistance | null {
    const { saidDistance } = state.getState();
    const isOfNow = saidDistance?.solutionM === documents.latest().environment.targetDistanceM;
    return isOfNow ? saidDistance!.value : null;
  }

  const meanDistance = (value: SheetDistance) =>
    state.setState({ saidDistance: { value, solutionM: documents.latest().environment.targetDistanceM } });

  /** Rifle, load and distance may have changed since the sheet was made. */
  const labelled = (target: PrintableTarget): PrintableTarget =>
    createPrintableTarget({
      ...target,
      context: labelsOfSheet(documents.latest(), target, meantDistance()),
    });

  /** Two sheets of one code would share their photos. */
  function isPrintedForAnother(): boolean {
    const document = documents.latest();
    const sheet = inUse.getState();
    const printed = printedLink(document, sheet.targetId);
    if (!printed) return false;
    const before = printed.context ?? sheet.context ?? plannedLabels(document, sheet.targetId);
    const now = labelled(sheet).context;
    const isSame = (label: 'profileLabel' | 'loadLabel') => before?.[label] === now?.[label];
    // Older releases kept no labels of what was printed.
    const isSamePair = before
      ? isSame('profileLabel') && isSame('loadLabel')
      : printed.printedForLoadId === activeLoad(document)?.id;
    const distanceM = chosenDistanceM(document, sheet, meantDistance());
    const isSameDistance =
      !distanceM || !printed.printedForM || Math.round(distanceM) === Math.round(printed.printedForM);
    return !(isSamePair && isSameDistance);
  }

  /** Why the next paper can't be this sheet once more; empty where it can. */
  function usedUpText(): string {
    const document = documents.latest();
    const { targetId } = inUse.getState();
    // After a Range Day its last sheet is still in use, but no further shot could be photographed on it.
    if (isSheetDone(document.calibration, targetId) || isSheetOfAnother(document, targetId)) {
      return 'It belongs to other shots. The next paper gets an ID of its own.';
    }
    if (!isPrintedForAnother()) return '';
    const { printedForLoadId, context } = printedLink(document, targetId) ?? {};
    const load = activeLoad(document);
    // What speaks against a load stands before its name on paper.
    const isSaidOtherwise =
      load?.id === printedForLoadId &&
      context?.loadLabel?.endsWith(load?.name ?? '') &&
      context.loadLabel !== labelled(inUse.getState()).context?.loadLabel;
    return isSaidOtherwise
      ? 'What stands on it of its load isn’t so any more. The next paper gets an ID of its own.'
      : 'You printed it for another rifle, load or distance: keep it for that. The next paper gets an ID of its own.';
  }

  function use(target: PrintableTarget, targetStatusText: string): void {
    inUse.setState(target, true);
    state.setState({ targetStatusText });
  }

  /** What is said of it stays true once another sheet is shot. */
  const takePlanned = (target: PrintableTarget, distanceM: number) =>
    use(target, `Made for ${distanceM} m of the Range Day.`);

  /** Another sheet may be in use by the time that one has left the app. */
  function tellOf({ targetId, paperSize }: TargetLink, text: string): void {
    const isInUse = inUse.getState().targetId === targetId;
    const before = `Ready. Of the sheet before it, ${targetId} · ${paperSize.toUpperCase()}: `;
    state.setState({ targetStatusText: isInUse ? text : `${before}${text}` });
  }

  /** What has left the app is known to the photos to come. */
  async function run(action: LongAction, link: TargetLink, send: () => Promise<string>): Promise<void> {
    const tell = (failure: Notice) => {
      tellOf(link, failure.message);
      dialogs.show(failure);
    };
    const text = await perform({ busy, timers, tell }, action, send);
    if (text === undefined) return;
    tellOf(link, text);
    documents.update((document) => withPrintedTargets(document, [link]));
  }

  /** The ways in which a sheet leaves the app. */
  const outputs: Record<OutputKind, OutputButton<[PrintableTarget]>> = {
    print: {
      label: 'PRINT NOW',
      doing: 'Open print dialog',
      meanwhile: 'WORKING…',
      isPrimary: true,
      async send(target) {
        await sheets.printPrintableTarget(target);
        return printDialogOpened(target);
      },
    },
    share: sharePdfButton(sheets.sharePrintableTargetPdf),
    export: exportPdfButton('target PDF', sheets.exportPrintableTargetPdfToFiles),
  };

  /** Nobody can tell a zero that is checked from a group farther out: a wrong distance would stay on the paper. */
  function distanceQuestion(): DistanceQuestion | undefined {
    const document = documents.latest();
    const sheet = inUse.getState();
    const distances = distancesOfSheet(document, sheet);
    const isOpen = distances.length > 1 && distances[0]!.value === 'zero' && meantDistance() === null;
    if (!isOpen || printedLink(document, sheet.targetId)?.printedForM) return undefined;
    const labels = distances.map(({ metres }) => sheetDistanceLabel(metres, document.settings));
    const [zero = '', solution = ''] = labels;
    return {
      title: 'How far away will this sheet hang?',
      message: `Its distance is printed on it. Your rifle is zeroed at ${zero}, and SOLUTION is set to ${solution}.`,
      zero,
      solution,
    };
  }

  const isDistanceSaid = ({ zero, solution, ...notice }: DistanceQuestion): Promise<boolean> =>
    new Promise((answer) => {
      const mean = (value: SheetDistance) => () => {
        meanDistance(value);
        answer(true);
      };
      const another = { label: zero, onPress: mean('zero') };
      ask(dialogs, { ...notice, another, confirm: solution }, mean('solution'), () => answer(false));
    });

  /** A new sheet for the active rifle and load; the kind and paper stay unless given. */
  function newPrintableTarget(change: Partial<Pick<PrintableTarget, 'mode' | 'paperSize'>> = {}): void {
    const { mode, paperSize } = inUse.getState();
    // Another kind of sheet is for another distance.
    if (change.mode && change.mode !== mode) state.setState({ saidDistance: null });
    const target = labelled(createPrintableTarget({ mode, paperSize, ...change }));
    use(target, `New target ${target.targetId} ready.`);
  }

  return {
    ...state,

    outputs,
    usedUpText,

    /** What the next paper may be meant for: a new one is none of those that were shot at. */
    distances() {
      const { targetId, mode } = inUse.getState();
      return distancesOfSheet(documents.latest(), { mode, targetId: usedUpText() ? '' : targetId });
    },

    /** Takes a sheet in use that was made for a row of a Range Day, and says so. */
    takePlanned,

    newPrintableTarget,

    meantDistance,
    meanDistance,

    async runTargetAction(kind: OutputKind): Promise<void> {
      if (busy.getState() !== null) return;
      if (usedUpText()) newPrintableTarget();
      const question = distanceQuestion();
      if (question && !(await isDistanceSaid(question))) return;
      const target = labelled(inUse.getState());
      inUse.setState(target, true);
      const document = documents.latest();
      const printedForM = chosenDistanceM(document, target, meantDistance());
      const printedForLoadId = activeLoad(document)?.id;
      const link = {
        ...createTargetPhotoTargetLink(target),
        ...(target.context && { context: target.context }),
        ...(printedForM && { printedForM }),
        ...(printedForLoadId && { printedForLoadId }),
      };
      const { doing, send } = outputs[kind];
      const failure = {
        title: 'Printable target failed',
        message: 'The target PDF could not be prepared.',
      };
      return run({ doing, failure }, link, () => send(target));
    },

    /** Prints a planned sheet as it was planned, whatever new sheets look like by now. */
    async sendExactPlannedTargetToPrint(
      target: PrintableTarget,
      link: TargetLink,
      distanceM: number,
    ): Promise<void> {
      if (busy.getState() !== null) return;
      takePlanned(target, distanceM);
      const failure = {
        title: 'Planned target print failed',
        message: 'The exact planned target could not be printed.',
      };
      await run({ doing: outputs.print.doing, failure }, { ...link, printedForM: distanceM }, async () => {
        await sheets.printRetainedPrintableTarget(target, link);
        return printDialogOpened(target);
      });
    },

    /** Another account's record was opened. */
    reset(): void {
      busy.drop();
      state.setState(READY);
    },
  };
}

export type SheetOutput = ReturnType<typeof createSheetOutput>;
