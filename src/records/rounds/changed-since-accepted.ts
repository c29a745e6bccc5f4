/*
 * Compares a load with the recipe kept when it was accepted, and returns one sentence on the
 * tested round, or an empty text where nothing relevant differs. Names are compared without lots,
 * the charge in grains; the sentence gives the tested values as they were entered.
 */
import { membersOf, textOf } from '../../shared/stored-values';
import { inGrains } from '../../shared/units';
import { listed } from '../../shared/words';
import { withoutLot } from '../charges/names/words-of-name';
import { isOnePart, partNamesOf } from '../parts/part-names';
import { isSurelyCalled } from '../parts/surely-called';
import type { LoadProfile } from '../record-types';

/** Whoever reads "accepted" must not take an edited recipe for the one that was tested. */
export function changedSinceAccepted(load: LoadProfile): string {
  const { recipe, bulletWeightGrains: testedWeight } = load.acceptedLoadProvenance ?? {};
  const tested = membersOf(recipe);
  const labelOf = (part: 'powder' | 'primer' | 'brass') => textOf(membersOf(tested[part]).label);
  // The next lot is the same part, and brass that was fired once more the same brass.
  const partNames = partNamesOf(load).map((names) => names.map(withoutLot));
  const isOther = (part: 'powder' | 'primer' | 'brass') => {
    const [before, now] = [labelOf(part), load[part]].map(withoutLot) as [string, string];
    // A part without a tested label can't be told to differ, so it counts as the same.
    return (
      before !== '' && !isOnePart({ ...load, partNames }, before, now) && !isSurelyCalled(part, before, now)
    );
  };
  const { canonicalDecimal, enteredText, unit } = membersOf(tested.powderCharge);
  const grains = inGrains(Number(canonicalDecimal), textOf(unit));
  // The tolerance absorbs rounding from converting units: 41.2 against 41.4 gr is 0.2 off and
  // counts as another charge.
  const isOtherCharge = Math.abs(grains - load.powderChargeGrains) > 0.0005;
  const others = [
    testedWeight && testedWeight !== load.bulletWeightGrains ? `a bullet of ${testedWeight} gr` : '',
    ...(['primer', 'brass'] as const).map((part) => (isOther(part) ? `${part} ${labelOf(part)}` : '')),
  ].filter(Boolean);
  // Powder is asked about here and not among the others, because the charge text below names it in
  // any case, even where only the primer changed.
  if (!isOtherCharge && !isOther('powder') && others.length === 0) return '';
  const charge = [enteredText, unit, labelOf('powder')].map(textOf).filter(Boolean).join(' ');
  return `Not the load that was tested and accepted any more: that had ${listed([charge, ...others])}.`;
}
