import type { LocalData } from '../../document/local-data';
import type { Doubt } from '../../ui/form/fields';
import { partKind } from '../catalog/categories';
import { catalogFactNumber } from '../catalog/facts';
import {
  type Bullet,
  isOtherBullet,
  isOtherWeight,
  isWeightSwapped,
  mayBothWeigh,
  weightsInName,
} from '../parts/bullet-names';
import { bulletsOfCartridge, mayTakeBulletOf } from '../parts/bullet-sizes';
import { isAmong, namesOf } from '../parts/part-names';
import { bulletWeight } from '../parts/part-values';
import type { LoadProfile } from '../record-types';

type KnownBullets = {
  readonly [Part in 'loads' | 'components' | 'publishedCharges']: Readonly<LocalData[Part]>;
};
type OfLoad = Pick<LoadProfile, 'id' | 'cartridge' | 'bullet' | 'bulletWeightGrains' | 'catalogReferences'>;

/** What parts of this name weigh, as far as they aren't for another calibre, nor told of by this load alone. */
function weightsOfParts(load: OfLoad, { loads, components }: KnownBullets): number[] {
  const isForThese = (partId: string) => {
    const users = loads.filter(({ componentAttachments }) =>
      componentAttachments.some(({ componentId }) => componentId === partId),
    );
    return users.length === 0 || users.some((user) => user.id !== load.id && mayTakeBulletOf(user, load));
  };
  return components
    .filter(
      (part) =>
        !part.archivedAt &&
        partKind(part.categoryCode) === 'projectile' &&
        isAmong(namesOf(part), load.bullet) &&
        isForThese(part.id),
    )
    .flatMap(({ values }) => bulletWeight(values) ?? []);
}

/** "190 Match" beside 175 gr: one of them is a slip, or stayed of the bullet before. ".308" and "308" are no weight there. */
export function otherWeightInName(load: Bullet & { cartridge: string }): number | undefined {
  const { cartridge, bullet, bulletWeightGrains } = load;
  const weights = weightsInName(bullet).map((weight) => ({ bullet, bulletWeightGrains: weight }));
  if (!weights.every((named) => isOtherWeight(load, named))) return undefined;
  const calibres = bulletsOfCartridge(cartridge).map((inches) => Math.round(inches * 1000));
  return weights.find(
    (named) =>
      isWeightSwapped(load, named) ||
      (mayBothWeigh(named.bulletWeightGrains, bulletWeightGrains) &&
        !calibres.includes(named.bulletWeightGrains)),
  )?.bulletWeightGrains;
}

/**
 * Why a bullet's weight looks mistyped beside what is known of a bullet of its name: a maximum that is published for 143 gr would be
 * looked for in vain with 134. Makers give one name to several weights, so each is asked about only until it is known.
 */
export function knownWeightDoubt(load: OfLoad, known: KnownBullets, former?: Bullet): Doubt | undefined {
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

  const ofParts = weightsOfParts(load, known).map(weighing);
  const others = [
    ...ofParts,
    ...[...known.loads.filter(({ id }) => id !== load.id), ...known.publishedCharges].filter((other) =>
      mayTakeBulletOf(other, load),
    ),
  ];
  const isKnown = others.some(
    (other) =>
      other.bulletWeightGrains > 0 && isAmong([other.bullet], bullet) && !isOther(other.bulletWeightGrains),
  );
  if (isKnown) return undefined;
  const named = otherWeightInName(load);
  if (named) return askedBeside('Its name says', named);
  const swapped = others.find((other) => isWeightSwapped(load, other));
  const [ofPart] = ofParts;
  const meant = swapped ?? ofPart;
  if (!meant) return formerWeightDoubt(load, former);
  const asked = askedBeside(`You have “${meant.bullet.trim()}” with`, meant.bulletWeightGrains);
  // Its other loads would go on to be held to the maximum of the wrong weight.
  const wayOn = ` If all of them have ${bulletWeightGrains} gr, correct that in Parts: their loads follow.`;
  return swapped ? asked : { ...asked, message: asked.message + wayOn };
}

/** A weight that stayed when the bullet was changed for another one, whose name doesn't tell it. */
const formerWeightDoubt = (load: Bullet, former: Bullet | undefined): Doubt | undefined =>
  former?.bulletWeightGrains === load.bulletWeightGrains &&
  isOtherBullet(load, former) &&
  !weightsInName(load.bullet).includes(load.bulletWeightGrains)
    ? {
        message: `${load.bulletWeightGrains} gr was the weight of ${former.bullet.trim()}. Is it right for this bullet?`,
        isPossible: true,
      }
    : undefined;
