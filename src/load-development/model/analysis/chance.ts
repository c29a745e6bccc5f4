import { mulberry32 } from '../../../shared/fixed-random';
import { pointsInKeyOrder } from '../plans/point-order';
import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import { scatterOfGroups } from './group-shots';
import type { CandidateModule } from './modules';
import { meanOf, slopeThrough } from './numeric-summary';
import type { EvidenceMetric } from './run-evidence';
import { type AnalysedStep, type Pattern, withoutLimits } from './strategy';

// Of settings that shoot alike one is always the best, and of a straight line some part is always the flattest. How often chance alone
// makes one as good as the one that was found, is tried out: with the same scatter, and nothing special anywhere.

const TRIALS = 100;

type Measured = 'Velocity' | 'GroupSizeMm' | 'CentroidXmm' | 'CentroidYmm' | 'ImpactYmm';

const MEASURED: Record<EvidenceMetric, readonly Measured[]> = {
  velocity: ['Velocity'],
  group: ['GroupSizeMm'],
  centroid: ['CentroidXmm', 'CentroidYmm'],
  impact: ['ImpactYmm'],
  function: [],
};

const meanAt = (point: DevelopmentPointAnalysis | undefined, measured: Measured): number =>
  point?.[`curated${measured}`].mean ?? Number.NaN;

/** Whether it has all that a step of this kind compares. */
export const isMeasuredFor =
  (metric: EvidenceMetric) =>
  (point: DevelopmentPointAnalysis): boolean =>
    MEASURED[metric].every((each) => Number.isFinite(meanAt(point, each)));

type Points = readonly DevelopmentPointAnalysis[];

/** What a candidate was found among. */
export interface Compared extends Pick<AnalysedStep, 'points' | 'rule' | 'rejected'> {
  metric: EvidenceMetric;
  /** What each of the runs says alone. */
  byRun: readonly Points[];
  /** Of how many shots the groups are, where these are compared. */
  groupShots?: number;
}

const at = (run: Points, { testPointId }: DevelopmentPointAnalysis) =>
  run.find((each) => each.testPointId === testPointId);

/** In how many of them the same rule finds as much; null where too little was shot to know the scatter. */
export function chanceOf(
  { find }: Pick<CandidateModule, 'find'>,
  { score }: Pick<Pattern, 'score'>,
  compared: Compared,
): number | null {
  const { points, rule, rejected, byRun } = compared;
  const random = mulberry32(points.length);
  const chance = () => Math.sqrt(-2 * Math.log(1 - random())) * Math.cos(2 * Math.PI * random());
  const shoot = compared.groupShots
    ? groupsAlike(compared, compared.groupShots, chance)
    : straightLine(compared, chance);
  if (!shoot) return null;
  const trial = (): Points => {
    const shot = Object.entries(shoot()) as [Measured, readonly number[]][];
    return points.map((point, i) => {
      const summaries = shot.flatMap(([each, means]) => {
        const summary = { ...point[`curated${each}`], mean: means[i]! };
        return [
          [`raw${each}`, summary],
          [`curated${each}`, summary],
        ];
      });
      return { ...point, ...Object.fromEntries(summaries) };
    });
  };
  const limitless = withoutLimits(rule);
  let asGood = 0;
  for (let i = 0; i < TRIALS; i += 1) {
    const found = find({ points: trial(), rule: limitless, rejected, runCount: byRun.length });
    if (found && found.score <= score) asGood += 1;
  }
  return asGood;
}

/** Shoots all points once more, and gives the mean of each. */
type Shoot = () => Partial<Record<Measured, readonly number[]>>;

type Chance = () => number;

const runCountsOf = ({ points, byRun }: Compared): number[] =>
  points.map((point) => byRun.filter((run) => at(run, point)).length);

/** As if all settings were the same. How far groups of so many shots differ is known: a few that happen to be alike say nothing against it. */
function groupsAlike(compared: Compared, shots: number, chance: Chance): Shoot | null {
  const { points } = compared;
  if (points.length < 2) return null;
  const mean = meanOf(points.map((point) => meanAt(point, 'GroupSizeMm')));
  const scatters = runCountsOf(compared).map((runs) => scatterOfGroups(shots) / Math.sqrt(runs));
  return () => {
    // There are more very large ones than very small ones.
    const sizes = scatters.map((scatter) => (1 + (chance() * scatter) / 2) ** 2);
    // How good the best one is, only the others tell.
    const scale = mean / meanOf(sizes);
    return { GroupSizeMm: sizes.map((size) => size * scale) };
  };
}

