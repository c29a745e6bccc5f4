import type { Notice, Question } from '../../core/asking';
import type { Attempt } from '../../core/steps';
import { makeId } from '../../shared/ids';
import { remembered } from '../../shared/remembered';
import { counted, inWords, listed } from '../../shared/words';
import { countDistances } from '../ledger/distances';
import { replaceCalibrationRangeDay } from '../ledger/ledger';
import { findRangeDay, observationsOf } from '../ledger/ledger-lookup';
import type { CalibrationLedger, CalibrationRangeDay } from '../ledger/ledger-types';
import { otherResultOf } from '../ledger/shot-results';
import { type Actor, attempt, type LedgerStep } from '../ledger/step';
import {
  begunRangeDays,
  calibrationRangeDayStatus,
  completeCalibrationRangeDay,
  nameWithTime,
  type RangeDayStatus,
  rangeDayInUse,
} from './lifecycle';
import {
  listRangeDayResultRows,
  missingForFit,
  type RangeDayResultRow,
  selectBlindHoldoutEvidence,
  tooEarlyText,
} from './results';

export interface PlannedRowView extends RangeDayResultRow {
  title: string;
  detail: string;
  /** What can be done about the result of its shot. */
  entry: 'ENTER RESULT' | 'CORRECT RESULT' | null;
  /** Two phones entered different results, and only one of them counts. */
  isDisputed: boolean;
  /** What comes before its shot. */
  waitsFor: string | null;
}

/** The Range Day in use, as it is shown and driven. */
export interface RangeDayView {
  day: CalibrationRangeDay;
  status: RangeDayStatus;
  heading: string;
  /** What another phone has begun beside it. */
  waiting: string | null;
  rows: readonly PlannedRowView[];
  /** Null once the candidate is frozen. */
  propose: { isEnabled: boolean } | null;
  /** What a result that was planned for the fit and is missing means for the candidate, and what to do. */
  fitNote: string | null;
  /** What the frozen candidate waits for. */
  blindNote: string | null;
  /** Every row has its result. */
  canComplete: boolean;
  /** The way out of a day that can't be completed. */
  endEarly: Question | null;
}

export function rangeDayView(ledger: CalibrationLedger, ownId?: string): RangeDayView | null {
  const day = rangeDayInUse(ledger, ownId);
  return day && viewsIn(ledger)(day);
}

const viewsIn = remembered((ledger: CalibrationLedger) =>
  remembered((day: CalibrationRangeDay) => viewOf(ledger, day)),
);

function viewOf(ledger: CalibrationLedger, day: CalibrationRangeDay): RangeDayView {
  const others = begunRangeDays(ledger).filter((other) => other !== day);
  const status = calibrationRangeDayStatus(day);
  const rows = listRangeDayResultRows(day, ledger);
  const isFrozen = status === 'candidate_frozen';
  const openRows = rows.filter(isOpen);
  const isEnabled = countFitDistances(rows) >= 2;
  return {
    day,
    status,
    heading: `${others.length > 0 ? nameWithTime(day) : day.name} · ${inWords(status)}`,
    waiting:
      others.length > 0
        ? `${listed(others.map(nameWithTime))} was begun as well, and waits here with all that was shot on it until this day has ended.`
        : null,
    rows: rows.map((result) => ({
      ...result,
      ...rowTexts(result),
      entry: entryOf(result),
      isDisputed: isDisputed(ledger, result),
      waitsFor:
        !isFrozen && isOpen(result) && result.row.evidenceRole === 'blind_holdout'
          ? tooEarlyText(rows)
          : null,
    })),
    propose: isFrozen ? null : { isEnabled },
    fitNote: fitNote(rows, isFrozen ? 'frozen' : isEnabled ? 'ready' : 'waiting'),
    blindNote: isFrozen
      ? `Candidate frozen. Intact blind results reported: ${selectBlindHoldoutEvidence(day, ledger).length}. They are never sent to the fitter.`
      : null,
    canComplete: openRows.length === 0,
    endEarly: openRows.length > 0 ? endEarlyQuestion(openRows, isFrozen) : null,
  };
}

function isOpen({ state }: RangeDayResultRow): boolean {
  return state === 'awaiting_solution' || state === 'pending_observation';
}

function rowTexts({ row, state }: RangeDayResultRow) {
  return {
    title: rowTitle(row),
    detail: `${inWords(state)} · ${inWords(row.purpose)} · ${row.targetId}`,
  };
}

function entryOf({ state, observationId }: RangeDayResultRow): PlannedRowView['entry'] {
  if (state === 'pending_observation') return 'ENTER RESULT';
  return observationId ? 'CORRECT RESULT' : null;
}

function isDisputed(ledger: CalibrationLedger, { shotEventId, observationId }: RangeDayResultRow): boolean {
  const results = shotEventId ? observationsOf(ledger, shotEventId) : [];
  return results.some((result) => result.id === observationId && otherResultOf(ledger, result) !== null);
}

const rowTitle = ({ distanceM, evidenceRole }: RangeDayResultRow['row']) =>
  `${distanceM} m · ${inWords(evidenceRole)}`;

function countFitDistances(rows: readonly RangeDayResultRow[]): number {
  const recorded = rows.filter(
    ({ row, state }) => row.evidenceRole === 'calibration_fit' && state === 'recorded',
  );
  return countDistances(recorded.map(({ row }) => row.distanceM));
}

