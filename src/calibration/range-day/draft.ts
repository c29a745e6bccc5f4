import { heldDistanceM } from '../../ballistics/firing-solution-inputs';
import { makeId } from '../../shared/ids';
import { isRecord, listOf } from '../../shared/stored-values';
import { storeDistance } from '../../shared/units';
import { listed } from '../../shared/words';
import { readingNote, readPlainNumber } from '../../ui/form/typed-number';
import { isSameDistance, MAX_CALIBRATION_RANGE_M, MIN_CALIBRATION_RANGE_M } from '../ledger/distances';
import type { EvidenceRole, RangeDayRow } from '../ledger/ledger-types';
import { calibrationPlanIssues, isCalibrationPlan } from './plan-roles';

export type TargetPurpose = RangeDayRow['purpose'];

/** A planned row while it is still being edited. */
export interface RangeDayDraftRow {
  id: string;
  /** As typed, in metres. */
  distanceText: string;
  purpose: TargetPurpose;
  evidenceRole: EvidenceRole;
}

export type RangeDayPlanRow = Pick<RangeDayRow, 'id' | 'distanceM' | 'purpose' | 'evidenceRole'>;

export type RangeDayDraftValidation =
  { valid: false; issues: string[] } | { valid: true; rows: RangeDayPlanRow[]; calibrationPlan: boolean };

export const ROLE_CHOICES: readonly { value: EvidenceRole; label: string }[] = [
  { value: 'record_only', label: 'RECORD ONLY' },
  { value: 'calibration_fit', label: 'CALIBRATION FIT' },
  { value: 'blind_holdout', label: 'BLIND HOLDOUT' },
];

/** What such a shot is for, to whoever plans their first day. */
export const ROLE_MEANINGS: Readonly<Record<EvidenceRole, string>> = {
  record_only: 'it is kept as your DOPE',
  calibration_fit: 'from it the app learns how your bullet drops',
  blind_holdout: 'it checks what the app has learned',
};

export const ROLES_IN_WORDS = ROLE_CHOICES.map(({ value, label }) => `${label}: ${ROLE_MEANINGS[value]}.`);

export const PURPOSE_CHOICES: readonly { value: TargetPurpose; label: string }[] = [
  { value: 'trajectory_validation', label: 'TRAJECTORY' },
  { value: 'zero_group', label: 'ZERO / GROUP' },
  { value: 'scope_tracking', label: 'SCOPE TRACKING' },
];

const isOffered = (choices: readonly { value: string }[], value: string): boolean =>
  choices.some((choice) => choice.value === value);

export const draftId = (): string => makeId('range-draft');

export function createRangeDayDraftRow(
  id: string,
  distanceM: number,
  evidenceRole: EvidenceRole = 'record_only',
  purpose: TargetPurpose = 'trajectory_validation',
): RangeDayDraftRow {
  const distanceText = Number.isFinite(distanceM) && distanceM > 0 ? String(distanceM) : '';
  return { id, distanceText, purpose, evidenceRole };
}

/**
 * The row that a plan starts from, and the next one added: the distance set now, in whole units of those chosen.
 * 1,200 yd must stay 1097.3 m: a solution for them would never find a row at 1097 m.
 */
export function defaultDraftRow(targetDistanceM: number, distanceUnit: string): RangeDayDraftRow {
  const unitM = storeDistance(1, distanceUnit);
  const wholeM = Math.round(targetDistanceM / unitM) * unitM;
  return createRangeDayDraftRow(draftId(), heldDistanceM(Math.max(1, wholeM)));
}

/** A draft that outlived its screen; null for anything that is none. */
export function keptRangeDayDraft(kept: unknown): RangeDayDraftRow[] | null {
  const isRow = (row: unknown) =>
    isRecord(row) &&
    [row.id, row.distanceText, row.purpose, row.evidenceRole].every((text) => typeof text === 'string');
  const rows = listOf(kept);
  return rows.length > 0 && rows.every(isRow) ? (rows as RangeDayDraftRow[]) : null;
}

const PRESET: readonly [distance: number, EvidenceRole][] = [
  [300, 'calibration_fit'],
  [400, 'calibration_fit'],
  [500, 'blind_holdout'],
];

/** Its distances are round in the chosen unit. */
export const standardRangeDayPreset = (distanceUnit = 'm', nextId = draftId): RangeDayDraftRow[] =>
  PRESET.map(([distance, role]) =>
    createRangeDayDraftRow(nextId(), heldDistanceM(storeDistance(distance, distanceUnit)), role),
  );

export function moveRangeDayDraftRow(
  rows: readonly RangeDayDraftRow[],
  id: string,
  offset: number,
): RangeDayDraftRow[] {
  const moved = [...rows];
  const from = rows.findIndex((row) => row.id === id);
  const to = from + offset;
  if (from >= 0 && rows[to]) [moved[from], moved[to]] = [rows[to], rows[from]!];
  return moved;
}

