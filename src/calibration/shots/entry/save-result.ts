import type { Attempt } from '../../../core/steps';
import { lifecycleOf, withLifecycleOf } from '../../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../../document/local-data';
import { isAsSaved } from '../../../records/join/settle-result';
import { firedOn } from '../../../records/shot-time';
import { makeId } from '../../../shared/ids';
import { roundTo } from '../../../shared/numbers';
import { remembered } from '../../../shared/remembered';
import { findShot, observationsOf } from '../../ledger/ledger-lookup';
import { timeOfNextEntry } from '../../ledger/ledger-time';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { contradictedResults, isOfOtherRounds, repeatedResults } from '../../ledger/shot-results';
import { attempt, type LedgerStep } from '../../ledger/step';
import { measuredThen } from '../shot-texts';
import { isTurretTest } from '../turret-tests';
import { whatToDoAtZero } from '../zero/said-by-result';
import type { Zeroing } from '../zero/zeroing';
import { appendDopeObservation, type ObservationInput } from './observation';
import { readRounds } from './other-rounds';
import { type ResultEntries, readResultEntries } from './result-entries';
import { type SavedShot, savedNotice } from './saved-notice';

/** The flat record kept beside every result that tells the right dial, for lists, files and older releases. */
export type DopeRecord = {
  id: string;
  rifleId: string;
  loadId: string;
  /** "YYYY-MM-DD" */
  observedAt: string;
  distanceM: number;
  elevationMoa: number;
  windMoa: number;
  /** Null, as the others of its weather, where nobody had measured it. */
  temperatureC: number | null;
  pressureHpa: number | null;
  humidityPct: number | null;
  windSpeedKmh: number | null;
  windFromClock: number | null;
  impactVerticalCm: number;
  impactHorizontalCm: number;
  confirmed: true;
  notes: string;
  createdAt: string;
  updatedAt: string;
};

export interface SavedResult extends LedgerStep {
  saved: SavedShot;
  observedAt: string;
  dopeRecord: DopeRecord | null;
  /** Where the earlier results of the shot stand, if they do. */
  earlierRecordIds: readonly string[];
  /** Where another phone's results of the shot stand: this one says which is right. */
  settledRecordIds?: readonly string[];
}

/** By what a result is read once it is saved. */
interface ReadBy {
  turretTests?: ReadonlySet<string>;
  zeroings?: readonly Zeroing[];
  /** With what is known by now of the scopes: clicks are told as they are dialled. */
  asKnown?: (ledger: CalibrationLedger) => CalibrationLedger;
}

/** Saves what was entered for the shot on the screen, which may have got a result elsewhere in the meantime. */
export function saveShotResult(
  ledger: CalibrationLedger,
  shotEventId: string,
  entries: ResultEntries,
  observedAt: string,
  correctedId: string | null = null,
  { turretTests = new Set(), zeroings = [], asKnown = (kept) => kept }: ReadBy = {},
): Attempt<SavedResult> {
  const failure = { title: 'Cannot save result', message: 'The observation was not saved.' };
  return attempt(failure, () => {
    const shot = findShot(ledger, shotEventId);
    if (!shot) throw new Error(`Historical shot event ${shotEventId} was not found.`);
    const id = makeId('observation');
    const next = appendDopeObservation(ledger, {
      id,
      shotEventId,
      observedAt,
      supersedesObservationId: correctedId,
      confidence: { level: entries.confidence },
      notes: entries.notes,
      wasCalm: entries.wasCalm,
      rounds: entries.inspectionState === 'not_inspected' ? undefined : readRounds(entries),
      ...readResultEntries(entries, shot),
    });
    const observation = observationsOf(next, shotEventId).find((entry) => entry.id === id)!;
    const isTest = isTurretTest(turretTests, next, shot, observation);
    const known = asKnown(next);
    const told = {
      shot: findShot(known, shotEventId)!,
      observation: observationsOf(known, shotEventId).find((entry) => entry.id === id)!,
    };
    const toDo = isTest || isOfOtherRounds(next, shot.id) ? '' : whatToDoAtZero(known, zeroings, told.shot);
    const saved = { ...told, isTurretTest: isTest, toDo };
    return {
      ledger: next,
      saved,
      observedAt,
      dopeRecord: dopeRecordOf(observation, shot),
      earlierRecordIds: observationsOf(ledger, shotEventId).map((entry) => dopeRecordId(entry.id)),
      settledRecordIds: contradictedResults(ledger.legacyEvidence).flatMap((other) =>
        other.shotEventId === shotEventId ? dopeRecordId(other.id) : [],
      ),
      notice: savedNotice(saved),
    };
  });
}

