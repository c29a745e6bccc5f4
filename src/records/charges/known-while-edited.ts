import { textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { isOtherWeight, mayBeTwoBullets, weighedBullet } from '../parts/bullet-names';
import { isAmong } from '../parts/part-names';
import { type KnownCharge, knownCharge, otherPartNamesOf, type Recipe } from './known-charge';
import { powderKinship } from './names/powder-names';
import type { PublishedCharge } from './published/published-charges';

/** What the charge of a load is held to while somebody changes it: what was worked up with another powder or bullet says nothing of this one. */
export function knownWhileEdited(
  load: Recipe,
  stored: Recipe | undefined,
  publishedCharges: readonly PublishedCharge[],
): KnownCharge {
  const grains = stored?.powderChargeGrains;
  const knownWith = (comparedWith?: string) => knownCharge({ ...load, comparedWith }, publishedCharges);
  if (!stored || !grains) return { ...knownWith(), ofLoad: 0 };
  const isRenamed = (part: 'powder' | 'bullet') =>
    isAmong(otherPartNamesOf(stored, part, publishedCharges), textOf(load[part]));
  const isSamePowder = powderKinship(load.powder, stored.powder) === 'same' || isRenamed('powder');
  const isSame =
    isSamePowder &&
    (bareName(textOf(load.bullet)) === bareName(textOf(stored.bullet)) || isRenamed('bullet'));
  const ofOther = isSamePowder
    ? chargeOfOther(load, stored, grains)
    : ({ part: 'powder', name: stored.powder, grains } as const);
  return {
    // What was compared was the charge of that other part, too.
    ...knownWith(ofOther ? undefined : stored.comparedWith),
    ofLoad: isSame ? grains : 0,
    ofOther,
  };
}

/** A charge of the same powder that may be too much by now. */
function chargeOfOther(load: Recipe, stored: Recipe, grains: number): KnownCharge['ofOther'] {
  const isHeavier = load.bulletWeightGrains > stored.bulletWeightGrains;
  if (isOtherWeight(load, stored) ? isHeavier : mayBeTwoBullets(load, stored)) {
    return { part: 'bullet', name: weighedBullet(stored), grains };
  }
  const isOtherCartridge = stored.cartridge && !isSameCartridge(load.cartridge, stored.cartridge);
  return isOtherCartridge ? { part: 'cartridge', name: stored.cartridge, grains } : undefined;
}
