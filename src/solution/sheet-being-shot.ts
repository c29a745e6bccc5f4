import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { isNearlyAt } from '../ballistics/missing-at-zero';
import { isSameDistance } from '../calibration/ledger/distances';
import { isOfToday } from '../calibration/ledger/ledger-time';
import type { RangeDayRow } from '../calibration/ledger/ledger-types';
import { lastShotAtSheet } from '../calibration/ledger/standing-shots';
import { pairWarning } from '../calibration/range-day/pair-warning';
import { listRangeDayResultRows, tooEarlyText } from '../calibration/range-day/results';
import { isSealed, plannedShot } from '../calibration/shots/fire';
import type { Question } from '../core/asking';
import type { LocalData } from '../document/local-data';
import { firedAt } from '../records/shot-time';
import { remembered } from '../shared/remembered';
import { withChosenUnits } from '../shared/units';
import { sheetsAtHand } from '../targets/calibration/last-printed';
import type { PrintableTarget } from '../targets/calibration/printable-target';
import { printedLink } from '../targets/photos/printed-targets';
import { firingContext } from './firing-context';

/** A printed sheet that may hang on the frame. */
export interface HungSheet {
  sheet: PrintableTarget;
  /** Where it was shot, or else is planned to be; undefined while nobody has said. */
  distanceM: number | undefined;
  wasShot: boolean;
  /** What the paper itself says, where nobody has shot or planned it. */
  printedForM?: number;
  /** The load that it was shot, planned or else printed for, as far as that is known. */
  forLoadId?: string;
}

/** The row of the Range Day's plan that a shot with the saved solution fills; null where there is none. */
export function plannedRow(document: LocalData): RangeDayRow | null {
  const { lastSolution: solution, calibration } = document;
  const { calibratedLoad: load } = firingContext(document);
  if (!solution || !load) return null;
  const { row, changed } = plannedShot(calibration, solution, load);
  return row && changed.length === 0 ? row : null;
}

/** Why a shot with the saved solution would not count for the row that is planned for its distance. Empty where it would. */
export function missedRowText(document: LocalData): string {
  const { lastSolution: solution, calibration } = document;
  const { calibratedLoad: load } = firingContext(document);
  if (!solution || !load) return '';
  const { day, row, changed } = plannedShot(calibration, solution, load);
  if (!day || !row || changed.length === 0) return '';
  return `This shot doesn’t count for the Range Day ${day.name}. ${pairWarning(document, day) ?? ''}`.trim();
}

/** What comes before a blind shot with the saved solution; empty where nothing does. */
export function sealedRowText(document: LocalData): string {
  const { lastSolution: solution, calibration, settings } = document;
  const { calibratedLoad: load } = firingContext(document);
  if (!solution || !load) return '';
  const planned = plannedShot(calibration, solution, load);
  return planned.day && isSealed(planned, load)
    ? withChosenUnits(tooEarlyText(listRangeDayResultRows(planned.day, calibration)), settings)
    : '';
}

type Sheets = Pick<LocalData, 'calibration' | 'targetPhotoWorkspace'>;

const atHand = remembered(sheetsAtHand);

/**
 * The sheets that a shot at this distance may go at. One that was shot stays where it hangs, unless somebody carries it
 * on the same day; a planned one is done.
 */
export function sheetsFor({ calibration, targetPhotoWorkspace }: Sheets, distanceM: number): HungSheet[] {
  const rows = calibration.rangeDays.flatMap((day) =>
    day.rows.map((row) => ({ ...row, loadId: day.loadId })),
  );
  return atHand(targetPhotoWorkspace.printedTargets).flatMap((sheet) => {
    const row = rows.find(({ targetId }) => targetId === sheet.targetId);
    const shot = lastShotAtSheet(calibration, sheet.targetId);
    const mayHangHere = !shot || isSameDistance(shot.target.distanceM, distanceM) || isOfToday(firedAt(shot));
    if ((shot && row) || !mayHangHere) return [];
    const printed = printedLink({ targetPhotoWorkspace }, sheet.targetId);
    const forLoadId = shot?.snapshot.load.id ?? row?.loadId ?? printed?.printedForLoadId;
    const known = {
      sheet,
      distanceM: shot?.target.distanceM ?? row?.distanceM,
      wasShot: !!shot,
      ...(forLoadId && { forLoadId }),
    };
    return known.distanceM === undefined && printed?.printedForM
      ? { ...known, printedForM: printed.printedForM }
      : known;
  });
}

/** Asked where the sheet names another distance than the clicks are for: one of the two was forgotten. */
export function distanceQuestion(
  document: LocalData,
  { distanceM }: Pick<BallisticSolution, 'distanceM'>,
  { targetId }: Pick<PrintableTarget, 'targetId'>,
): Question | null {
  const hung = sheetsFor(document, distanceM).find(({ sheet }) => sheet.targetId === targetId);
  const saysM = hung && !hung.wasShot ? (hung.distanceM ?? hung.printedForM) : undefined;
  if (saysM === undefined || isNearlyAt(distanceM, saysM)) return null;
  const [calculated, printed] = [distanceM, saysM].map((metres) => `${Math.round(metres)} m`);
  return {
    title: 'Is the distance right?',
    message: `These clicks are for ${calculated}, but the sheet ${targetId} says ${printed}.

If you fired at ${printed}, set that distance, calculate again, and enter the dial that was set.`,
    confirm: 'YES, AS CALCULATED',
    cancel: 'CHANGE THE DISTANCE',
  };
}

/** The sheet that a shot goes at unless the shooter names another; null for none that was printed. */
export function likelySheet(
  document: Sheets,
  { distanceM, loadId }: Pick<BallisticSolution, 'distanceM' | 'loadId'>,
  inUse: PrintableTarget,
): PrintableTarget | null {
  const { printedTargets } = document.targetPhotoWorkspace;
  if (!printedTargets.some(({ targetId }) => targetId === inUse.targetId)) return inUse;
  const here = sheetsFor(document, distanceM).filter(
    (hung) =>
      (hung.distanceM === undefined || isSameDistance(hung.distanceM, distanceM)) &&
      (hung.forLoadId ?? loadId) === loadId,
  );
  const isPrintedForIt = ({ printedForM }: HungSheet) =>
    printedForM !== undefined && isNearlyAt(distanceM, printedForM);
  const lastUsed = here.find(({ sheet }) => sheet.targetId === inUse.targetId);
  const likely =
    lastUsed?.printedForM === undefined
      ? (lastUsed ?? here.find((hung) => hung.wasShot || isPrintedForIt(hung)))
      : (here.find(isPrintedForIt) ?? lastUsed);
  return likely?.sheet ?? null;
}
