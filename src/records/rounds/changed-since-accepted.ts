import { membersOf, textOf } from '../../shared/stored-values';
import { inGrains } from '../../shared/units';
import { bareName, listed } from '../../shared/words';
import { powderKinship, withoutLot } from '../charges/names/powder-names';
import { isOnePart } from '../parts/part-names';
import type { LoadProfile } from '../record-types';

/** Whoever reads "accepted" must not take an edited recipe for the one that was tested. */
export function changedSinceAccepted(load: LoadProfile): string {
  const { recipe, bulletWeightGrains: testedWeight } = load.acceptedLoadProvenance ?? {};
  const tested = membersOf(recipe);
  const labelOf = (part: 'powder' | 'primer' | 'brass') => textOf(membersOf(tested[part]).label);
  const isOther = (part: 'powder' | 'primer' | 'brass') => {
    if (isOnePart(load, labelOf(part), load[part])) return false;
    const now = bareName(withoutLot(load[part]));
    // Brass that was fired once more is the same brass: only its name counts.
    if (part === 'brass') return !now.startsWith(bareName(labelOf(part).split(/[,;(\d]|\bfired/i, 1)[0]!));
    if (part === 'powder' && powderKinship(labelOf(part), load.powder) === 'same') return false;
    const before = bareName(withoutLot(labelOf(part)));
    return before !== '' && now !== before;
  };
  const { canonicalDecimal, enteredText, unit } = membersOf(tested.powderCharge);
  const grains = inGrains(Number(canonicalDecimal), textOf(unit));
  const isOtherCharge = Math.abs(grains - load.powderChargeGrains) > 0.0005;
  const others = [
    testedWeight && testedWeight !== load.bulletWeightGrains ? `a bullet of ${testedWeight} gr` : '',
    ...(['primer', 'brass'] as const).map((part) => (isOther(part) ? `${part} ${labelOf(part)}` : '')),
  ].filter(Boolean);
  if (!isOtherCharge && !isOther('powder') && others.length === 0) return '';
  const charge = [enteredText, unit, labelOf('powder')].map(textOf).filter(Boolean).join(' ');
  return `Not the load that was tested and accepted any more: that had ${listed([charge, ...others])}.`;
}
