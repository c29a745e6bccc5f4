import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { withLot } from '../../records/charges/names/words-of-name';
import { roundTo } from '../../shared/numbers';
import { counted, listed } from '../../shared/words';
import { areShotAlike, shotsPerGroup } from '../model/analysis/comparable';
import { growthOfGroup } from '../model/analysis/group-shots';
import { distanceOf } from '../model/analysis/input';
import { runsWithEvidence } from '../model/analysis/run-evidence';
import { isAtMost } from '../model/analysis/strategy';
import type { ToldPoint } from '../model/analysis/told-velocities';
import { roundCharges, roundName } from '../model/plans/round-charge';
import type {
  DevelopmentAnalysisRule,
  DevelopmentRevision,
  DevelopmentStep,
} from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { ChosenRounds } from './chosen-rounds';

// Whoever confirms a load came for an answer. The rule alone is silent for most of the way there.

interface Confirmation {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
  /** By what the plan judges it now. */
  rule: DevelopmentAnalysisRule;
  /** Those that were analysed. */
  runs: readonly DevelopmentRun[];
  points: readonly ToldPoint[];
  /** What was known of the rounds of a test point when they were chosen in another step. */
  chosenAt: (testPointId: string) => ChosenRounds | undefined;
}

type Figures = Pick<ToldPoint, 'curatedGroupSizeMm' | 'curatedVelocity'>;

const mm = (size: number | null): string => `${roundTo(size ?? 0, 1)} mm`;

/** Groups that were shot at different distances compare as angles only: "48 mm or 0.55 MOA at 300 m". */
const sizeAt = (sizeMm: number | null, distanceM: number | null): string =>
  distanceM
    ? `${mm(sizeMm)} or ${roundTo((sizeMm ?? 0) / 1000 / distanceM / RADIANS_PER_MOA, 2)} MOA at ${distanceM} m`
    : mm(sizeMm);

function figuresOf(
  { curatedGroupSizeMm: groups, curatedVelocity: velocity }: Figures,
  distanceM: number | null,
): string {
  const size = sizeAt(groups.mean, distanceM);
  const sizes = groups.n === 1 ? `a group of ${size}` : `groups averaging ${size}`;
  return listed([
    ...(groups.n > 0 ? [sizes] : []),
    ...(velocity.mean === null ? [] : [`${roundTo(velocity.mean, 1)} fps`]),
  ]);
}

/** What the rule can't do without, whatever is shot. */
function missingForAll({ rule, runs }: Confirmation): string {
  if (rule.strategy !== 'confirmation_repeatability') {
    return 'No rule for confirmations judges this step, so the answer is yours. For one, choose CONFIRMATION REPEATABILITY as its rule in the plan: what you have shot still counts.';
  }
  const limits = [
    ...(rule.maximumAverageGroupSizeMm === null ? ['“Maximum group mean”'] : []),
    ...(rule.maximumGroupMeanSpreadMm === null ? ['“Maximum run-to-run spread”'] : []),
  ];
  return [
    limits.length > 0 &&
      `Nothing can meet the rule of this step before you enter ${listed(limits)} in the plan.`,
    missingRuns(rule, runsWithEvidence(runs, 'group')),
  ]
    .filter(Boolean)
    .join(' ');
}

function missingRuns(rule: DevelopmentAnalysisRule, shot: readonly DevelopmentRun[]): string {
  if (shot.length === 0) return 'The rule judges groups, and no group size counts here.';
  const isRepeated = !rule.requireExactRepeat || shot.some((run) => run.executionKind === 'exact_repeat');
  const needed = Math.max(rule.minimumCompatibleRuns, isRepeated ? 0 : 2);
  return shot.length < needed || !isRepeated
    ? `The rule compares ${counted(needed, 'run')}, and ${counted(shot.length, 'run')} counted here. Press REPEAT TEST on NEXT DECISION, and shoot it once more.`
    : '';
}

