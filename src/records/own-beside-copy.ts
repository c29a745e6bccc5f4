import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { bareName, listed } from '../shared/words';
import { type PersonalProfileCopy, withoutImportMark } from './profile-file';
import type { LoadProfile, RifleProfile } from './record-types';
import { normalizeLoads } from './repair/load';
import { normalizeRifles } from './repair/rifle';
import { differencesOfCopy } from './replaced-values';
import { isSameCartridge } from './same-cartridge';

interface Named {
  id: string;
  name: string;
}

/** The owner's own records of a copy's name, then earlier copies, the latest first. */
function ownBeside<Item extends Named>(copy: Item, items: readonly Item[]): Item[] {
  const plainName = (name: string) => bareName(withoutImportMark(name));
  const namesakes = items.filter(
    (item) =>
      item.id !== copy.id && isPersonalItemVisible(item) && plainName(item.name) === plainName(copy.name),
  );
  const isOwn = ({ name }: Item) => name === withoutImportMark(name);
  return [...namesakes.filter(isOwn), ...namesakes.filter((item) => !isOwn(item)).reverse()];
}

const withLoadLike = (
  load: LoadProfile,
  { id: copyId, caliber }: RifleProfile,
  { rifles, loads }: Pick<LocalData, 'rifles' | 'loads'>,
): RifleProfile[] => {
  const rifleIds = ownBeside(load, loads).map(({ rifleId }) => rifleId);
  return rifles.filter(
    (rifle) => rifle.id !== copyId && rifleIds.includes(rifle.id) && isSameCartridge(rifle.caliber, caliber),
  );
};

export interface OwnBesideCopy {
  /** Empty where nothing is called so. */
  text: string;
  /** Both the rifle and the load are here already. */
  isSame: boolean;
}

/** What a rifle and load that may be imported say otherwise than those that their owner has by these names. */
export function ownBesideCopy(
  current: LocalData,
  { rifleId, loadId, addTo }: Pick<PersonalProfileCopy, 'rifleId' | 'loadId' | 'addTo'>,
): OwnBesideCopy {
  const added = addTo(current);
  const rifles = normalizeRifles(added.rifles);
  const document = { ...added, rifles, loads: normalizeLoads(added.loads, rifles) };
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const load = document.loads.find(({ id }) => id === loadId);
  if (!rifle || !load) return { text: '', isSame: false };

  const namesakes = ownBeside(rifle, document.rifles);
  // Its name may have been corrected since: then the load of the same name tells which it is.
  const ownRifles = namesakes.length > 0 ? namesakes : withLoadLike(load, rifle, document);
  const pairs = ownRifles.flatMap((ownRifle) => {
    const ofRifle = document.loads.filter((each) => each.rifleId === ownRifle.id);
    const ownLoads: (LoadProfile | undefined)[] = ownBeside(load, ofRifle);
    const ofRifles = differencesOfCopy(document, 'rifle', ownRifle, rifle);
    return (ownLoads.length > 0 ? ownLoads : [undefined]).map((ownLoad) => ({
      own: ownLoad ? [ownRifle, ownLoad] : [ownRifle],
      differences: [...ofRifles, ...(ownLoad ? differencesOfCopy(document, 'load', ownLoad, load) : [])],
    }));
  });
  const same = pairs.find(({ own, differences }) => own.length === 2 && differences.length === 0);
  const beside = same ?? pairs[0];
  if (!beside) return { text: '', isSame: false };
  const yours = listed(beside.own.map(({ name }) => `“${name}”`));
  const text =
    beside.differences.length > 0
      ? [`The copy differs from your ${yours}:`, ...beside.differences].join('\n')
      : `The copy says the same as your ${yours}.`;
  return { text, isSame: same !== undefined };
}
