import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import type { CalibrationRangeDay } from '../ledger/ledger-types';
import { shotOfRow } from '../ledger/standing-shots';
import { withWordOnZero } from '../shots/word-on-zero';
import { zeroedAt, zeroOfLoad } from '../shots/zero-of-load';
import { loadNameIn, zeroText } from '../shots/zero-texts';

interface ZeroQuestion extends Question {
  /** The document with the owner's yes, so that nobody asks again. */
  withYes(document: LocalData): LocalData;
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
  // Clicks with a rifle's only load need no word on its zero; what is learned from it for good does.
  const zero = zeroOfLoad(document, calculation);
  // Sideways nothing is fitted.
  const isHighEnough = zero?.state === 'unknown' && zero.inOpenWind?.missingClicks.elevation === 0;
  if (!zeroed && (zero?.state === 'hits' || isHighEnough)) return null;
  const doubt = zeroed
    ? 'The scope was zeroed after the first of these shots, or may have been.'
    : zeroText(document, calculation) || `No result tells where ${loadName} hits at ${zeroDistanceM} m.`;
  return {
    title: 'Did it hit at the zero that day?',
    message: `${doubt}\n\nA load that misses at ${zeroDistanceM} m misses by that angle at every distance. The calibration would take that for another G7, and its clicks would be wrong elsewhere.\n\nIf you don’t know, shoot ${loadName} at ${zeroDistanceM} m now, with the clicks for ${zeroDistanceM} m, and enter the result. If it misses there, zero it, and plan the next Range Day.`,
    confirm: 'IT HIT THERE',
    cancel: 'NOT SURE',
    isCancelFirst: true,
    withYes: (now) => (zeroed ? now : withWordOnZero(now, calculation, false)),
  };
}
