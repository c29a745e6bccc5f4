import { isNearlyAt } from '../../../shared/near';
import { type Belief, expected, OF_PLACE_RAD, oddnessOf, type SeenMiss } from './causes-of-miss';

/** What makes a load miss at one place alone, such as a distance that was measured wrongly. */
interface OddPlace {
  distanceM: number;
  missedRad: number;
  /** How far it is felt, nearer and farther. */
  reachM: readonly [nearer: number, farther: number];
}

/** What is less odd may be chance. */
const BEYOND_CHANCE = 1.5 ** 2;
/** Farther from a place than this share of its distance, nothing of it is left. */
const REACH = 0.5;

export type SeenThere = Pick<SeenMiss, 'missedRad' | 'scatterRad'>;

/** What two groups at one place say of it together, and how odd the second is beside the first. */
export function seenAgain(first: SeenThere, second: SeenThere): { odd: SeenThere; oddness: number } {
  const [variance, ofSecond] = [first.scatterRad ** 2, second.scatterRad ** 2];
  const surpriseRad = second.missedRad - first.missedRad;
  const whole = variance + ofSecond;
  const missedRad = first.missedRad + (surpriseRad * variance) / whole;
  const scatterRad = Math.sqrt((variance * ofSecond) / whole);
  return { odd: { missedRad, scatterRad }, oddness: oddnessOf(surpriseRad, whole, second.scatterRad) };
}

/** Where groups missed by more than chance, beside all that is believed of rifle and load. */
export function oddPlaces(belief: Belief, groups: readonly SeenMiss[]): OddPlace[] {
  const places: SeenMiss[][] = [];
  for (const group of groups) {
    const place = places.find(([first]) => isNearlyAt(group.distanceM, first!.distanceM));
    if (place) place.push(group);
    else places.push([group]);
  }
  const distancesM = places.map(([first]) => first!.distanceM);
  return places.flatMap((there, index) => {
    if (there.some(({ isZeroedThere }) => isZeroedThere)) return [];
    const weights = there.map(({ scatterRad }) => 1 / scatterRad ** 2);
    const weight = weights.reduce((sum, each) => sum + each, 0);
    const surpriseRad =
      there.reduce(
        (sum, group, i) => sum + weights[i]! * (group.missedRad - expected(belief, group).missedRad),
        0,
      ) / weight;
    const variance = 1 / (weight + 1 / OF_PLACE_RAD ** 2);
    const missedRad = surpriseRad * weight * variance;
    if (surpriseRad * missedRad * weight < BEYOND_CHANCE) return [];
    const distanceM = distancesM[index]!;
    const reach = (side: 1 | -1) =>
      Math.min(
        REACH * distanceM,
        ...distancesM.map((otherM) => side * (otherM - distanceM)).filter((apartM) => apartM > 0),
      );
    return [{ distanceM, missedRad, reachM: [reach(-1), reach(1)] }];
  });
}

/** What they add to a miss at any distance: from one group to the next, it goes over little by little. */
export const oddAt = (places: readonly OddPlace[], distanceM: number): number =>
  places.reduce((sum, place) => {
    const apartM = distanceM - place.distanceM;
    const reachM = place.reachM[apartM < 0 ? 0 : 1];
    return sum + Math.max(0, 1 - Math.abs(apartM) / reachM) * place.missedRad;
  }, 0);
