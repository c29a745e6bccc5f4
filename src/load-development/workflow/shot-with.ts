import { enteredTime, isThisOf } from '../../records/rifle/barrel';
import { dayText } from '../../shared/times';
import { countedTogether, type KnownOfRounds } from '../model/analysis/counted-together';
import { notCountedWithRest } from '../model/analysis/texts';
import type { DevelopmentAnalysis } from '../model/records/outcome-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';

/** What there is to say of the barrel that runs were shot with; nothing where it is the one that their rifle has now. */
export function shotWithText(
  runs: readonly DevelopmentRun[],
  snapshot: KnownOfRounds & Pick<LoadDevelopmentSnapshot, 'dispositions'>,
): string[] {
  const { barrels, leftOut } = countedTogether(runs, snapshot);
  const others = notCountedWithRest(leftOut);
  const former = barrels.filter((barrel) => barrel !== null).at(-1);
  if (!former) return others;
  const until = dayText(enteredTime(former));
  return [
    isThisOf(barrels) === null
      ? `The barrel was changed on ${until}, and nobody has said whether this was shot before. Enter “Date shot” in the run: until then, no load gets this velocity.`
      : `Shot with a former barrel, which was on until ${until}. The one that the rifle has now has another velocity and other groups.`,
    ...others,
  ];
}

/** An analysis for paper and tables, which say whose figures they tell among its warnings. */
export function withBarrelTold(
  analysis: DevelopmentAnalysis,
  snapshot: Parameters<typeof shotWithText>[1] & Pick<LoadDevelopmentSnapshot, 'runs'>,
): DevelopmentAnalysis {
  const { selectedRunIds, warnings } = analysis;
  const told = shotWithText(
    snapshot.runs.filter(({ id }) => selectedRunIds.includes(id)),
    snapshot,
  ).filter((text) => !warnings.includes(text));
  return told.length > 0 ? { ...analysis, warnings: [...told, ...warnings] } : analysis;
}
