/*
 * Puts what an analysis found, or why it found nothing, into the sentences that the owner reads. A
 * Pattern from a strategy gets its title and finding from the table of candidate texts, under the
 * kind of the candidate, and the same entry holds the warning for when there is none. The other
 * texts tell how settings compare, how much of it may be chance, and which results were left out
 * and why. The functions only build strings from what they are handed: whether a sentence applies
 * is mostly decided by the caller, and figures are rounded here for reading only.
 */
import { grouped } from '../../../shared/grouped';
import { counted, listed, spaced } from '../../../shared/words';
import { variedText } from '../plans/point-words';
import type { HeldInstead } from '../plans/round-charge';
import type {
  AcceptedLoad,
  DevelopmentCandidateKind,
  DevelopmentPointAnalysis,
} from '../records/outcome-types';
import type { DevelopmentStepKind } from '../records/plan-types';
import type { DevelopmentPointResult } from '../records/run-types';
import { heldInsteadText } from '../runs/held-charge';
import type { NotCounted } from './counted-together';
import { cyclesText } from './function-cycles';
import { roundDevelopmentMetric } from './numeric-summary';
import { holdsResult } from './run-evidence';
import type { Pattern } from './strategy';

// What an analysis tells the owner. It never calls anything safe, and it never chooses.

interface CandidateTexts {
  /**
   * The kind of step is handed over as well because one kind of candidate, the confirmation
   * result, serves two kinds of steps and is titled differently for each.
   */
  title(pattern: Pattern, stepKind: DevelopmentStepKind): string;
  finding(pattern: Pattern): string;
  /** The warning when nothing was found. */
  none: string;
}

/**
 * Takes the subject first and gives back the title function, so that the window kinds share one
 * form. It needs a pattern with a centre: without one there is no label to end the title with.
 */
const centred =
  (subject: string) =>
  ({ centre }: Pattern) =>
    `${subject} ${centre?.label}`;

/**
 * A point without a mean counts as infinitely large, so it sorts behind the measured ones and is
 * never told as the smallest.
 */
const sizeAt = ({ curatedGroupSizeMm }: DevelopmentPointAnalysis): number =>
  curatedGroupSizeMm.mean ?? Number.POSITIVE_INFINITY;

/** Whoever reads of the centre takes it for the one that shot best. */
function smallestBeside(
  points: readonly DevelopmentPointAnalysis[],
  centre: DevelopmentPointAnalysis | null,
): string[] {
  // Sorted as a copy, because the points belong to the pattern and their order is that of the
  // window.
  const [smallest] = [...points].sort((a, b) => sizeAt(a) - sizeAt(b));
  // Strictly smaller, so a tie with the centre says nothing. With means of 13, 12 and 14 the
  // centre is the smallest and no sentence is added; with 12, 13 and 14 the first point is named.
  return smallest && centre && sizeAt(smallest) < sizeAt(centre)
    ? [`Of these, ${smallest.label} had the smallest groups on average, not the centre.`]
    : [];
}

