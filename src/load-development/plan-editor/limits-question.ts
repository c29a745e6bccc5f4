import type { Question } from '../../core/asking';
import { mayBeSamePowder } from '../../records/powder-names';
import { isSamePowder, powderText } from '../model/plans/powder';
import { limitsText, publishedIn } from '../model/plans/published-limits';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { canonicalDecimalCompare } from '../model/values/decimals';
import { developmentQuantityLabel, isSameUnit } from '../model/values/quantity';
import type { RevisionContent } from './editing-state';

/** Limits are published for one powder. Another one takes them over only when the owner says so. */
export function limitsQuestion(
  { fixedRecipe: before, safetyEnvelope: known }: DevelopmentRevision,
  { fixedRecipe, safetyEnvelope }: RevisionContent,
): Question | null {
  const maximum = safetyEnvelope.publishedMaxCharge?.canonicalDecimal;
  const isKept = maximum !== undefined && maximum === known.publishedMaxCharge?.canonicalDecimal;
  if (!isKept || !fixedRecipe.powderName.trim() || isSamePowder(before, fixedRecipe)) return null;
  const powder = powderText(fixedRecipe);
  const origin = before.powderName.trim() ? `for ${powderText(before)}` : 'before a powder was named';
  return {
    title: `Do the limits hold for ${powder}?`,
    message: `The limits ${limitsText(safetyEnvelope)} were entered ${origin}. Every powder has published limits of its own: look them up for ${powder}.`,
    confirm: 'THEY HOLD',
    cancel: 'CHANGE THEM',
    // Pressed out of habit, it would let charges of another powder through.
    isDestructive: true,
  };
}

/**
 * Published maxima are copied by hand: 45.1 for 41.5 would let every charge through. `others` are the plans for this rifle and
 * projectile as they stand now.
 */
export function maximumQuestion(
  before: DevelopmentRevision,
  content: RevisionContent,
  others: readonly Pick<DevelopmentRevision, 'title' | 'fixedRecipe' | 'safetyEnvelope' | 'steps'>[],
): Question | null {
  const known = publishedIn(before);
  const told = others.flatMap((other) => publishedIn(other).map((said) => ({ ...said, title: other.title })));
  for (const { powder, limits } of publishedIn(content)) {
    const maximum = limits.publishedMaxCharge;
    if (!maximum) continue;
    const ofSame = <Said extends (typeof known)[number]>(said: readonly Said[]) =>
      said.filter((other) => mayBeSamePowder(powderText(other.powder), powderText(powder)));
    const comparedTo = ({ limits: { publishedMaxCharge: other } }: (typeof known)[number]) =>
      other && isSameUnit(other.unit, maximum.unit)
        ? canonicalDecimalCompare(other.canonicalDecimal, maximum.canonicalDecimal)
        : undefined;
    if (ofSame(known).some((said) => comparedTo(said) === 0)) continue;
    const lower = ofSame(told).find((said) => comparedTo(said) === -1);
    if (!lower) continue;
    const now = developmentQuantityLabel(maximum);
    return {
      title: `Is ${now} published for ${powderText(powder) || 'this powder'}?`,
      message: `“${lower.title}” gives ${developmentQuantityLabel(lower.limits.publishedMaxCharge)} as the most for ${powderText(lower.powder) || 'its powder'} behind this projectile. Compare the new maximum with its source, digit by digit${powderText(powder) ? '' : ', and name the powder'}.`,
      confirm: `${now.toUpperCase()} IS PUBLISHED`,
      cancel: 'CHANGE IT',
      isDestructive: true,
    };
  }
  return null;
}