/** What is said of the draft beside its start button. */
export function draftStatus(validation: RangeDayDraftValidation): readonly string[] {
  if (!validation.valid) return validation.issues;
  return [
    validation.calibrationPlan
      ? 'READY: FIT rows and a separate blind holdout will be frozen.'
      : 'READY: record-only DOPE plan; no calculator calibration will be proposed.',
  ];
}

const isBlind = ({ evidenceRole }: RangeDayPlanRow): boolean => evidenceRole === 'blind_holdout';

/** The order in which the rows can be shot; null where they stand in it. */
export function orderToShoot(rows: readonly RangeDayPlanRow[]): RangeDayPlanRow[] | null {
  const firstBlind = rows.findIndex(isBlind);
  const lastFit = rows.findLastIndex(({ evidenceRole }) => evidenceRole === 'calibration_fit');
  if (firstBlind < 0 || lastFit < firstBlind) return null;
  return [...rows.filter((row) => !isBlind(row)), ...rows.filter(isBlind)];
}

const distancesOf = (rows: readonly RangeDayPlanRow[]): string =>
  listed(rows.map(({ distanceM }) => `${distanceM} m`));

/** Why a plan that can be started leads to a row that can't be shot yet, and which order doesn't. */
export function lockedRowWarning(validation: RangeDayDraftValidation): string | null {
  if (!validation.valid) return null;
  const { rows } = validation;
  const inOrder = orderToShoot(rows);
  if (!inOrder) return null;
  const firstBlind = rows.findIndex(isBlind);
  return `Row ${firstBlind + 1}, at ${rows[firstBlind]!.distanceM} m, is a BLIND HOLDOUT. It stays locked until the FIT rows are shot and the candidate is frozen, so it belongs after them. This order works: ${distancesOf(inOrder)}.`;
}

/** Asked before rows are frozen in an order in which they can't be shot. */
export const orderQuestion = (rows: readonly RangeDayPlanRow[], inOrder: readonly RangeDayPlanRow[]) => ({
  title: 'Shoot the blind distance last?',
  message: `Take this order: ${distancesOf(inOrder)}.\n\nThe BLIND HOLDOUT at ${distancesOf(rows.filter(isBlind))} stays locked until the candidate is frozen.`,
  confirm: 'KEEP MINE',
});

/** Everything that still keeps the draft from being started, or the rows that it plans. */
export function validateRangeDayDraft(draft: readonly RangeDayDraftRow[]): RangeDayDraftValidation {
  if (draft.length === 0) return { valid: false, issues: ['Add at least one Range Day row.'] };
  const issues: string[] = [];
  const rows: RangeDayPlanRow[] = [];
  const ids = new Set<string>();
  const distancesM: number[] = [];
  draft.forEach(({ id: draftedId, distanceText, purpose, evidenceRole }, index) => {
    const name = `Row ${index + 1}`;
    const id = draftedId.trim();
    if (!id || ids.has(id)) issues.push(`${name} needs a unique row identity.`);
    ids.add(id);
    // A day that is frozen at 1.2 yards in place of 1,200 can't be mended.
    const typedM = distanceText.trim() ? readPlainNumber(distanceText) : 0;
    const distanceM = heldDistanceM(typedM ?? 0);
    const slip = readingNote(distanceText, readPlainNumber);
    const distanceIssue = slip ? `distance can’t be read. ${slip}` : distanceProblem(typedM);
    if (distanceIssue) issues.push(`${name} ${distanceIssue}`);
    else if (distancesM.some((earlierM) => isSameDistance(earlierM, distanceM))) {
      issues.push(`${name} duplicates the ${distanceM} m distance.`);
    } else distancesM.push(distanceM);
    if (!isOffered(PURPOSE_CHOICES, purpose)) issues.push(`${name} has an unsupported target purpose.`);
    if (!isOffered(ROLE_CHOICES, evidenceRole)) issues.push(`${name} has an unsupported evidence role.`);
    if (id && typedM !== null) rows.push({ id, distanceM, purpose, evidenceRole });
  });
  issues.push(...calibrationPlanIssues(rows));
  return issues.length > 0
    ? { valid: false, issues }
    : { valid: true, rows, calibrationPlan: isCalibrationPlan(rows) };
}

function distanceProblem(distanceM: number | null): string | undefined {
  if (distanceM === null || distanceM <= 0 || distanceM > MAX_CALIBRATION_RANGE_M) {
    return `distance must be greater than 0 and no more than ${MAX_CALIBRATION_RANGE_M} m.`;
  }
  if (distanceM < MIN_CALIBRATION_RANGE_M) {
    return `distance must be at least ${MIN_CALIBRATION_RANGE_M} m: nothing nearer can be calculated.`;
  }
  return undefined;
}
