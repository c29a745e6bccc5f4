import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { isSameDistance } from '../calibration/ledger/distances';
import { isOfToday } from '../calibration/ledger/ledger-time';
import type { RangeDayRow } from '../calibration/ledger/ledger-types';
import { isSheetDone, lastShotAtSheet } from '../calibration/ledger/standing-shots';
import { pairWarning } from '../calibration/range-day/pair-warning';
import { listRangeDayResultRows, tooEarlyText } from '../calibration/range-day/results';
import { isSealed, plannedShot } from '../calibration/shots/entry/fire';
import type { Question } from '../core/asking';
import type { LocalData } from '../document/local-data';
import { firedAt } from '../records/shot-time';
import { isNearlyAt } from '../shared/near';
import { roundTo } from '../shared/numbers';
import { remembered } from '../shared/remembered';
import { withChosenUnits } from '../shared/units-in-text';
import { createPrintableTarget, type PrintableTarget } from '../targets/calibration/printable-target';
import { isTrackingSheet } from '../targets/calibration/tracking-sheet';
import { latestPrints } from '../targets/photos/printed-targets';
import type { TargetLink } from '../targets/photos/target-link';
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
  const { lastSolution: solution } = document;
  const { calibratedLoad: load } = firingContext(document);
  if (!solution || !load) return null;
  const { row, changed } = plannedShot(document, solution, load);
  return row && changed.length === 0 ? row : null;
}

/** Why a shot with the saved solution would not count for the row that is planned for its distance. Empty where it would. */
export function missedRowText(document: LocalData): string {
  const { lastSolution: solution } = document;
  const { calibratedLoad: load } = firingContext(document);
  if (!solution || !load) return '';
  const { day, row, changed } = plannedShot(document, solution, load);
  if (!day || !row || changed.length === 0) return '';
  return `This shot doesn’t count for the Range Day ${day.name}. ${pairWarning(document, day) ?? ''}`.trim();
}

/** What comes before a blind shot with the saved solution; empty where nothing does. */
export function sealedRowText(document: LocalData): string {
  const { lastSolution: solution, calibration, settings } = document;
  const { calibratedLoad: load } = firingContext(document);
  if (!solution || !load) return '';
  const planned = plannedShot(document, solution, load);
  return planned.day && isSealed(planned)
    ? withChosenUnits(tooEarlyText(listRangeDayResultRows(planned.day, calibration)), settings)
    : '';
}

type Sheets = Pick<LocalData, 'calibration' | 'targetPhotoWorkspace'>;

const targetOf = remembered((link: TargetLink) => createPrintableTarget(link));

/** Of those that were shot: nobody goes back to more. */
const MOST_SHOT = 12;

/**
 * The sheets that a shot at this distance may go at, the one printed last first: whoever prints a pile may begin with any of it. One
 * that was shot stays where it hangs, unless somebody carries it on the same day; a planned one is done.
 */
export function sheetsFor({ calibration, targetPhotoWorkspace }: Sheets, distanceM: number): HungSheet[] {
  const rows = new Map(
    calibration.rangeDays.flatMap((day) =>
      day.rows.map((row) => [row.targetId, { distanceM: row.distanceM, loadId: day.loadId }]),
    ),
  );
  const sheets = latestPrints(targetPhotoWorkspace.printedTargets).map((printed) => ({
    printed,
    row: rows.get(printed.targetId),
    shot: lastShotAtSheet(calibration, printed.targetId),
  }));
  const shotTimes = sheets.flatMap(({ shot }) => shot?.usedAt ?? []).sort();
  const since = shotTimes.at(-MOST_SHOT) ?? '';
  return sheets.flatMap(({ printed, row, shot }) => {
    const mayHangHere =
      !shot ||
      (!row &&
        shot.usedAt >= since &&
        (isSameDistance(shot.target.distanceM, distanceM) || isOfToday(firedAt(shot))));
    if (!mayHangHere) return [];
    const hungAtM = shot?.target.distanceM ?? row?.distanceM;
    const forLoadId = shot?.snapshot.load.id ?? row?.loadId ?? printed.printedForLoadId;
    return {
      sheet: targetOf(printed),
      distanceM: hungAtM,
      wasShot: !!shot,
      ...(forLoadId && { forLoadId }),
      ...(hungAtM === undefined && printed.printedForM && { printedForM: printed.printedForM }),
    };
  });
}

