import { TELLING_SHOTS } from '../../ballistics/group-centre';
import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { counted } from '../../shared/words';
import type { CalibrationRangeDay } from '../ledger/ledger-types';
import { resultByNow, shotOfRow } from '../ledger/standing-shots';
import { flightLedger } from '../shots/flight-ledger';
import { shotCountOf } from '../shots/learned/told-miss';
import { missText } from '../shots/result-texts';
import type { ZeroedPair } from '../shots/scope/sighting';
import { zeroedAt } from '../shots/zero/last-zeroed';
import { toldZero } from '../shots/zero/told-zero';
import { withWordOnZero } from '../shots/zero/word-on-zero';
import { resultsAtZero, togetherAtZero, type ZeroResult } from '../shots/zero/zero-results';
import { loadNameIn, zeroText } from '../shots/zero/zero-texts';

interface ZeroQuestion extends Question {
  /** The document with the owner's yes, so that nobody asks again. */
  withYes(document: LocalData): LocalData;
}

/** What is open about the zero that a Range Day would count from; empty where the load is known to hit high enough there. */
function openZeroText(document: LocalData, pair: ZeroedPair): string {
  const zero = toldZero(document, pair);
  // Sideways nothing is fitted.
  const isHighEnough = zero?.state === 'unknown' && zero.inOpenWind?.missingClicks.elevation === 0;
  if (zero?.state === 'hits' || isHighEnough) return '';
  // Clicks with a rifle's only load need no word on its zero; what is learned from it for good does.
  return (
    zeroText(document, pair) ||
    `No result tells where ${loadNameIn(document, pair)} hits at ${pair.inputs.zeroDistanceM} m.`
  );
}

/** By how few shots the scope was zeroed, where none has shown since that its load hits; otherwise empty. */
function fewShotsText(document: LocalData, pair: ZeroedPair): string {
  const { rifleId, loadId, inputs } = pair;
  const zero = toldZero(document, pair);
  if (zero?.state !== 'hits' || !zero.isSaid || !zero.saidBy) return '';
  const results = resultsAtZero(flightLedger(document)).filter(
    ({ shot: { snapshot } }) => snapshot.rifle.id === rifleId && snapshot.load.id === loadId,
  );
  const saidBy = resultByNow(document.calibration, zero.saidBy)?.shot.id;
  const group = togetherAtZero(results.slice(0, results.findIndex(({ shot }) => shot.id === saidBy) + 1));
  const shotCount = group ? shotsOf(group) : 0;
  return shotCount > 0 && shotCount < TELLING_SHOTS
    ? `The scope was zeroed by ${counted(shotCount, 'shot')}, and none has shown since that ${loadNameIn(document, pair)} hits at ${inputs.zeroDistanceM} m.`
    : '';
}

/** Groups there count together. */
const shotsOf = (group: ZeroResult): number => group.missingClicks.ofShots ?? shotCountOf(group);

/** What to find out of the zero before a Range Day begins: in the end, its results can't tell it from another G7. */
export function zeroFirstText(document: LocalData, pair: ZeroedPair): string {
  const zero = toldZero(document, pair);
  const group = zero?.state === 'hits' ? zero.result : undefined;
  const besideClicks = group?.missingClicks.besideMiss?.elevation ?? 0;
  const shotCount = group ? shotsOf(group) : 0;
  const isOpen = group && besideClicks !== 0 && shotCount < TELLING_SHOTS;
  const open = isOpen
    ? `${missText(group)} That may be chance, or a zero that is off by ${counted(Math.abs(besideClicks), 'click')}.`
    : fewShotsText(document, pair) || openZeroText(document, pair);
  const shots = isOpen ? counted(TELLING_SHOTS - shotCount, 'more shot') : `${TELLING_SHOTS} shots or more`;
  return (
    open &&
    `${open} Find out before the day’s first shot, with ${shots} there: the calibration would take a miss there for another G7.`
  );
}

/**
 * Asked before a Range Day is fitted whose load may have missed at the zero: with few distances, one angle everywhere looks
 * like another coefficient, and the blind shot agrees with it.
 */
export function zeroQuestion(document: LocalData, day: CalibrationRangeDay): ZeroQuestion | null {
  const [first] = day.rows
    .flatMap(({ id, evidenceRole }) =>
      evidenceRole === 'calibration_fit' ? (shotOfRow(document.calibration, id) ?? []) : [],
    )
    .sort((a, b) => (a.usedAt < b.usedAt ? -1 : 1));
  if (!first) return null;
  const { calculation } = first.snapshot;
  const { zeroDistanceM } = calculation.inputs;
  const loadName = loadNameIn(document, calculation);
  const zeroed = zeroedAt(document, calculation) > first.usedAt;
  const doubt = zeroed
    ? 'The scope was zeroed after the first of these shots, or may have been.'
    : openZeroText(document, calculation);
  if (!doubt) return null;
  return {
    title: 'Did it hit at the zero that day?',
    message: `${doubt}\n\nA load that misses at ${zeroDistanceM} m misses by that angle at every distance. The calibration would take that for another G7, and its clicks would be wrong elsewhere.\n\nIf you don’t know, shoot ${loadName} at ${zeroDistanceM} m now, with the clicks for ${zeroDistanceM} m, and enter the result. If it misses there, zero it, and plan the next Range Day.`,
    confirm: 'IT HIT THERE',
    cancel: 'NOT SURE',
    isCancelFirst: true,
    withYes: (now) => (zeroed ? now : withWordOnZero(now, calculation, false)),
  };
}
