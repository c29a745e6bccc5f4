import { variedText } from '../plans/point-words';
import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import { type Compared, chanceOf, isMeasuredFor } from './chance';
import { smallestGroup } from './criteria';
import { bySmallest, fasterThan } from './texts';

// Whoever compares primers asks which one is better, and whether that is more than chance. That all of them meet a limit is no answer.

/** How many times its own uncertainty a difference must be. Chance alone seldom makes it so great, also between the extremes of a few. */
const CLEARLY = 3;

export const settingsCompared = (all: Compared): string[] => [...groupsBeside(all), ...velocitiesBeside(all)];

function groupsBeside(all: Compared): string[] {
  const points = all.points.filter(isMeasuredFor('group'));
  const sizeOf = ({ curatedGroupSizeMm }: DevelopmentPointAnalysis) => curatedGroupSizeMm.mean!;
  const [smallest, next] = [...points].sort((a, b) => sizeOf(a) - sizeOf(b));
  if (!smallest || !next || sizeOf(smallest) === sizeOf(next)) return [];
  const rule = { ...all.rule, maximumAverageGroupSizeMm: Number.POSITIVE_INFINITY };
  const chance = chanceOf(
    { find: smallestGroup },
    { score: sizeOf(smallest) },
    { ...all, points, rule, rejected: new Set() },
  );
  return chance === null ? [] : [bySmallest(variedText(smallest), sizeOf(smallest), sizeOf(next), chance)];
}

function velocitiesBeside({ points }: Compared): string[] {
  const measured = points.flatMap((point) => {
    const { n, mean, sampleStandardDeviation: deviation } = point.curatedVelocity;
    return mean !== null && deviation !== null && n > 2
      ? { name: variedText(point), mean, variance: deviation ** 2 / n }
      : [];
  });
  const inOrder = measured.sort((a, b) => a.mean - b.mean);
  const [slowest, fastest] = [inOrder[0], inOrder.at(-1)];
  if (!slowest || !fastest || slowest.mean === fastest.mean) return [];
  const faster = fastest.mean - slowest.mean;
  const isClear = faster > CLEARLY * Math.sqrt(slowest.variance + fastest.variance);
  return [fasterThan(fastest.name, slowest.name, faster, isClear)];
}
