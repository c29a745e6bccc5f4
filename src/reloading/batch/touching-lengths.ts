import type { Recipe } from '../../records/charges/known-charge';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { isOneBullet } from '../../records/parts/bullet-names';
import type { LoadProfile } from '../../records/record-types';
import { testedLengths } from '../../records/rounds/load-lengths';
import type { TouchingLengths } from '../../records/rounds/round-lengths';

const UNKNOWN = { coal: Number.NaN, cbto: Number.NaN, jump: Number.NaN };

/**
 * Where the rifling begins for the bullet of rounds, as their load's plan has measured it last, or another one for the same rifle and bullet:
 * barrels wear.
 */
export function touchingLengths(
  rounds: Recipe,
  load: LoadProfile | undefined,
  published: readonly PublishedCharge[],
): TouchingLengths {
  const { coal, cbto, jump } = (load && testedLengths(load, rounds)) ?? UNKNOWN;
  const measured = published.filter(
    (said) =>
      said.touchingCbtoMm && !said.loadId && said.rifleId === rounds.rifleId && isOneBullet(said, rounds),
  );
  const ofPlan = measured.filter(({ planId }) => planId === load?.acceptedLoadProvenance?.planId);
  const found = (ofPlan.length > 0 ? ofPlan : measured).map(({ touchingCbtoMm }) => touchingCbtoMm!);
  const touching = found.length > 0 ? Math.min(...found) : cbto + jump;
  const left = touching - cbto;
  return {
    cbto: touching,
    coal: coal + (Number.isNaN(left) ? jump : left),
    jammed: Math.max(0, -jump) || 0,
  };
}
