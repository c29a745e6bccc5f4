/*
 * Derives from the ledger how far the rows of a range day have come, and picks the results that
 * count as evidence. Nothing is stored here: a row leads to its shot, the shot to its effective
 * observation, and these two decide the row's state. The texts and both evidence lists build on
 * that one listing. Results for the fit can be had at any time, blind ones only after a candidate
 * was frozen.
 */
import { listed } from '../../shared/words';
import type {
  CalibrationEvidenceLink,
  CalibrationLedger,
  CalibrationRangeDay,
  DopeObservation,
  RangeDayRow,
} from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { shotOfRow } from '../ledger/standing-shots';

export type RangeDayRowState = 'awaiting_solution' | 'pending_observation' | 'not_inspected' | 'recorded';

/**
 * Both IDs are null until there is a shot, and `observationId` until there is a result. A result
 * that says the target was not inspected has an ID, too.
 */
export interface RangeDayResultRow {
  day: CalibrationRangeDay;
  row: RangeDayRow;
  shotEventId: string | null;
  observationId: string | null;
  state: RangeDayRowState;
}

export function isInspected({ rawEvidence }: DopeObservation): boolean {
  return rawEvidence.method !== 'not_inspected';
}

/** How far each planned row has come, in plan order. */
export function listRangeDayResultRows(
  day: CalibrationRangeDay,
  ledger: CalibrationLedger,
): RangeDayResultRow[] {
  return day.rows.map((row) => {
    const shot = shotOfRow(ledger, row.id);
    const observation = shot ? effectiveObservationForShot(ledger, shot.id) : null;
    // Stays null without an observation, so that the fallback below decides by the shot: fired
    // gives `pending_observation`, not fired gives `awaiting_solution`.
    const resultState = observation && (isInspected(observation) ? 'recorded' : 'not_inspected');
    return {
      day,
      row,
      shotEventId: shot?.id ?? null,
      observationId: observation?.id ?? null,
      state: resultState ?? (shot ? 'pending_observation' : 'awaiting_solution'),
    };
  });
}

/** Where a result was planned for the fit, and is still to come: "300 m and 400 m"; empty where nothing is. */
export const missingForFit = (rows: readonly RangeDayResultRow[]): string =>
  listed(
    rows
      .filter(({ row, observationId }) => row.evidenceRole === 'calibration_fit' && !observationId)
      .map(({ row }) => `${row.distanceM} m`),
  );

/** What stands beside a blind row until the candidate is frozen that it is to judge. */
export function tooEarlyText(rows: readonly RangeDayResultRow[]): string {
  // A row whose target was not inspected no longer counts as missing. With 300 m and 400 m to come
  // the text asks for both results first; with none missing it is empty, and only freezing is
  // left.
  const missing = missingForFit(rows);
  const first = missing && `enter the results at ${missing}, and `;
  return `Don’t shoot this one yet: it tests what the others teach. First ${first}freeze the candidate.`;
}

/** The results that may train the fit. */
export function selectCalibrationFitterEvidence(
  day: CalibrationRangeDay,
  ledger: CalibrationLedger,
): CalibrationEvidenceLink[] {
  return inspectedEvidence(day, ledger, 'calibration_fit', 'fit', 'Pre-locked calibration-fit evidence.');
}

/** The results that may only judge the frozen candidate. */
export function selectBlindHoldoutEvidence(
  day: CalibrationRangeDay,
  ledger: CalibrationLedger,
): CalibrationEvidenceLink[] {
  // Throws instead of returning an empty list, which would read as if no blind result had been
  // recorded.
  if (!day.events.some(({ type }) => type === 'candidate_frozen')) {
    throw new Error('Blind hold-out results stay sealed until a candidate is frozen.');
  }
  return inspectedEvidence(
    day,
    ledger,
    'blind_holdout',
    'holdout',
    'Intact blind-validation evidence, excluded from fitting.',
  );
}

function inspectedEvidence(
  day: CalibrationRangeDay,
  ledger: CalibrationLedger,
  role: 'calibration_fit' | 'blind_holdout',
  inclusion: CalibrationEvidenceLink['inclusion'],
  reason: string,
): CalibrationEvidenceLink[] {
  // `recorded` implies an observation, and that implies a shot, so both IDs are present after the
  // filter. Loosening the filter would break the assertions below it.
  return listRangeDayResultRows(day, ledger)
    .filter(({ row, state }) => row.evidenceRole === role && state === 'recorded')
    .map(({ row, shotEventId, observationId }) => ({
      observationId: observationId!,
      shotEventId: shotEventId!,
      rangeDayId: day.id,
      rangeDayRowId: row.id,
      originalRole: role,
      effectiveRole: role,
      blindStatusRemovedAt: null,
      inclusion,
      reason,
    }));
}