function fitNote(
  rows: readonly RangeDayResultRow[],
  candidate: 'waiting' | 'ready' | 'frozen',
): string | null {
  if (rows.every(({ row }) => row.evidenceRole !== 'calibration_fit')) return null;
  const missing = missingForFit(rows);
  if (candidate === 'waiting') {
    const needs = 'A candidate needs measured results at two CALIBRATION FIT distances.';
    return missing
      ? `${needs} Still missing: ${missing}. Shoot there and enter what you measure.`
      : `${needs} If you have measured the target that is NOT INSPECTED, correct its result. If not, end this day early and plan another one.`;
  }
  if (!missing) return null;
  return candidate === 'ready'
    ? `The result at ${missing} is planned for the candidate, too. Shoot there first: once the candidate is frozen, it can’t be added.`
    : `The candidate was frozen without the result at ${missing}, and needs it no more. Shoot the BLIND HOLDOUT. After its result, END EARLY closes the day without ${missing}.`;
}

/** A refused fit leaves its blind row sealed for good: without this, no other day could ever start. */
function endEarlyQuestion(openRows: readonly RangeDayResultRow[], isFrozen: boolean): Question {
  const unfired = openRows.filter(({ state }) => state === 'awaiting_solution');
  const pending = openRows.filter(({ state }) => state === 'pending_observation');
  const titles = (rows: readonly RangeDayResultRow[]) => listed(rows.map(({ row }) => rowTitle(row)));
  const isCandidateLost = isFrozen && unfired.some(({ row }) => row.evidenceRole === 'blind_holdout');
  const facts = [
    unfired.length > 0 && `Not fired, and no longer to be fired on this day: ${titles(unfired)}.`,
    pending.length > 0 && `Still without a result, which can be added later: ${titles(pending)}.`,
    isCandidateLost && 'Without its blind result the frozen candidate can never be applied.',
  ];
  return {
    title: 'End this Range Day early?',
    message: facts.filter(Boolean).join('\n\n'),
    confirm: 'END RANGE DAY',
  };
}

/** Closes the Range Day that was shown, complete or not; everything on it stays in the history. */
export function completeRangeDay(
  ledger: CalibrationLedger,
  dayId: string,
  actor: Actor,
): Attempt<LedgerStep> {
  return attempt({ title: 'Cannot complete Range Day', message: 'Try again.' }, () => {
    const day = findRangeDay(ledger, dayId);
    if (!day) throw new Error(`Range Day ${dayId} was not found.`);
    const completed = completeCalibrationRangeDay(day, ledger, { id: makeId('range-event'), ...actor });
    return { ledger: replaceCalibrationRangeDay(ledger, day, completed) };
  });
}

export const hasCandidate = ({ events }: CalibrationRangeDay): boolean =>
  events.some(({ type }) => type === 'candidate_frozen');

/** An empty plan takes the place of the day: its shots are elsewhere by then. `otherPair`: whose page has them, if not this one. */
export function completedNotice(ledger: CalibrationLedger, day: CalibrationRangeDay, otherPair = ''): Notice {
  const shots = listRangeDayResultRows(day, ledger).filter(({ shotEventId }) => shotEventId);
  const place = otherPair ? `with ${otherPair}` : 'on this page';
  const told = `${day.name}: ${counted(shots.length, 'shot')} with what you entered ${shots.length === 1 ? 'is' : 'are'} kept ${place}, under IMMUTABLE DOPE HISTORY.`;
  return {
    title: 'Range Day completed',
    message: otherPair && hasCandidate(day) ? `${told} Its calibration proposal is there, too.` : told,
  };
}

/** The distance to calculate next, in plan order, or why that can't be shot yet, and which one can. */
export function nextPlannedDistance(
  ledger: CalibrationLedger,
  ownId?: string,
): { targetDistanceM: number; refusal?: undefined } | { refusal: Notice; insteadM?: number } {
  const day = rangeDayInUse(ledger, ownId);
  const open = (day ? listRangeDayResultRows(day, ledger) : []).filter(
    ({ state }) => state === 'awaiting_solution',
  );
  const isFrozen = day !== null && calibrationRangeDayStatus(day) === 'candidate_frozen';
  // What the candidate can't learn from any more keeps nobody from the shot that judges it.
  const next = open.find(({ row }) => !isFrozen || row.evidenceRole !== 'calibration_fit') ?? open[0];
  if (!next) {
    return {
      refusal: {
        title: 'All planned solutions marked',
        message: 'Add the pending target results below.',
      },
    };
  }
  const { distanceM, evidenceRole } = next.row;
  if (evidenceRole === 'blind_holdout' && !isFrozen) {
    const learnedFrom = open.filter(({ row }) => row.evidenceRole === 'calibration_fit');
    const first = listed(learnedFrom.map(({ row }) => `${row.distanceM} m`));
    const message = 'Propose and freeze the candidate before firing the blind-validation row.';
    return {
      refusal: { title: 'Blind row locked', message: first ? `${message} Fire ${first} for that.` : message },
      insteadM: learnedFrom[0]?.row.distanceM,
    };
  }
  return { targetDistanceM: distanceM };
}