/** Every candidate that an analysis can find. */
export const CANDIDATE_TEXTS: Record<Exclude<DevelopmentCandidateKind, 'manual_review'>, CandidateTexts> = {
  velocity_window: {
    title: centred('Velocity candidate centred on'),
    // The score is cut to two places here, so 2.8083 reads 2.81, and a level such as
    // repeated_pattern is written with a space.
    finding: ({ points, score, evidenceLevel }) =>
      `${points.length} adjacent tested settings met the user's persisted velocity-spread, point-SD, sample, and repeat thresholds (score ${roundDevelopmentMetric(score, 2)}). Evidence: ${spaced(evidenceLevel)}, and no pressure or safety determination.`,
    none: 'No raw-and-curated velocity window met every persisted threshold. Exclusions cannot create or move a candidate.',
  },
  seating_window: {
    title: centred('Seating candidate centred on'),
    // The remark about the smallest groups is an array of one sentence or none, so that joining
    // leaves no stray space when there is nothing to remark.
    finding: ({ points, centre }) =>
      [
        `This adjacent ${points.length}-setting window met the user's persisted group-size, consistency, sample, and repeat thresholds. The centre is a tested candidate, not a guarantee of accuracy.`,
        ...smallestBeside(points, centre),
      ].join(' '),
    none: 'No raw-and-curated seating window met every persisted threshold. Exclusions cannot create or move a candidate.',
  },
  group_precision: {
    // Both extras are optional in a pattern: without them the title is just the smallest recorded
    // average and its label.
    title: ({ centre, passedOver = [], asGroupsOf }) => {
      // A common number of shots goes first, even if settings were passed over, because the
      // averages were then not compared as recorded. Otherwise the word "recorded" is only used
      // when nothing was passed over: with a smaller setting left out, the named one is merely the
      // smallest of those compared.
      const smallest = asGroupsOf
        ? `Smallest group average, all counted as groups of ${asGroupsOf} shots`
        : `Smallest ${passedOver.length === 0 ? 'recorded group average' : 'group average of those compared'}`;
      const left = passedOver.map(({ label, why }) => `${label} (${why})`).join(', ');
      // The second sentence only follows if something was passed over. With B passed over for A it
      // reads "Smallest group average of those compared: A. Smaller, but left out: B (you rejected
      // it)".
      return `${smallest}: ${centre?.label}${left && `. Smaller, but left out: ${left}`}`;
    },
    finding: () =>
      "This tested setting met the user's persisted group-mean, sample, and repeat thresholds. It remains a confirmation candidate, not proof of inherent accuracy.",
    none: 'No setting met the persisted group-precision, sample, and repeat thresholds in both raw and curated evidence.',
  },
  ocw_window: {
    title: centred('OCW centroid window centred on'),
    finding: ({ points }) =>
      `${points.length} adjacent group centroids met the user's persisted maximum separation and sample criteria in both raw and curated evidence. This is an exploratory common-impact pattern requiring independent confirmation.`,
    none: 'No adjacent OCW group-centroid window met the persisted separation, group, sample, and repeat criteria in both raw and curated evidence.',
  },
  audette_window: {
    title: centred('Audette vertical cluster centred on'),
    finding: ({ points }) =>
      `${points.length} adjacent common-POA impacts met the user's persisted vertical-spread and sample criteria in raw and curated evidence. A one-shot ladder is only an exploratory screen and must be confirmed with grouped independent samples.`,
    none: 'No adjacent Audette common-POA vertical cluster met the persisted impact-count, vertical-spread, and repeat criteria in both raw and curated evidence.',
  },
  function_pass: {
    title: () => 'Configurations meeting the function criterion',
    // Here the points aren't neighbours but all configurations that passed, which may be a single
    // one.
    finding: ({ points }) =>
      `${points.length} tested configuration(s) met the user's persisted cycle-count and pass-rate criteria. Every failure remains visible; this result does not certify ammunition or firearm safety.`,
    none: 'No configuration met the persisted feed/function attempt and pass-rate criteria. Failures remain included; no automatic outlier filtering is applied.',
  },
  categorical_comparison: {
    title: () => 'Component strata meeting the configured criterion',
    finding: () =>
      "These explicitly labelled component/lot strata met the user's persisted group, sample, and repeat criteria in raw and curated evidence. They remain separate configurations and are not silently pooled.",
    none: 'No component/lot stratum met the persisted group, sample, and repeat criteria in both raw and curated evidence.',
  },
  temperature_trend: {
    title: () => 'Recorded temperature trend met the configured criterion',
    // The slope is optional in a pattern, so a strategy of this kind has to fill it in. It is told
    // with its sign, while the limit is for its absolute value.
    finding: ({ slopeFpsPerC }) =>
      `The fitted velocity change across the tested temperatures was ${roundDevelopmentMetric(slopeFpsPerC, 3)} fps/°C and met the user's persisted absolute-slope and sample criteria in raw and curated evidence. This does not establish pressure behaviour outside the observed range.`,
    none: 'The recorded temperature series did not meet the persisted sample, repeat, and absolute velocity-slope criterion in both raw and curated evidence.',
  },
  confirmation_result: {
    // The pattern plays no part: only the kind of step decides between the two words.
    title: (_, stepKind) =>
      `${stepKind === 'large_sample' ? 'Large-sample' : 'Confirmation'} configurations meeting repeatability criteria`,
    finding: () =>
      "These tested configurations met the user's persisted group mean, run-to-run spread, sample, and exact-repeat criteria in raw and curated evidence. This confirms only the recorded repeatability criterion.",
    none: 'No confirmation configuration met every persisted sample, exact-repeat, group-mean, and run-to-run spread criterion in both raw and curated evidence.',
  },
  matrix_cell: {
    title: () => 'Matrix cells meeting the configured criterion',
    finding: () =>
      "These explicitly labelled matrix cells met the user's persisted group, sample, and repeat criteria in raw and curated evidence. A cell result alone does not establish a factor interaction.",
    none: 'No matrix cell met every persisted group, sample, and repeat criterion in both raw and curated evidence.',
  },
};

