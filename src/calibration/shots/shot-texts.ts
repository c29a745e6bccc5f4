import type { StoredRecord } from '../../document/local-data';
import { numberOrNull, textOf } from '../../shared/stored-values';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger-types';
import { inWords } from '../words';
import type { ShotResult } from './shot-results';

/** A card of a list, as it is read. */
export interface ListCard {
  id: string;
  title: string;
  lines: readonly string[];
  /** Where it comes from, which is rarely read. */
  quiet?: readonly string[];
}

const pairName = ({ snapshot }: UsedSolutionShotEvent) => `${snapshot.rifle.name} / ${snapshot.load.name}`;

/** When it was recorded, in the words of the phone's own language. */
export const firedAtText = ({ usedAt }: UsedSolutionShotEvent): string =>
  new Date(usedAt)
    .toLocaleString([], { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' })
    .toUpperCase();

/** A shot among others that wait for their results. */
export function shotLabel(shot: UsedSolutionShotEvent): string {
  const firedAt = new Date(shot.usedAt).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  return [`${shot.target.distanceM} m`, pairName(shot), firedAt, inWords(shot.evidenceRole)].join(' · ');
}

/** What was fired, before its result is entered. */
export function shotCard(shot: UsedSolutionShotEvent): ListCard {
  const { id, target, snapshot, actualInitialDial: dial } = shot;
  return {
    id,
    title: `${target.distanceM} m · ${pairName(shot)}`,
    lines: [],
    quiet: [
      `Initial dial: elevation ${dial.elevationClicks} clicks · wind ${dial.windClicks} clicks. Later profile or weather edits cannot change this record.`,
      `Calculation ${snapshot.calculationId} · profile ${snapshot.ballisticProfileVersionId}`,
    ],
  };
}

interface HistoryEntry extends ShotResult {
  isCorrected: boolean;
}

/** Every result of a rifle and load, corrected ones included, the newest first. */
export function dopeHistory(
  { shotEvents, dopeObservations }: CalibrationLedger,
  rifleId: string,
  loadId: string,
): HistoryEntry[] {
  const correctedIds = new Set(
    dopeObservations.map(({ supersedesObservationId }) => supersedesObservationId),
  );
  const ofPair = new Map(
    shotEvents
      .filter(({ snapshot }) => snapshot.rifle.id === rifleId && snapshot.load.id === loadId)
      .map((shot) => [shot.id, shot]),
  );
  return dopeObservations
    .flatMap((observation) => {
      const shot = ofPair.get(observation.shotEventId);
      return shot ? [{ shot, observation, isCorrected: correctedIds.has(observation.id) }] : [];
    })
    .sort((a, b) => (a.observation.observedAt < b.observation.observedAt ? 1 : -1));
}

export function resultCard({ shot, observation, isCorrected }: HistoryEntry): ListCard {
  const { id, rawEvidence, evidenceRole, confidence, group, observedCorrection, notes } = observation;
  const { centre, size } = group;
  const millimetres = (length: number | null) => (length === null ? '—' : `${length.toFixed(1)} mm`);
  const lines = [
    `${inWords(evidenceRole)} · ${inWords(confidence.level)} confidence · ${group.shotCount ?? 'no'} shots`,
    observedCorrection &&
      `Observed correction: ${observedCorrection.elevation.moa.toFixed(3)} MOA elevation · ${observedCorrection.wind.moa.toFixed(3)} MOA wind`,
    centre &&
      `Group centre: V ${centre.verticalMm.toFixed(1)} mm · H ${centre.horizontalMm.toFixed(1)} mm (${centre.source.replace('_', ' ')})`,
    size && `Group size: ES ${millimetres(size.extremeSpreadMm)} · MR ${millimetres(size.meanRadiusMm)}`,
    notes,
    isCorrected && 'Corrected: the later result of this shot counts.',
  ];
  return {
    id,
    title: `${shot.target.distanceM} m · ${inWords(rawEvidence.method)}`,
    lines: lines.filter((line): line is string => !!line),
    quiet: [
      new Date(observation.observedAt).toLocaleString(),
      `Calculation ${shot.snapshot.calculationId} · snapshot ${shot.snapshotFingerprint}`,
    ],
  };
}

/** A flat record, which an older release or an imported profile may have left without some of its numbers. */
export function dopeRecordCard(record: StoredRecord): ListCard {
  const moa = (value: unknown) => numberOrNull(value)?.toFixed(3) ?? '—';
  const shown = (value: unknown) => textOf(value) || '—';
  return {
    id: record.id,
    // One that came from a spoken note holds 0 for a correction that nobody has measured.
    title: `${shown(record.distanceM)} m ${record.confirmed === false ? 'not confirmed' : 'confirmed'}`,
    lines: [
      `${moa(record.elevationMoa)} MOA elevation | ${moa(record.windMoa)} MOA wind`,
      `${shown(record.temperatureC)} C | ${shown(record.pressureHpa)} hPa | impact V ${shown(record.impactVerticalCm)} cm / H ${shown(record.impactHorizontalCm)} cm`,
    ],
  };
}
