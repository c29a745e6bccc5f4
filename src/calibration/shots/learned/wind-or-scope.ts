import { grouped } from '../../../shared/grouped';

/** How far a result went beside, and what may have sent it there. */
export interface Beside {
  missedRad: number;
  /** How far off its centre may be by chance. */
  chanceRad: number;
  /** The wind that it was shot in: whoever misjudges one does so at every distance. */
  wind: string;
  /** So much is usually misjudged of that. */
  windRad: number;
  /** So much at worst. */
  worstWindRad: number;
}

/** What makes results go beside as they did. */
interface Explained {
  /** What the scope is off by, and how surely that is known. */
  missedRad: number;
  spreadRad: number;
  /** The square of how many times farther off they were than usual. */
  oddness: number;
}

/** What is as odd as a group that is so many times farther from where it is expected than usual. */
const IS_MOVED = 3 ** 2;
const IS_BADLY_MISJUDGED = 1.75 ** 2;
/** A wind blows a little otherwise for each group. */
const OF_EACH_GROUP = 0.25;

/** How odd one wind's results are for each angle that the scope is off by: `oddness - 2 * weighed * angle + weight * angle ** 2`. */
interface OfWind {
  weight: number;
  weighed: number;
  oddness: number;
}

/** What a wind does grows with the distance, and what the scope is off by doesn’t: so several groups in one wind tell the two apart. */
function ofWind(results: readonly Beside[], windOf: (result: Beside) => number, oddness: number): OfWind {
  let [weight, weighed, squares, shared, sharedMiss, sharedWind] = [0, 0, 0, 0, 0, 1];
  for (const result of results) {
    const { missedRad, chanceRad } = result;
    const windRad = windOf(result);
    const each = 1 / (chanceRad ** 2 + (OF_EACH_GROUP * windRad) ** 2);
    weight += each;
    weighed += each * missedRad;
    squares += each * missedRad ** 2;
    shared += each * windRad;
    sharedMiss += each * windRad * missedRad;
    sharedWind += each * windRad ** 2;
  }
  return {
    weight: weight - shared ** 2 / sharedWind,
    weighed: weighed - (shared * sharedMiss) / sharedWind,
    oddness: oddness + squares - sharedMiss ** 2 / sharedWind,
  };
}

const oddnessAt = ({ weight, weighed, oddness }: OfWind, missedRad: number): number =>
  oddness - 2 * weighed * missedRad + weight * missedRad ** 2;

const sumOf = (ways: readonly OfWind[], of: (way: OfWind) => number): number =>
  ways.reduce((sum, way) => sum + of(way), 0);

/** The likeliest angle of one scope, be it that some of the winds were misjudged badly. */
function explained(results: readonly Beside[]): Explained {
  const winds = [...grouped(results, ({ wind }) => wind).values()].map((ofOne) => [
    ofWind(ofOne, ({ windRad }) => windRad, 0),
    ofWind(ofOne, ({ worstWindRad }) => worstWindRad, IS_BADLY_MISJUDGED),
  ]);
  const from = (startRad: number): Explained => {
    let [missedRad, movedRad] = [startRad, 0];
    let likely: readonly OfWind[];
    do {
      likely = winds.map((ways) =>
        ways.reduce((best, way) => (oddnessAt(way, missedRad) < oddnessAt(best, missedRad) ? way : best)),
      );
      const nextRad = sumOf(likely, ({ weighed }) => weighed) / sumOf(likely, ({ weight }) => weight);
      movedRad = Math.abs(nextRad - missedRad);
      missedRad = nextRad;
    } while (movedRad > 1e-9);
    return {
      missedRad,
      spreadRad: sumOf(likely, ({ weight }) => weight) ** -0.5,
      oddness: sumOf(likely, (way) => oddnessAt(way, missedRad)),
    };
  };
  return winds
    .map(([usual]) => from(usual!.weighed / usual!.weight))
    .reduce((best, each) => (each.oddness < best.oddness ? each : best));
}

/** So many tell enough. */
const MOST_RESULTS = 12;

/** How many of the results, the latest first, tell of the scope as it is, and how far that is off sideways. */
export function scopeBeside(results: readonly Beside[]): Explained & { count: number } {
  const latest = results.slice(0, MOST_RESULTS);
  let best = { ...explained(latest), count: results.length };
  for (let count = latest.length - 1; count > 0 && best.oddness > IS_MOVED; count--) {
    const now = explained(latest.slice(0, count));
    const oddness = now.oddness + IS_MOVED + explained(latest.slice(count)).oddness;
    if (oddness < best.oddness) best = { ...now, oddness, count };
  }
  return best;
}
