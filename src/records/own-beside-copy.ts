import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { bareName, listed } from '../shared/words';
import { type PersonalProfileCopy, withoutImportMark } from './profile-file';
import { differencesOfCopy } from './replaced-values';

interface Named {
  id: string;
  name: string;
}

/** The owner's own record of a copy's name, else an earlier copy. */
function ownBeside<Item extends Named>(copy: Item, items: readonly Item[]): Item | undefined {
  const plainName = (name: string) => bareName(withoutImportMark(name));
  const namesakes = items.filter(
    (item) =>
      item.id !== copy.id && isPersonalItemVisible(item) && plainName(item.name) === plainName(copy.name),
  );
  return namesakes.find(({ name }) => name === withoutImportMark(name)) ?? namesakes.at(-1);
}

/** What an imported rifle and load say otherwise than those that their owner has by these names; empty without such. */
export function ownBesideCopy(
  document: LocalData,
  { rifleId, loadId }: Pick<PersonalProfileCopy, 'rifleId' | 'loadId'>,
): string {
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const ownRifle = rifle && ownBeside(rifle, document.rifles);
  if (!ownRifle) return '';
  const load = document.loads.find(({ id }) => id === loadId);
  const ownLoads = document.loads.filter((each) => each.rifleId === ownRifle.id);
  const ownLoad = load && ownBeside(load, ownLoads);
  const differences = [
    ...differencesOfCopy(document, 'rifle', ownRifle, rifle),
    ...(ownLoad ? differencesOfCopy(document, 'load', ownLoad, load) : []),
  ];
  const yours = listed([ownRifle, ...(ownLoad ? [ownLoad] : [])].map(({ name }) => `“${name}”`));
  return differences.length > 0
    ? [`The copy differs from your ${yours}:`, ...differences].join('\n')
    : `The copy says the same as your ${yours}.`;
}
