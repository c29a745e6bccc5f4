import type { LocalData } from '../../document/local-data';
import type { Doubt } from '../../ui/form/fields';
import { type Bullet, isOtherWeight, isWeightSwapped, weightsInName } from '../bullet-names';
import { bulletsOfCartridge, mayBeOfSize } from '../bullet-sizes';
import { partKind } from '../catalog/categories';
import { catalogFactNumber } from '../catalog/facts';
import { bulletWeight } from '../components';
import { isAmong, namesOf } from '../part-names';
import type { LoadProfile } from '../record-types';

type KnownBullets = {
  readonly [Part in 'loads' | 'components' | 'publishedCharges']: Readonly<LocalData[Part]>;
};
type OfLoad = Pick<LoadProfile, 'id' | 'cartridge' | 'bullet' | 'bulletWeightGrains' | 'catalogReferences'>;

/** What parts of this name weigh, as far as they aren't for another calibre, nor told of by this load alone. */
function weightsOfParts({ id, cartridge, bullet }: OfLoad, { loads, components }: KnownBullets): number[] {
  const isForThese = (partId: string) => {
    const users = loads.filter(({ componentAttachments }) =>
      componentAttachments.some(({ componentId }) => componentId === partId),
    );
    return (
      users.length === 0 ||
      users.some(
        (user) =>
          user.id !== id && mayBeOfSize(bulletsOfCartridge(user.cartridge), bulletsOfCartridge(cartridge)),
      )
    );
  };
  return components
    .filter(
      (part) =>
        !part.archivedAt &&
        partKind(part.categoryCode) === 'projectile' &&
        isAmong(namesOf(part), bullet) &&
        isForThese(part.id),
    )
    .flatMap(({ values }) => bulletWeight(values) ?? []);
}

/**
 * Why a bullet's weight looks mistyped beside what is known of a bullet of its name: a maximum that is published for 143 gr would be
 * looked for in vain with 134. Makers give one name to several weights, so each is asked about only until it is known.
 */
export function knownWeightDoubt(load: OfLoad, known: KnownBullets): Doubt | undefined {
  const { bullet, bulletWeightGrains } = load;
  if (!bullet.trim() || !bulletWeightGrains) return undefined;
  const weighing = (weight: number): Bullet => ({ bullet, bulletWeightGrains: weight });
  const isOther = (weight: number) => isOtherWeight(load, weighing(weight));
  const askedBeside = (told: string, weight: number): Doubt => ({
    message: `${told} ${weight} gr, and ${bulletWeightGrains} gr is entered here. Is it right?`,
    instead: String(weight),
  });

  const chosen = load.catalogReferences?.projectile;
  const published = chosen && catalogFactNumber({ facts: chosen.publishedFacts }, 'projectile.weight_gr');
  if (published) return isOther(published) ? askedBeside('Its maker gives', published) : undefined;

  const ofParts = weightsOfParts(load, known);
  const ofOthers = [...known.loads.filter(({ id }) => id !== load.id), ...known.publishedCharges].filter(
    (other) => isAmong([other.bullet], bullet),
  );
  const weights = [...ofParts, ...ofOthers.map((other) => other.bulletWeightGrains)];
  if (weights.some((weight) => weight > 0 && !isOther(weight))) return undefined;
  const named = weightsInName(bullet).find((weight) => isWeightSwapped(load, weighing(weight)));
  if (named) return askedBeside('Its name says', named);
  const meant = weights.find((weight) => isWeightSwapped(load, weighing(weight))) ?? ofParts[0];
  return meant ? askedBeside(`You have “${bullet.trim()}” with`, meant) : undefined;
}
