import { mayBeForSeaLevel, WEATHER_HPA } from '../../../ballistics/environment/sea-level';
import { leastMissRad } from '../../../ballistics/group-centre';
import { elevationInWindOf } from '../../../ballistics/slope-wind';
import { usualAltitudeM } from '../../../ballistics/solver/atmosphere';
import type { DocumentSettings, LocalData } from '../../../document/local-data';
import { firedOn, whenFiredText } from '../../../records/shot-time';
import { roundTo } from '../../../shared/numbers';
import { heightText, pressureText, storedText } from '../../../shared/units';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { isMistake } from '../../ledger/standing-shots';
import { byOthers } from '../learned/by-others';
import { apartFrom, type ExpectedCentre } from '../learned/expected-centre';
import { SHOTS_OF_GROUP } from '../learned/told-miss';
import { isAirMeasured } from '../measured-air';
import { impactText } from '../shot-texts';
import type { SeenHit } from './entered-hit';
import type { OtherAir } from './other-air';
import { solvedAnew } from './solved-anew';

/**
 * The air of another height makes a load that is known miss by more than velocity or zero do. Taken for the load’s, that would change its clicks
 * everywhere else. Null where the miss is no such one, or no surprise.
 */
export function pressureQuestion(
  document: LocalData,
  shot: UsedSolutionShotEvent,
  hit: SeenHit | null,
): OtherAir | null {
  const { environment, unmeasured, calculation } = shot.snapshot;
  const { distanceM } = shot.target;
  const { observedCorrection, rawEvidence, group = {} } = hit ?? {};
  const isGroup = (group.shotCount ?? 1) >= SHOTS_OF_GROUP;
  if (!isGroup || !observedCorrection || rawEvidence?.method !== 'measured_impact') return null;
  if (distanceM <= calculation.inputs.zeroDistanceM || unmeasured?.examples.includes('pressureHpa'))
    return null;
  const expected = byOthers(document, shot)?.centred;
  const centredRad = observedCorrection.elevation.radians;
  const isAmong = (centres: readonly ExpectedCentre[]) =>
    apartFrom(centredRad, centres, group, distanceM) <= 1;
  if (!expected || isAmong(expected) || hasHitThatDay(document, shot)) return null;
  const lackedRads = expected.map(({ rad }) => centredRad - rad);
  const lackedRad = lackedRads.reduce((least, rad) => (Math.abs(rad) < Math.abs(least) ? rad : least));
  const fittingHpa = pressureWith(shot, lackedRad);
  if (fittingHpa === null) return null;
  const known = lastWithPressure(document, fittingHpa);
  const { pressureHpa: recordedHpa } = environment;
  const isOfSeaLevel = mayBeForSeaLevel(recordedHpa, fittingHpa);
  if (Math.abs(recordedHpa - fittingHpa) <= WEATHER_HPA || !(known || isOfSeaLevel)) return null;
  const pressureHpa = known?.snapshot.environment.pressureHpa ?? roundTo(fittingHpa, -1);
  const fired = inAirOf(shot, pressureHpa);
  if (!isAmong(byOthers(document, fired)?.centred ?? expected)) return null;
  const { examples = [], outdated = [] } = unmeasured ?? {};
  // What a hit tells of the air, nobody has measured.
  const estimated = { unmeasured: { examples, outdated: [...outdated, 'pressureHpa' as const] } };
  const noted = known ? fired : solvedAnew(fired, estimated);
  return questionOf(shot, noted, rawEvidence.canonicalImpact.verticalMm, document.settings, known);
}

function questionOf(
  shot: UsedSolutionShotEvent,
  fired: UsedSolutionShotEvent,
  verticalMm: number,
  settings: DocumentSettings,
  known?: UsedSolutionShotEvent,
): OtherAir {
  const [recordedHpa, pressureHpa] = [shot, fired].map(
    ({ snapshot }) => snapshot.environment.pressureHpa,
  ) as [number, number];
  const [was, is] = [recordedHpa, pressureHpa].map((each) => pressureText(each, settings));
  const air = storedText(pressureHpa, 'hPa');
  const height = heightText(usualAltitudeM(pressureHpa), settings, 50);
  const texts = [
    mayBeForSeaLevel(recordedHpa, pressureHpa) &&
      `Or is ${storedText(recordedHpa, 'hPa')} the value for sea level?`,
    `The group went ${impactText(verticalMm / 10, 0).toLowerCase()}.`,
    known
      ? `That is where it goes at ${air}, in which you shot ${whenFiredText(known)}.`
      : `That is where it goes at about ${air}, some ${height} above the sea.`,
    'Your next clicks depend on which it was.',
    !known && 'If you know the exact pressure of that place, enter it before you calculate them.',
  ];
  return {
    fired,
    title: `Was it ${was} there?`,
    message: texts.filter(Boolean).join(' '),
    confirm: `IT WAS ${known ? '' : 'ABOUT '}${is}`,
    asRecorded: `IT WAS ${was}`,
  };
}

const inAirOf = (shot: UsedSolutionShotEvent, pressureHpa: number): UsedSolutionShotEvent =>
  solvedAnew(shot, { environment: { ...shot.snapshot.environment, pressureHpa } });

/** Hardly anybody shoots higher up, and no weather makes the air thicker. */
const [THINNEST_HPA, THICKEST_HPA] = [650, 1050];
/** Nobody tells less from a hit. */
const ABOUT_HPA = 2;

/** In which air a shot needs so much more than in that of its record; null where none does that. */
function pressureWith(shot: UsedSolutionShotEvent, lackedRad: number): number | null {
  const neededRad = elevationInWindOf(shot) + lackedRad;
  const isEnough = (pressureHpa: number) => elevationInWindOf(inAirOf(shot, pressureHpa)) >= neededRad;
  let [thin, thick] = [THINNEST_HPA, THICKEST_HPA];
  if (isEnough(thin) || !isEnough(thick)) return null;
  while (thick - thin > ABOUT_HPA) {
    const between = (thin + thick) / 2;
    if (isEnough(between)) thick = between;
    else thin = between;
  }
  return thick;
}

/** What was shot farther out than the zero on the same day, and went where that pressure sends it, shows that it was right. */
const hasHitThatDay = ({ calibration }: LocalData, shot: UsedSolutionShotEvent): boolean =>
  calibration.shotEvents.some((other) => {
    const { environment, calculation } = other.snapshot;
    const observation = effectiveObservationForShot(calibration, other.id);
    return (
      other.id !== shot.id &&
      environment.pressureHpa === shot.snapshot.environment.pressureHpa &&
      firedOn(other) === firedOn(shot) &&
      other.target.distanceM > calculation.inputs.zeroDistanceM &&
      !!observation?.observedCorrection &&
      Math.abs(observation.observedCorrection.elevation.radians - elevationInWindOf(other)) < leastMissRad()
    );
  });

/** The last shot for which somebody had entered about that pressure. */
const lastWithPressure = ({ calibration }: LocalData, aboutHpa: number): UsedSolutionShotEvent | undefined =>
  calibration.shotEvents.findLast(
    ({ id, snapshot }) =>
      Math.abs(snapshot.environment.pressureHpa - aboutHpa) <= WEATHER_HPA &&
      isAirMeasured(snapshot) &&
      !isMistake(calibration, id),
  );
