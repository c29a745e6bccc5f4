import { conditionLabel } from '../../../ballistics/condition-fields';
import { whenText } from '../../../ballistics/environment/age';
import type { Environment } from '../../../ballistics/environment/environment';
import {
  isAngleOutdated,
  type TracedEnvironment,
  unmeasuredAir,
} from '../../../ballistics/environment/provenance';
import type { Condition } from '../../../ballistics/firing-solution-inputs';
import { howToZero } from '../../../ballistics/missing-at-zero';
import type { Notice, Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import { firedAt } from '../../../records/shot-time';
import { madeAt } from '../../../shared/ids';
import { inWords } from '../../../shared/words';
import { isOfToday } from '../../ledger/ledger-time';
import type { CalibrationLedger, CalibrationRangeDay, RangeDayRow } from '../../ledger/ledger-types';
import { shotOfRow } from '../../ledger/standing-shots';
import type { ZeroedPair } from '../scope/sighting';
import { conditionsText } from '../shot-texts';
import { zeroOfLoad } from '../zero/zero-of-load';
import { loadNameIn, missAtZeroText } from '../zero/zero-texts';

/** Whether nothing has happened on a Range Day today: it may have been forgotten, and catches what is shot now. */
export const isLeftOpen = (ledger: CalibrationLedger, { events, rows }: CalibrationRangeDay): boolean =>
  ![
    ...events.map(madeAt),
    ...rows.flatMap(({ id }) => {
      const shot = shotOfRow(ledger, id);
      return shot ? firedAt(shot) : [];
    }),
  ].some(isOfToday);

/** Asked before a shot fills a row of such a day. */
export const leftOpenNotice = (
  { name }: CalibrationRangeDay,
  { distanceM, evidenceRole }: RangeDayRow,
): Notice => ({
  title: 'Is this a shot of that Range Day?',
  message: `The Range Day ${name} is still open, and this would be its ${inWords(evidenceRole)} shot at ${distanceM} m.`,
});

/**
 * Asked where nobody has measured lately what a fitted shot was calculated for: the calibration would make up for the
 * difference, and the blind shot has the same one and agrees.
 */
export function airQuestion(
  traced: TracedEnvironment,
  { evidenceRole }: RangeDayRow,
): (Question & { air: Partial<Environment>; first: Condition }) | null {
  const { environment, provenance } = traced;
  const { examples, outdated } = unmeasuredAir(provenance);
  const [old] = [...outdated, ...(isAngleOutdated(traced) ? (['shotAngleDeg'] as const) : [])];
  if (examples.length === 0 && !old) return null;
  const { temperatureC, pressureHpa, shotAngleDeg } = environment;
  const [first = old ?? 'temperatureC', ...others] = examples;
  const example =
    others.length > 0
      ? 'These are the example values of a new phone'
      : `The ${conditionLabel(first).toLowerCase()} is the example value of a new phone`;
  const origin =
    examples.length === 0 && old
      ? `That is of ${whenText(provenance.fields[old].updatedAt, provenance.fields[old].isUndated)}`
      : example;
  return {
    title: 'Was it like this at the range?',
    message: `${conditionsText(environment)}. ${origin}, and the shot counts as ${inWords(evidenceRole)}: if it was different, the calibration would spoil the load.\n\nIf you have fired already: enter how it was, calculate again, and enter the dial that was set.`,
    confirm: 'IT WAS',
    cancel: 'CHANGE IT',
    air: { temperatureC, pressureHpa, shotAngleDeg },
    first,
  };
}

/**
 * What is known to be wrong with the zero before shots are fitted that count from it: with few distances, one angle
 * everywhere looks like another coefficient. Sideways nothing is fitted.
 */
export function missBeforeFit(document: LocalData, pair: ZeroedPair): Notice | null {
  const zero = zeroOfLoad(document, pair);
  if (zero?.state !== 'misses' || zero.result.missingClicks.elevation === 0) return null;
  return {
    title: `${loadNameIn(document, pair)} misses at the zero`,
    message: `${howToZero(zero.result.missingClicks)}\n\n${missAtZeroText(document, pair, zero.result)} Until that is mended, it misses by the same angle at every distance, and a calibration would take that for another G7.`,
  };
}
