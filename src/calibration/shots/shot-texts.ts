import type { DocumentSettings, StoredRecord } from '../../document/local-data';
import { numberOrNull, textOf } from '../../shared/stored-values';
import { localTimeText } from '../../shared/times';
import { angleBeside, distanceBeside, pressureBeside, temperatureBeside } from '../../shared/units';
import { inWords, spaced } from '../../shared/words';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import type { ShotResult } from '../ledger/shot-results';

/** A card of a list, as it is read. */
export interface ListCard {
  id: string;
  title: string;
  lines: readonly string[];
  /** Where it comes from, which is rarely read. */
  quiet?: readonly string[];
}

const distanceOf = ({ target }: UsedSolutionShotEvent, settings: DocumentSettings) =>
  `${target.distanceM} m${distanceBeside(target.distanceM, settings)}`;

const pairName = ({ snapshot }: UsedSolutionShotEvent) => `${snapshot.rifle.name} / ${snapshot.load.name}`;

/** When it was recorded, in the words of the phone's own language. */
export const firedAtText = ({ usedAt }: UsedSolutionShotEvent): string =>
  new Date(usedAt)
    .toLocaleString([], { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' })
    .toUpperCase();

/** A shot among others that wait for their results. */
export function shotLabel(shot: UsedSolutionShotEvent, settings: DocumentSettings): string {
  const firedAt = new Date(shot.usedAt).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  return [distanceOf(shot, settings), pairName(shot), firedAt, inWords(shot.evidenceRole)].join(' · ');
}

/** What was fired, before its result is entered. */
export function shotCard(shot: UsedSolutionShotEvent, settings: DocumentSettings): ListCard {
  const { id, snapshot, actualInitialDial: dial } = shot;
  return {
    id,
    title: `${distanceOf(shot, settings)} · ${pairName(shot)}`,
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

export function resultCard(
  { shot, observation, isCorrected }: HistoryEntry,
  settings: DocumentSettings,
): ListCard {
  const { id, rawEvidence, evidenceRole, confidence, group, observedCorrection, notes } = observation;
  const { centre, size } = group;
  const moa = (angle: number) => `${angle.toFixed(3)} MOA${angleBeside(angle, settings)}`;
  const millimetres = (length: number | null) => (length === null ? '—' : `${length.toFixed(1)} mm`);
  const lines = [
    `${inWords(evidenceRole)} · ${inWords(confidence.level)} confidence · ${group.shotCount ?? 'no'} shots`,
    observedCorrection &&
      `Observed correction: ${moa(observedCorrection.elevation.moa)} elevation · ${moa(observedCorrection.wind.moa)} wind`,
    centre &&
      `Group centre: V ${centre.verticalMm.toFixed(1)} mm · H ${centre.horizontalMm.toFixed(1)} mm (${spaced(centre.source)})`,
    size && `Group size: ES ${millimetres(size.extremeSpreadMm)} · MR ${millimetres(size.meanRadiusMm)}`,
    notes,
    isCorrected && 'Corrected: the later result of this shot counts.',
  ];
  return {
    id,
    title: `${distanceOf(shot, settings)} · ${inWords(rawEvidence.method)}`,
    lines: lines.filter((line): line is string => !!line),
    quiet: [
      localTimeText(observation.observedAt),
      `Calculation ${shot.snapshot.calculationId} · snapshot ${shot.snapshotFingerprint}`,
    ],
  };
}

type Beside = (value: number | number[], settings: DocumentSettings) => string;

/** A flat record, which an older release or an imported profile may have left without some of its numbers. */
export function dopeRecordCard(record: StoredRecord, settings: DocumentSettings): ListCard {
  const told = (value: unknown, unit: string, beside: Beside) =>
    `${textOf(value) || '—'} ${unit}${beside(numberOrNull(value) ?? [], settings)}`;
  const moa = (value: unknown) => told(numberOrNull(value)?.toFixed(3), 'MOA', angleBeside);
  const shown = (value: unknown) => textOf(value) || '—';
  return {
    id: record.id,
    // One that came from a spoken note holds 0 for a correction that nobody has measured.
    title: `${told(record.distanceM, 'm', distanceBeside)} ${record.confirmed === false ? 'not confirmed' : 'confirmed'}`,
    lines: [
      `${moa(record.elevationMoa)} elevation | ${moa(record.windMoa)} wind`,
      `${told(record.temperatureC, 'C', temperatureBeside)} | ${told(record.pressureHpa, 'hPa', pressureBeside)} | impact V ${shown(record.impactVerticalCm)} cm / H ${shown(record.impactHorizontalCm)} cm`,
    ],
  };
}