/** A result that was measured outside the ledger, on a photo: it follows all that the ledger holds. */
export function withMeasuredResult(document: LocalData, input: ObservationInput): LocalData {
  const observedAt = timeOfNextEntry(document, input.observedAt);
  const calibration = appendDopeObservation(document.calibration, { ...input, observedAt });
  const observation = observationsOf(calibration, input.shotEventId).find(({ id }) => id === input.id)!;
  const dopeRecord = dopeRecordOf(observation, findShot(calibration, input.shotEventId)!);
  const { dopeRecords } = document;
  return {
    ...document,
    calibration,
    dopeRecords: withSavedResult(dopeRecords, { dopeRecord, earlierRecordIds: [], observedAt }),
  };
}

/** 0.11 cm that went through millimetres would read 0.11000000000000001. */
const inCm = (lengthMm: number) => roundTo(lengthMm / 10, 6);

/** The flat record that a result is first kept in. */
export const dopeRecordId = (observationId: string) => `dope-${observationId}`;

/** Whether a flat record tells this result: a correction takes over the record of the wrong one. */
export const isRecordOf = (
  { id, observedAt }: Pick<DopeObservation, 'id' | 'observedAt'>,
  record: { readonly id: string; readonly createdAt?: unknown },
): boolean => record.id === dopeRecordId(id) || record.createdAt === observedAt;

/** Also those of results that another phone's keep from counting. */
const shotIds = remembered(
  ({ dopeObservations, legacyEvidence }: CalibrationLedger): ReadonlyMap<string, string> =>
    new Map(
      [...contradictedResults(legacyEvidence), ...dopeObservations].map(({ id, shotEventId }) => [
        dopeRecordId(id),
        shotEventId,
      ]),
    ),
);

/** The shot whose result a flat record tells; undefined for one that came without a shot, such as from a file. */
export const shotOfRecord = (
  { calibration }: Pick<LocalData, 'calibration'>,
  recordId: string,
): string | undefined => shotIds(calibration).get(recordId);

/**
 * The DOPE list after a save. A corrected impact takes the place of the wrong one, which the ledger's history keeps;
 * Trash gets only what nothing replaces, or what somebody has made their own.
 */
export function withSavedResult(
  records: readonly StoredRecord[],
  {
    dopeRecord,
    earlierRecordIds,
    settledRecordIds = [],
    observedAt: trashedAt,
  }: Pick<SavedResult, 'dopeRecord' | 'earlierRecordIds' | 'settledRecordIds' | 'observedAt'>,
): StoredRecord[] {
  const isAmong = (ids: readonly string[]) => (record: StoredRecord) =>
    ids.includes(record.id) && lifecycleOf(record).state !== 'trashed';
  const wrong = records.find(isAmong(earlierRecordIds));
  const isReplaced = wrong && dopeRecord && isAsSaved(wrong);
  const isSettled = isAmong(settledRecordIds);
  const others = records
    .filter((record) => !(isReplaced && record === wrong))
    .map((record) =>
      record === wrong || isSettled(record) ? withLifecycleOf(record, { trashedAt }) : record,
    );
  if (!dopeRecord) return others;
  return [isReplaced ? { ...dopeRecord, id: wrong.id } : dopeRecord, ...others];
}

/** The document after it has met another phone's: a result that was entered on both alike keeps the record that the server has. */
export function withResultsOnce(document: LocalData, server: LocalData): LocalData {
  const repeated = new Set(repeatedResults(document.calibration).map(({ id }) => dopeRecordId(id)));
  if (repeated.size === 0) return document;
  const known = new Set(server.dopeRecords.map(({ id }) => id));
  const dopeRecords = document.dopeRecords.filter(
    (record) => !repeated.has(record.id) || known.has(record.id) || !isAsSaved(record),
  );
  return { ...document, dopeRecords };
}

function dopeRecordOf(
  { id, observedAt, notes, rawEvidence, observedCorrection }: DopeObservation,
  shot: UsedSolutionShotEvent,
): DopeRecord | null {
  if (rawEvidence.method === 'not_inspected' || !observedCorrection) return null;
  const { snapshot, target } = shot;
  // Once it was dialled to the centre, that is where it hits.
  const { verticalMm, horizontalMm } =
    rawEvidence.method === 'measured_impact'
      ? rawEvidence.canonicalImpact
      : { verticalMm: 0, horizontalMm: 0 };
  const { temperatureC, pressureHpa, humidityPct, windSpeedKmh, windFromClock } = measuredThen(
    snapshot.environment,
    snapshot,
  );
  return {
    id: dopeRecordId(id),
    rifleId: snapshot.rifle.id,
    loadId: snapshot.load.id,
    observedAt: firedOn(shot),
    distanceM: target.distanceM,
    elevationMoa: observedCorrection.elevation.moa,
    windMoa: observedCorrection.wind.moa,
    temperatureC,
    pressureHpa,
    humidityPct,
    windSpeedKmh,
    windFromClock,
    impactVerticalCm: inCm(verticalMm),
    impactHorizontalCm: inCm(horizontalMm),
    confirmed: true,
    notes,
    createdAt: observedAt,
    updatedAt: observedAt,
  };
}