/**
 * Fixed texts without figures of their own. Where one states a number, as "fewer than three", the
 * condition under which it is shown has to use the same number.
 */
export const WARNINGS = {
  always:
    'This analysis cannot determine chamber pressure, safe charge weight, or compliance with published load data.',
  manualStep:
    'This step is configured for descriptive/manual interpretation; no automatic candidate rule was run.',
  matrix:
    'Matrix cell comparisons do not estimate factor interactions unless the user supplies an explicitly replicated factorial design; review cells and interactions separately.',
  noVelocity: 'No shot-level or summary chronograph evidence is available for this selection.',
  noGroupSize: 'No group-size evidence is available for this selection.',
  unknownDistance:
    'Nobody has entered how far away these runs were shot. Their groups only belong together if that was the same: enter it at the top of the results of each run.',
  noFunctionCycle: 'No structured feed/function cycle observations are available for this selection.',
  fewVelocities:
    'Some settings have fewer than three velocity observations; apparent flat regions are exploratory.',
  exclusions:
    'Curated results contain user exclusions. Raw values remain preserved and candidate sensitivity is shown.',
};

export function noModuleFor(kind: DevelopmentStepKind): string {
  return `${spaced(kind)} has no compatible configured Android candidate module. Results remain descriptive and inconclusive.`;
}

/**
 * Names each point by what was varied in it. The sentences built on this need at least one point,
 * or they would name nothing.
 */
const labelsOf = (points: readonly DevelopmentPointAnalysis[]): string => points.map(variedText).join(', ');

export const notShotAlike = (points: readonly DevelopmentPointAnalysis[]): string =>
  `Not compared: ${labelsOf(points)}. A group of fewer shots than the others is smaller by that alone.`;

/** Told with what was compared: the figures stay as they were recorded. */
export function comparedAsAlike(points: readonly DevelopmentPointAnalysis[], shots: number): string {
  // A point without a mean is dropped from the list instead of being shown without a figure.
  const sizes = points.flatMap((point) => {
    const { mean } = point.curatedGroupSizeMm;
    return mean === null ? [] : `${variedText(point)} ${roundDevelopmentMetric(mean, 1)} mm`;
  });
  return `More shots make a larger group by that alone, so the averages are compared as those of groups of ${shots} shots: ${sizes.join(', ')}.`;
}

/**
 * The size was typed in and not worked out from the shots, so taking shots back doesn't correct
 * it; only the owner can tell.
 */
export const groupWithoutShots = (points: readonly DevelopmentPointAnalysis[]): string =>
  `A group size of ${labelsOf(points)} was entered with shots that were taken back since. See in the results whether it is still right.`;