/** As if each step along the ladder did as much as the others. */
function straightLine(compared: Compared, chance: Chance): Shoot | null {
  const { points, metric, byRun } = compared;
  const measured = MEASURED[metric];
  const expected = new Map(measured.map((each) => [each, alongLine(points, each)]));
  const scatter = scatterOf(points, byRun, measured) ?? scatterAround(points, expected);
  if (!scatter) return null;
  const ofShots = metric === 'velocity' ? scatterOfShots(byRun.flat()) : null;
  // Two runs that happen to agree say nothing against what their shots show.
  const { deviation: known, differences } =
    ofShots && ofShots.deviation > scatter.deviation ? ofShots : scatter;
  const runCounts = runCountsOf(compared);
  return () => {
    // The scatter itself is only known by a few differences.
    let squares = 0;
    for (let i = 0; i < differences; i += 1) squares += chance() ** 2;
    const deviation = known * Math.sqrt(differences / squares);
    const shot: ReturnType<Shoot> = {};
    for (const [each, expectedAt] of expected) {
      shot[each] = points.map(
        (point, i) => expectedAt(point) + (chance() * deviation) / Math.sqrt(runCounts[i]!),
      );
    }
    return shot;
  };
}

/** How far a setting differs from run to run, apart from what all settings of a run have in common, such as the temperature. */
function scatterOf(points: Points, byRun: readonly Points[], measured: readonly Measured[]) {
  const inAll = points.filter((point) => byRun.every((run) => at(run, point)));
  const differences = measured.length * (byRun.length - 1) * (inAll.length - 1);
  if (differences < 1) return null;
  let squares = 0;
  for (const each of measured) {
    const runs = byRun.map((run) => inAll.map((point) => meanAt(at(run, point), each)));
    const ofRuns = runs.map(meanOf);
    const ofPoints = inAll.map((_, i) => meanOf(runs.map((run) => run[i]!)));
    const ofAll = meanOf(ofRuns);
    for (const [run, values] of runs.entries()) {
      for (const [i, value] of values.entries()) {
        squares += (value - ofRuns[run]! - ofPoints[i]! + ofAll) ** 2;
      }
    }
  }
  return { deviation: Math.sqrt(squares / differences), differences };
}

/** The mean velocity of a few shots differs by their own scatter alone. */
function scatterOfShots(points: Points) {
  const samples = points.flatMap(({ curatedVelocity: { n, sampleStandardDeviation: deviation } }) =>
    deviation === null ? [] : { n, deviation },
  );
  const differences = samples.reduce((sum, { n }) => sum + n - 1, 0);
  if (differences < 1) return null;
  const squares = samples.reduce((sum, { n, deviation }) => sum + (n - 1) * deviation ** 2, 0);
  const share = meanOf(samples.map(({ n }) => 1 / n));
  return { deviation: Math.sqrt((squares / differences) * share), differences };
}

/** What was shot once has no other scatter than around what was to be expected. */
function scatterAround(points: Points, expected: ReadonlyMap<Measured, Expected>) {
  // A line goes through any two.
  const differences = expected.size * (points.length - 2);
  if (differences < 1) return null;
  let squares = 0;
  for (const [each, expectedAt] of expected) {
    for (const point of points) squares += (meanAt(point, each) - expectedAt(point)) ** 2;
  }
  return { deviation: Math.sqrt(squares / differences), differences };
}

type Expected = (point: DevelopmentPointAnalysis) => number;

function alongLine(points: Points, measured: Measured): Expected {
  const ladder = pointsInKeyOrder(points).map(({ point, key }) => ({
    point,
    x: key,
    y: meanAt(point, measured),
  }));
  const [x, y] = [meanOf(ladder.map((each) => each.x)), meanOf(ladder.map((each) => each.y))];
  const slope = slopeThrough(ladder);
  const keys = new Map(ladder.map((each) => [each.point, each.x]));
  // What is no number has no place on the ladder, and in no window.
  return (point) => y + slope * ((keys.get(point) ?? x) - x);
}
