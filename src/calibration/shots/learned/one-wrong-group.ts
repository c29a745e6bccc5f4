import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import {
  type Account,
  accountsOf,
  isKnownZero,
  meanOf,
  type OpenFlight,
  odderBy,
  type SeenZero,
} from './accounts';
import { expected, firstBelief, OPEN_ZERO_RAD, type SeenMiss, WRONG_VELOCITY } from './causes-of-miss';
import { SEVERAL, SHOTS_OF_GROUP } from './told-miss';

/** So far off may be a scope that its owner calls zeroed. */
const USUAL_ZERO_RAD = RADIANS_PER_MOA;
/**
 * How odd it is that a group was entered wrongly which is as far off as usual causes make it. A wrong dial, distance or unit mostly puts it
 * farther off: so that is the less odd, the farther it is.
 */
const IS_SMALL_SLIP = 7 ** 2;

/** How far off zero, velocity and drag usually make such a group. Another load than the scope is zeroed with may go anywhere. */
function usualRad(seen: SeenMiss, zero: SeenZero, { isDragInDoubt }: OpenFlight): number {
  const zeroRad = isKnownZero(zero) ? USUAL_ZERO_RAD : OPEN_ZERO_RAD;
  const { variance } = expected(firstBelief(zeroRad, WRONG_VELOCITY, isDragInDoubt), seen);
  return Math.hypot(Math.sqrt(variance), seen.scatterRad);
}

/**
 * How the results of a load may have come about if one group was entered wrongly, where too few others tell: the farther it is from what
 * usually happens, the less it asks for, until another one agrees.
 */
export function ifOneIsWrong(
  zeros: readonly [SeenZero, ...SeenZero[]],
  openFlight: OpenFlight,
): readonly Account[] {
  const groups = zeros.flatMap((zero) =>
    zero.groups.filter(({ shotCount }) => shotCount >= SHOTS_OF_GROUP).map((seen) => ({ zero, seen })),
  );
  if (groups.length >= SEVERAL) return [];
  return groups.flatMap(({ zero, seen }) => {
    const without = (each: SeenZero) => ({ ...each, groups: each.groups.filter((group) => group !== seen) });
    const [now, ...formerZeros] = zeros;
    const byOthers = accountsOf([without(now), ...formerZeros.map(without)], openFlight);
    const askedRad = meanOf(byOthers, ({ belief }) => expected(belief, seen, zero !== now).missedRad);
    const beyondUsual = Math.abs(seen.missedRad - askedRad) / usualRad(seen, zero, openFlight);
    return byOthers.map(odderBy(IS_SMALL_SLIP / beyondUsual ** 2));
  });
}