/**
 * Each point is followed by its own count of cycles in brackets, so it should be handed only the
 * points where a cycle failed.
 */
export const failedCycles = (points: readonly DevelopmentPointAnalysis[]): string =>
  `Not every cycle passed: ${points.map((point) => `${variedText(point)} (${cyclesText(point)})`).join(', ')}.`;

/**
 * Asks for nothing but a label, so the caller needs no complete analysis of the point.
 */
export const disagreeing = ({ label }: Pick<DevelopmentPointAnalysis, 'label'>): string =>
  `The runs disagree: one of them alone was best at ${label}.`;

export const MAY_BE_CHANCE = 'It may be chance.';

/** How often nothing special shows as much. */
export const byChance = (best: 'flattest' | 'smallest', of100: number): string =>
  `${
    best === 'flattest'
      ? 'With this scatter, a straight line without any flat place shows one as flat'
      : 'Of as many settings that shoot alike, one does as well'
  } in ${of100 || 'none'} of 100 tests.`;

/**
 * Unlike in byChance, the chance is that between two settings, the named one and the next, and not
 * among as many as were compared.
 */
export const nextMayBeAsGood = (next: DevelopmentPointAnalysis, of100: number): string =>
  `${variedText(next)} may be as good: of two that shoot alike, one is as far ahead in ${of100} of 100 tests.`;

/** Which of several settings shot best, and whether that says anything. */
export function bySmallest(name: string, sizeMm: number, nextMm: number, of100: number): string {
  // Rounded only now, after the comparison: 12.01 and 12.04 differ, so they are told, yet both
  // read as 12 mm.
  const [size, next] = [sizeMm, nextMm].map((mm) => roundDevelopmentMetric(mm, 1));
  // The next size is given so that the reader sees how small the lead is, and the chance after it
  // says what that lead is worth.
  return `Smallest groups: ${name}, ${size} mm on average, and the next ${next} mm. ${byChance('smallest', of100)}`;
}

/**
 * The caller subtracts the slower mean from the faster one, so the figure is positive, and settles
 * beforehand whether it is clear. For means of 2700 and 2720 with variances of 4 and 5, three
 * times √9 is 9, and 20 is more than that.
 */
export const fasterThan = (fastest: string, slowest: string, fps: number, isClear: boolean): string =>
  `${fastest} is ${roundDevelopmentMetric(fps, 1)} fps faster than ${slowest}: ${isClear ? 'that is more than chance.' : 'that may be chance.'}`;

/** Why a setting with smaller groups isn't the one that is named. */
export const PASSED_OVER = {
  // Takes the number of shots of each group and needs at least one. If all are alike, as with 3
  // and 3, one count is enough; if they differ, as with 3 and 4, the sizes are listed, because a
  // single number would be wrong for some of the groups.
  shots: (ofGroups: readonly number[]) =>
    new Set(ofGroups).size === 1
      ? `only ${counted(ofGroups[0]!, 'shot')}`
      : `groups of only ${listed(ofGroups.map(String))} shots`,
  // Like the other reasons, a fragment without a full stop, which fits into the brackets behind a
  // label.
  runs: (runs: number) => `only ${counted(runs, 'run')}`,
  groups: (groups: number) => `only ${counted(groups, 'group')}`,
  rejected: 'you rejected it',
  exclusions: 'larger with what you left out',
};

/**
 * The number is what the rule requires, not what was shot, so the owner can see when the
 * comparison will begin.
 */
export const tooFewRunsAt = (points: readonly DevelopmentPointAnalysis[], minimumRuns: number): string =>
  `Not compared yet: ${labelsOf(points)}. The rule requires groups of ${minimumRuns} runs, and there are fewer.`;

/**
 * A result carries its test point's fields under longer names. Renaming them lets variedText word
 * a result just as it words a point of the analysis, so the owner meets the same name in both.
 */
