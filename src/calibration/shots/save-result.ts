import type { Attempt } from '../../core/steps';
import { withLifecycleOf } from '../../document/items/lifecycle';
import type { StoredRecord } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { roundTo } from '../../shared/numbers';
import { findShot, observationsOf } from '../ledger-lookup';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from '../ledger-types';
import { attempt, type LedgerStep } from '../step';
import { isCorrectable } from './correction';
import { appendDopeObservation } from './observation';
import { type ResultEntries, readResultEntries } from './result-entries';

/** The flat record kept beside every measured impact, for the lists and files of older releases. */
export type DopeRecord = {
  id: string;
  rifleId: string;
  loadId: string;
  /** "YYYY-MM-DD" */
  observedAt: string;
  distanceM: number;
  elevationMoa: number;
  windMoa: number;
  temperatureC: number;
  pressureHpa: number;
  humidityPct: number;
  windSpeedKmh: number;
  windFromClock: number;
  impactVerticalCm: number;
  impactHorizontalCm: number;
  confirmed: true;
  notes: string;
  createdAt: string;
  updatedAt: string;
};

export interface SavedResult extends LedgerStep {
  observedAt: string;
  dopeRecord: DopeRecord | null;
  /** The result that this one takes the place of. */
  correctedId: string | null;
}

/** Saves what was entered for the shot on the screen, which may have got a result elsewhere in the meantime. */
export function saveShotResult(
  ledger: CalibrationLedger,
  shotEventId: string,
  entries: ResultEntries,
  observedAt: string,
  correctedId: string | null = null,
): Attempt<SavedResult> {
  const failure = { title: 'Cannot save result', message: 'The observation was not saved.' };
  return attempt(failure, () => {
    const shot = findShot(ledger, shotEventId);
    if (!shot) throw new Error(`Historical shot event ${shotEventId} was not found.`);
    if (correctedId && !isCorrectable(ledger, correctedId)) {
      throw new Error('A calibration candidate rests on this result by now, so it stays as it is.');
    }
    const id = makeId('observation');
    const next = appendDopeObservation(ledger, {
      id,
      shotEventId,
      observedAt,
      supersedesObservationId: correctedId,
      confidence: { level: entries.confidence },
      notes: entries.notes,
      ...readResultEntries(entries, shot),
    });
    const observation = observationsOf(next, shotEventId).find((entry) => entry.id === id)!;
    return {
      ledger: next,
      observedAt,
      dopeRecord: dopeRecordOf(observation, shot),
      correctedId,
      notice: {
        title: 'Historical result saved',
        message: `${shot.target.distanceM} m was linked to its exact used solution.`,
      },
    };
  });
}

/** 0.11 cm that went through millimetres would read 0.11000000000000001. */
const inCm = (lengthMm: number) => roundTo(lengthMm / 10, 6);

const dopeRecordId = (observationId: string) => `dope-${observationId}`;

/** The DOPE list after a save: what was corrected goes to the trash. */
export function withSavedResult(
  records: readonly StoredRecord[],
  { dopeRecord, correctedId, observedAt: trashedAt }: SavedResult,
): StoredRecord[] {
  const wrongId = correctedId && dopeRecordId(correctedId);
  const others = records.map((record) =>
    record.id === wrongId ? withLifecycleOf(record, { trashedAt }) : record,
  );
  return dopeRecord ? [dopeRecord, ...others] : others;
}

function dopeRecordOf(
  { id, observedAt, notes, rawEvidence, observedCorrection }: DopeObservation,
  { snapshot, target }: UsedSolutionShotEvent,
): DopeRecord | null {
  if (rawEvidence.method !== 'measured_impact' || !observedCorrection) return null;
  const { temperatureC, pressureHpa, humidityPct, windSpeedKmh, windFromClock } = snapshot.environment;
  return {
    id: dopeRecordId(id),
    rifleId: snapshot.rifle.id,
    loadId: snapshot.load.id,
    observedAt: observedAt.slice(0, 10),
    distanceM: target.distanceM,
    elevationMoa: observedCorrection.elevation.moa,
    windMoa: observedCorrection.wind.moa,
    temperatureC,
    pressureHpa,
    humidityPct,
    windSpeedKmh,
    windFromClock,
    impactVerticalCm: inCm(rawEvidence.canonicalImpact.verticalMm),
    impactHorizontalCm: inCm(rawEvidence.canonicalImpact.horizontalMm),
    confirmed: true,
    notes,
    createdAt: observedAt,
    updatedAt: observedAt,
  };
}
