import { weighed } from '../../shared/units';
import { listed } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { bulletWithWeight } from '../parts/bullet-names';
import { isAboveMaximum, powderInPlan } from './known-charge';
import { chargesNear } from './numbers/charge-words';
import type { PublishedCharge } from './published/published-charges';

/**
 * "308: 44.2 gr", at a powder measure, is right for one powder of its owner and too much for another: nobody else knows which one is
 * thrown. Maxima that are far from the number are for other rounds.
 */
export function unnamedPowderQuestion(
  words: string,
  published: readonly PublishedCharge[],
  onlyWithUnit: boolean,
): Doubt | undefined {
  const above = published
    .filter(({ powder, isOtherName }) => powder && !isOtherName)
    .sort((a, b) => a.mostGrains - b.mostGrains)
    .flatMap((said) => {
      const { mostGrains, bulletWeightGrains: bulletGrains } = said;
      const near = chargesNear(words, mostGrains, { bulletGrains, onlyWithUnit, onlySure: true });
      const charge = near.find(({ grains }) => isAboveMaximum(grains, mostGrains));
      const told = `${powderInPlan(said)} (${weighed(mostGrains)} behind ${bulletWithWeight(said)})`;
      return charge ? { shown: charge.shown, told } : [];
    });
  const [first] = above;
  return first
    ? {
        message: `“${first.shown}” is written here, which is more than is published for ${listed([...new Set(above.map(({ told }) => told))])}. Is it for other rounds?`,
      }
    : undefined;
}
