/*
 * Computes a firing solution for one load and air, then gathers beside it the corrections, the
 * learned misses, the zero and the notices. The record gets this solution as its last one before
 * those are asked, so that they judge the same shot. Angles come from the true click of the
 * physics, clicks from the record and the solution, and the gap between the two is what a caller
 * can measure here.
 */
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { Environment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { learnedMisses } from '../../../calibration/shots/learned/learned-miss';
import { learnedText } from '../../../calibration/shots/result-texts';
import { zeroOfLoad } from '../../../calibration/shots/zero/zero-of-load';
import { zeroText } from '../../../calibration/shots/zero/zero-texts';
import type { LocalData } from '../../../document/local-data';
import { withPair } from '../../../records/active-pair';
import { correctionsOf, correctionText, dialsBeside, solvedDial } from '../../../solution/beside-clicks';
import { calibrationCautions } from '../../../solution/calibration-cautions';
import { firingContext } from '../../../solution/firing-context';
import { flightNotices } from '../../../solution/flight-notices';
import type { Physics, Turret } from './physics';

/** What the shooter reads on the SOLUTION page with this load, distance and air. */
export function openPage(
  record: LocalData,
  loadId: string,
  environment: Environment,
  { clickRadOf }: Pick<Physics, 'clickRadOf'>,
) {
  // Callers name only a load; the rifle follows from it, so the pair can't disagree.
  const { rifleId = '' } = record.loads.find(({ id }) => id === loadId) ?? {};
  // The air stands after the spread, so it wins over any that the record holds.
  const chosen = { ...withPair(record, { rifleId, loadId }), environment };
  const context = firingContext(chosen);
  const rifle = context.calibratedRifle!;
  const load = context.calibratedLoad!;
  const solution = calculateBallistics(rifle, load, environment);
  const document = { ...chosen, lastSolution: solution };
  const corrections = correctionsOf(document, solution);
  const misses = learnedMisses(document, solution);
  const zero = zeroOfLoad(document, solution);
  const solved = solvedDial(solution);
  const clickRad = clickRadOf(rifle);
  const missesOf = (turret: Turret) => misses.filter((miss) => miss.turret === turret);

  /** Everything that it offers to dial on one turret; a range by its ends. */
  function offersOf(turret: Turret): [least: number, most: number][] {
    // One miss gives up to two offers: needed clicks of 4 to 6 and 5 in level wind become [4, 6]
    // and [5, 5]. The test is for undefined, since 0 clicks in level wind is an offer too.
    const ranges = missesOf(turret).flatMap(({ neededClicks, inLevelWind }) => [
      ...(neededClicks ? [[...neededClicks] as [number, number]] : []),
      ...(inLevelWind === undefined ? [] : [[inLevelWind, inLevelWind] as [number, number]]),
    ]);
    // What was learned replaces the calculated dials; they are offered only where no miss names
    // clicks.
    if (ranges.length > 0) return ranges;
    // A single dial becomes a range with equal ends, so whoever reads the offers needs no second
    // case.
    return dialsBeside(solution, corrections).map(({ [`${turret}Clicks` as const]: c }) => [c, c]);
  }

  // For offMoa, a need inside a range counts as 0. With an offer of [4, 6], a need of 5 clicks is
  // 0 off and one of 8 is 2 clicks off, then turned into MOA; the nearest offer decides.
  return {
    document,
    solution,
    zero,
    rifle,
    load,
    /** What a click really is, whatever the record says. */
    clickRad,
    // Signed, with up and right positive, and without anything learned from results.
    solvedClicks: (turret: Turret) => solved[`${turret}Clicks`],
    missesOf,
    offersOf,
    /** How far the best of it misses when the turret needs that angle. */
    offMoa: (turret: Turret, neededRad: number): number =>
      Math.min(
        ...offersOf(turret).map(([least, most]) =>
          Math.max(0, least * clickRad - neededRad, neededRad - most * clickRad),
        ),
      ) / RADIANS_PER_MOA,
    /** It says that nobody knows enough to dial by. */
    isVague: (turret: Turret): boolean =>
      calibrationCautions(context, document.settings).length > 0 ||
      missesOf(turret).some(({ neededClicks }) => !neededClicks) ||
      (zero?.state === 'unknown' && !!zero.turn),
    // Empty texts are dropped before joining, so no separator stands alone.
    text: () =>
      [
        `${solution.elevationClicks} ${solution.elevationDirection}, ${solution.windClicks} ${solution.windDirection}`,
        ...corrections.map(correctionText),
        ...misses.map((miss) => learnedText(miss)),
        zeroText(document, solution),
        ...flightNotices(solution, context, document.settings, misses).map((notice) => notice.text),
      ]
        .filter(Boolean)
        .join(' | '),
  };
}

export type Page = ReturnType<typeof openPage>;