/** The same as they are offered: those that were shot give way to all others. */
export const offeredSheets = (sheets: readonly HungSheet[]): HungSheet[] => [
  ...sheets.filter(({ wasShot }) => !wasShot),
  ...sheets.filter(({ wasShot }) => wasShot),
];

type Pairs = Pick<LocalData, 'rifles' | 'loads'>;

const pairText = ({ rifles, loads }: Pairs, loadId: string): string => {
  const load = loads.find(({ id }) => id === loadId);
  const rifle = rifles.find(({ id }) => id === load?.rifleId);
  return [rifle?.name, load?.name].filter(Boolean).join(' · ') || 'another load';
};

/** What tells a sheet from the others that were printed for this distance; empty for a new one of the load in use. */
export const sheetNote = (
  document: Pairs,
  loadId: string,
  { forLoadId = loadId, wasShot }: Pick<HungSheet, 'forLoadId' | 'wasShot'>,
): string =>
  [forLoadId !== loadId && `for ${pairText(document, forLoadId)}`, wasShot && 'has holes']
    .filter(Boolean)
    .join(', ');

/** Asked where the sheet was printed for another rifle or load: several hang side by side, and one of them was pressed. */
export function pairQuestion(
  document: LocalData,
  { distanceM, loadId }: Pick<BallisticSolution, 'distanceM' | 'loadId'>,
  { targetId }: Pick<PrintableTarget, 'targetId'>,
): Question | null {
  const hung = sheetsFor(document, distanceM).find(({ sheet }) => sheet.targetId === targetId);
  if (!hung?.forLoadId || hung.forLoadId === loadId || hung.wasShot) return null;
  const [shot, printed] = [loadId, hung.forLoadId].map((id) => pairText(document, id));
  return {
    title: 'Is it the right sheet?',
    message: `These clicks are for ${shot}, but the sheet ${targetId} was printed for ${printed}.`,
    confirm: 'YES, THIS SHEET',
    cancel: 'CHOOSE ANOTHER',
  };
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
  // Whole metres would be no whole yards.
  const [calculated, printed] = [distanceM, saysM].map((metres) => `${roundTo(metres, 1)} m`);
  return {
    title: 'Is the distance right?',
    message: `These clicks are for ${calculated}, but the sheet ${targetId} says ${printed}.

If you fired at ${printed}, set that distance, calculate again, and enter the dial that was set.`,
    confirm: 'YES, AS CALCULATED',
    cancel: 'CHANGE THE DISTANCE',
  };
}

/**
 * The sheet that a shot goes at unless the shooter names another; null for none that was printed. Only its shooter knows that the turret is
 * tried: such a shot tells nothing of the zero.
 */
export function likelySheet(
  document: Sheets,
  { distanceM, loadId }: Pick<BallisticSolution, 'distanceM' | 'loadId'>,
  inUse: PrintableTarget,
): PrintableTarget | null {
  // A new one that was begun beside a printed pile hangs nowhere yet.
  if (document.targetPhotoWorkspace.printedTargets.length === 0) {
    return isTrackingSheet(inUse) ? null : inUse;
  }
  const { calibration } = document;
  /** It was measured on an earlier day, and taken home for that. */
  const isTakenDown = ({ targetId }: PrintableTarget) =>
    isSheetDone(calibration, targetId) && !isOfToday(firedAt(lastShotAtSheet(calibration, targetId)!));
  const here = sheetsFor(document, distanceM).filter(
    ({ sheet, distanceM: hungAtM, printedForM, forLoadId = loadId }) =>
      !isTrackingSheet(sheet) &&
      !isTakenDown(sheet) &&
      (hungAtM === undefined || isSameDistance(hungAtM, distanceM)) &&
      (printedForM === undefined || isNearlyAt(distanceM, printedForM)) &&
      forLoadId === loadId,
  );
  const place = here.findIndex(({ sheet }) => sheet.targetId === inUse.targetId);
  // Whoever has printed a new paper for this distance since the one in use was shot takes that along.
  const newer = here[place]?.wasShot
    ? here.slice(0, place).find(({ wasShot, printedForM }) => !wasShot && printedForM)
    : undefined;
  const likely = newer ?? here[place] ?? here.find(({ wasShot, printedForM }) => wasShot || printedForM);
  return likely?.sheet ?? null;
}