/** How the groups of one point stand to the rule. */
function verdictOn(
  { curatedGroupSizeMm: groups, rawGroupSizeMm: raw }: ToldPoint,
  rule: DevelopmentAnalysisRule,
) {
  const { minimumGroupSamplesPerPoint: needed, maximumAverageGroupSizeMm, maximumGroupMeanSpreadMm } = rule;
  if (Math.min(groups.n, raw.n) < needed) {
    return `Not confirmed yet: it takes ${counted(needed, 'group')}, and there are ${groups.n}.`;
  }
  const failed = [groups, raw].flatMap(({ mean, extremeSpread }) => [
    ...(isAtMost(mean, maximumAverageGroupSizeMm)
      ? []
      : [`the groups are ${mm(mean)} on average, and the rule allows ${mm(maximumAverageGroupSizeMm)}`]),
    ...(isAtMost(extremeSpread, maximumGroupMeanSpreadMm)
      ? []
      : [`they differ by ${mm(extremeSpread)}, and the rule allows ${mm(maximumGroupMeanSpreadMm)}`]),
  ]);
  return failed[0] ? `Not confirmed: ${failed[0]}.` : 'Confirmed, as your rule asks.';
}

/** Nobody compares with a velocity that was mistyped. */
function textBefore({ analysed, byNow, distanceM, isOfFormerBarrel, otherLot }: ChosenRounds): string {
  const figures = figuresOf(byNow, distanceM);
  if (figures === '') return '';
  const shotWith = [
    ...(isOfFormerBarrel ? [', with a former barrel'] : []),
    ...(otherLot ? [`, with ${withLot('powder', otherLot)}`] : []),
  ].join('');
  return figures === figuresOf(analysed, distanceM)
    ? `When you chose it${shotWith}: ${figures}.`
    : `Before that${shotWith}: ${figures}, as corrected since you chose it.`;
}

/** Of rounds whose scatter nobody wrote down. */
const USUAL_SD_FPS = 10;

/** Shots alone differ by so many standard errors in one test of twenty. */
const BEYOND_CHANCE = 2;

/** The same charge of a faster lot is as much as more powder of the former one: the ladder was shot with that. */
function fasterLotText(
  { otherLot, lot, isOfFormerBarrel, byNow: { curatedVelocity: before } }: ChosenRounds,
  { curatedVelocity: now }: Figures,
): string {
  if (!otherLot || !lot || isOfFormerBarrel || before.mean === null || now.mean === null) return '';
  const [ofBefore, ofNow] = [before, now].map(
    ({ n, sampleStandardDeviation }) => (sampleStandardDeviation ?? USUAL_SD_FPS) ** 2 / (n ?? 1),
  );
  const faster = now.mean - before.mean;
  return faster > BEYOND_CHANCE * Math.sqrt(ofBefore! + ofNow!)
    ? `With the same charge, ${withLot('powder', lot)} is ${roundTo(faster, 1)} fps faster than ${withLot('powder', otherLot)}. More powder would do the same, and raise the pressure. So no charge that was tested with the former lot is tested with this one: work up again from the start charge.`
    : '';
}

/** Ten shots make a larger group than five of the same rounds, and what is larger still has another reason. */
function otherCountText(
  { shotsPerGroup: then, byNow: { curatedGroupSizeMm: groups }, distanceM }: ChosenRounds,
  now: number | null,
): string {
  if (groups.mean === null || then === null || now === null || areShotAlike(then, now)) return '';
  const [before, here] = [then, now].map((shots) => counted(roundTo(shots, 1), 'shot'));
  const told = `That was with ${before} in a group, and this is with ${here}`;
  // A single hole has no size to go by.
  if (Math.min(then, now) < 2) return `${told}.`;
  return `${told}: by that alone it would be ${sizeAt(groups.mean * growthOfGroup(then, now), distanceM)}.`;
}

/** What the shots of a confirmation say, and what is missing for an answer. */
export function confirmationAnswer(confirmation: Confirmation): string[] {
  const { revision, step, rule, runs, points, chosenAt } = confirmation;
  const rounds = roundCharges(revision, step);
  const missing = missingForAll(confirmation);
  const told = points.flatMap((point) => {
    const round = rounds.find((each) => each.point.id === point.testPointId);
    const figures = figuresOf(point, distanceOf(runsWithEvidence(runs, 'group')));
    if (!round || figures === '') return [];
    const chosen = chosenAt(point.testPointId);
    return [
      `${roundName(round)}: ${figures}.`,
      chosen && textBefore(chosen),
      chosen && fasterLotText(chosen, point),
      chosen &&
        point.curatedGroupSizeMm.n > 0 &&
        otherCountText(chosen, shotsPerGroup(runs, point.testPointId)),
      missing === '' && verdictOn(point, rule),
    ]
      .filter(Boolean)
      .join(' ');
  });
  return [...told, ...(missing ? [missing] : [])];
}