const variedAtResult = (result: DevelopmentPointResult): string =>
  variedText({
    label: result.testPointLabel,
    value: result.testPointValue,
    quantity: result.testPointQuantity,
    unit: result.testPointUnit,
  });

/** "“Charge ladder - run 1”", or the points of a run that was shot with two. */
function resultsText(leftOut: readonly NotCounted[]): string {
  // Grouped by the run itself and not by its label, and told once for each run, however many of
  // its points were left out.
  const byRun = [...grouped(leftOut, ({ run }) => run)];
  return listed(
    byRun.map(([run, left]) => {
      // Test points of which nothing came don't count: if two of three were shot and both are left
      // out, the run is named alone. If only one is, that point is named before the run. This
      // relies on each result being in the list once at most, and on it holding something. As the
      // list is already narrowed to one reason, a run left out for two different reasons is named
      // with its points both times.
      const isWhole = run.results.filter(holdsResult).length === left.length;
      const points = left.map(({ result }) => variedAtResult(result)).join(', ');
      return `${isWhole ? '' : `${points} of `}“${run.label}”`;
    }),
  );
}

/** Of a test point whose rounds were found to hold another charge or powder. */
export function neverShot(
  { powderCharge, powder }: Pick<AcceptedLoad['recipe'], 'powderCharge' | 'powder'>,
  held: HeldInstead,
): string {
  // The planned side takes isOtherPowder from what was held, so both halves of the sentence are
  // worded under the same condition.
  const planned = heldInsteadText({
    charge: powderCharge,
    powder: powder.label,
    isOtherPowder: held.isOtherPowder,
  });
  const other = heldInsteadText(held);
  return `Nothing was shot with ${planned} here: these rounds held ${other}. To make that a load, plan it as a test point of its own: there it is held to what is published.`;
}

/** In a candidate's headline, and in a sentence of its own. */
const REASONS: [isIt: (left: NotCounted) => boolean, short: string, sentence: string][] = [
  [
    ({ why, isCertain }) => why === 'barrel' && isCertain,
    'another barrel',
    'The rifle had another barrel then.',
  ],
  [
    ({ why, isCertain }) => why === 'barrel' && !isCertain,
    'perhaps another barrel',
    'Perhaps the rifle had another barrel then: enter “Date shot” in the run.',
  ],
  [
    ({ why }) => why === 'powder',
    'another powder',
    'These rounds held another powder than planned. To compare them, plan a test with that powder.',
  ],
  [
    ({ why }) => why === 'charge',
    'another powder charge',
    'These rounds held another powder charge than planned. If the plan has a test point with that, move their shots there.',
  ],
  [
    ({ why }) => why === 'lot',
    'another powder lot',
    'That was powder of another lot, which gives another velocity with the same charge.',
  ],
];

/**
 * Goes through the reasons and not the results, so the texts come in the order of the table above,
 * one for each reason that occurs. The conditions there exclude each other, which keeps a result
 * from being told twice; a new kind of reason needs a row there, or its results are passed over in
 * silence.
 */
const byReason = (
  leftOut: readonly NotCounted[],
  tell: (results: string, short: string, sentence: string) => string,
): string[] =>
  REASONS.flatMap(([isIt, short, sentence]) => {
    const left = leftOut.filter(isIt);
    // The empty array makes flatMap drop a reason that no result has.
    return left.length > 0 ? tell(resultsText(left), short, sentence) : [];
  });

/** What a candidate's headline says it passes over. */
export const notCounted = (leftOut: readonly NotCounted[]): string[] =>
  byReason(leftOut, (results, short) => `Not counted: ${results} (${short})`);

/**
 * The long form, with a sentence that explains: "Not counted with the rest: “Run 1”. The rifle had
 * another barrel then." The headline would say "Not counted: “Run 1” (another barrel)" of the same
 * result.
 */
export const notCountedWithRest = (leftOut: readonly NotCounted[]): string[] =>
  byReason(leftOut, (results, _, sentence) => `Not counted with the rest: ${results}. ${sentence}`);
