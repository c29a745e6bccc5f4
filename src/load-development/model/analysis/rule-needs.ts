import { counted, listed } from '../../../shared/words';
import { variedText } from '../plans/point-words';
import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentStep } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { moduleOf } from './modules';
import type { Need } from './needs';
import { evidenceMetricOf, holdsResult, runsWithEvidence } from './run-evidence';
import { noModuleFor } from './texts';

// What a rule asks for is known before anything is loaded. The plan, its runs, their paper and the analysis all tell it from here, so that
// nobody hears of it after the range.

/** What the step's rule looks at; nothing where its owner judges alone. */
export const needsOf = (step: DevelopmentStep): readonly Need[] =>
  (moduleOf(step)?.needs ?? []).filter(({ least }) => least(step.analysisRule) > 0);

const countOf = ({ one, many }: Need, count: number): string => `${count} ${count === 1 ? one : many}`;

const AN_EXACT_REPEAT = 'one of them an exact repeat';

/** How many runs it takes, shot as they are planned. */
export function runsNeeded(step: DevelopmentStep): number {
  const { analysisRule, testPoints } = step;
  const shots = Math.max(1, Math.min(...testPoints.map(({ shotsPlanned }) => shotsPlanned)));
  return Math.max(
    analysisRule.minimumCompatibleRuns,
    analysisRule.requireExactRepeat ? 2 : 1,
    ...needsOf(step).map((need) => Math.ceil(need.least(analysisRule) / (need.isOfShots ? shots : 1))),
  );
}

/** "For an answer, shoot 2 runs, one of them an exact repeat, and get from them together 3 velocities at each point." */
export function needsText(step: DevelopmentStep): string {
  const { kind, analysisRule: rule } = step;
  if (rule.strategy === 'manual_only') return '';
  if (!moduleOf(step)) return noModuleFor(kind);
  const runs = runsNeeded(step);
  const samples = needsOf(step).map((need) => countOf(need, need.least(rule)));
  const repeat = rule.requireExactRepeat ? `, ${AN_EXACT_REPEAT},` : '';
  return `For an answer, shoot ${counted(runs, 'run')}${repeat} and get from ${runs === 1 ? 'it' : 'them together'} ${listed(samples)} at each point.`;
}

/** "2 velocities at 41 gr, 42 gr" */
function missingSamples(
  need: Need,
  { analysisRule: rule, testPoints }: DevelopmentStep,
  points: readonly DevelopmentPointAnalysis[],
): string[] {
  const labelsByMissing = new Map<number, string[]>();
  for (const point of points) {
    const missing = need.least(rule) - need.had(point);
    if (missing > 0)
      labelsByMissing.set(missing, [...(labelsByMissing.get(missing) ?? []), variedText(point)]);
  }
  return [...labelsByMissing].map(
    ([missing, labels]) =>
      `${countOf(need, missing)} at ${labels.length === testPoints.length ? 'each point' : labels.join(', ')}`,
  );
}

/** What these runs still lack of it; empty when they have all. */
export function missingFor(
  step: DevelopmentStep,
  points: readonly DevelopmentPointAnalysis[],
  runs: readonly DevelopmentRun[],
): string[] {
  const { kind, analysisRule: rule } = step;
  const needs = needsOf(step);
  const isRepeat = ({ executionKind }: DevelopmentRun) => executionKind === 'exact_repeat';
  const runsBeyond = (shot: readonly DevelopmentRun[]): string[] => {
    const lacksRepeat = rule.requireExactRepeat && !shot.some(isRepeat);
    const missing = Math.max(rule.minimumCompatibleRuns - shot.length, lacksRepeat ? 1 : 0);
    if (missing === 0) return [];
    if (missing === 1 && lacksRepeat) return ['an exact repeat'];
    return [`${counted(missing, 'run')}${lacksRepeat ? `, ${AN_EXACT_REPEAT}` : ''}`];
  };
  const parts = [
    ...runsBeyond(runs.filter(({ results }) => results.some(holdsResult))),
    ...needs.flatMap((need) => missingSamples(need, step, points)),
  ];
  // All were shot, and some without what the rule looks at.
  const without = runsBeyond(runsWithEvidence(runs, evidenceMetricOf(kind)));
  const missing = parts.length > 0 ? parts : without.map((more) => `${more} with ${needs[0]!.many}`);
  return missing.length > 0 ? [`Still missing in the runs counted: ${missing.join('; ')}.`] : [];
}
