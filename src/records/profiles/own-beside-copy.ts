import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { isSameContent } from '../../shared/same-content';
import { membersOf, type Stored, textOf } from '../../shared/stored-values';
import { bareName, counted, listed } from '../../shared/words';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { type LentMaximum, lentMaximum } from '../charges/published/lent-maximum';
import { differencesOfCopy, valuesBefore } from '../join/replaced-values';
import { isImported, withoutImportMark } from '../names/import-mark';
import type { LoadProfile, RifleProfile } from '../record-types';
import { normalizeLoads } from '../repair/load';
import { normalizeRifles } from '../repair/rifle';
import { originOf, type PersonalProfileCopy } from './profile-copy';
import { asCopied } from './profile-export';
import type { ToldOfProfile } from './told-of-profile';

type Named = Pick<RifleProfile | LoadProfile, 'id' | 'name' | 'cameFrom'>;

/**
 * What its owner has of the same origin, then what only has its name. Of either, their own records come first, then earlier copies, the
 * latest first.
 */
function ownBeside<Item extends Named>(copy: Item, items: readonly Item[]): Item[] {
  const plainName = (name: string) => bareName(withoutImportMark(name));
  const others = items.filter((item) => item.id !== copy.id && isPersonalItemVisible(item));
  const isSame = (item: Item) => originOf(item) === originOf(copy);
  const isNamesake = (item: Item) => !isSame(item) && plainName(item.name) === plainName(copy.name);
  return [isSame, isNamesake].flatMap((isMeant) => {
    const meant = others.filter(isMeant);
    return [...meant.filter((item) => !isImported(item)), ...meant.filter(isImported).reverse()];
  });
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

/** What people measure or set, and call so. */
const NEWS = { dopeRecords: 'result', equipmentSettings: 'setting' } as const;

/** Its sender may have left the notes out, and settings for other loads say so in their title. */
const isToldOfPair = (member: string): boolean => member !== 'notes';
const isOfOtherLoad = ({ title }: Stored): boolean => / \(of another (load|rifle)\b/.test(textOf(title));

/** What was shot or set with the copy's pair that nothing tells of that belongs to the owner's: "2 new results" */
function newsOfPair(
  document: LocalData,
  copy: { rifleId: string; loadId: string },
  own: { rifleId: string; loadId: string },
): string[] {
  return (Object.keys(NEWS) as (keyof typeof NEWS)[]).flatMap((list) => {
    const items: readonly Stored[] = document[list].map(membersOf);
    const of = (pair: typeof own) =>
      items.filter(
        ({ rifleId, loadId }) =>
          (rifleId === pair.rifleId || loadId === pair.loadId) &&
          (!rifleId || rifleId === pair.rifleId) &&
          (!loadId || loadId === pair.loadId),
      );
    const known = of(own);
    const news = of(copy).filter(
      (item) =>
        !isOfOtherLoad(item) &&
        !known.some((other) => Object.keys(valuesBefore(other, item, isToldOfPair)).length === 0),
    );
    return news.length > 0 ? `${counted(news.length, `new ${NEWS[list]}`)}.` : [];
  });
}

/** An earlier copy goes on with what its sender knew of the zero then: the scope may have been turned since. */
function newsOfZero({ zeroings }: LocalData, copyId: string, own: RifleProfile): string[] {
  if (!isImported(own)) return [];
  const [now, then] = [copyId, own.id].map(
    (id) => zeroings.find(({ rifleId }) => rifleId === id)?.sent?.missingRad,
  );
  return isSameContent(now, then) ? [] : ['Where it hits at its zero: other than in your copy.'];
}

export interface OwnBesideCopy {
  /** Empty where nothing is called so. */
  text: string;
  /** The rifle, the load and all that was shot with them are here already. */
  isSame: boolean;
  /** What the copy brings for loads that are here. */
  maximum?: LentMaximum;
}

/** What a rifle and load that may be imported say otherwise than those that their owner has by these names. */
export function ownBesideCopy(
  current: LocalData,
  { rifleId, loadId, addTo }: Pick<PersonalProfileCopy, 'rifleId' | 'loadId' | 'addTo'>,
  told: Partial<ToldOfProfile> = {},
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
    const ofRifles = [
      ...differencesOfCopy(document, 'rifle', ownRifle, rifle),
      ...newsOfZero(document, rifleId, ownRifle),
    ];
    return (ownLoads.length > 0 ? ownLoads : [undefined]).map((ownLoad) => ({
      own: ownLoad ? [ownRifle, ownLoad] : [ownRifle],
      differences: [
        ...ofRifles,
        ...(ownLoad ? differencesOfCopy(document, 'load', asCopied(current, ownLoad, told), load) : []),
        ...(ownLoad
          ? newsOfPair(document, { rifleId, loadId }, { rifleId: ownRifle.id, loadId: ownLoad.id })
          : []),
      ],
    }));
  });
  const same = pairs.find(({ own, differences }) => own.length === 2 && differences.length === 0);
  const beside = same ?? pairs[0];
  const maximum = lentMaximum(current, load);
  if (!beside) return { text: '', isSame: false, maximum };
  const yours = listed(beside.own.map(({ name }) => `“${name}”`));
  // Only the rifle may be here: its owner has never seen this load.
  const isLoadHere = beside.own.length === 2;
  const compared = isLoadHere ? 'copy' : 'rifle';
  const said =
    beside.differences.length > 0
      ? [`The ${compared} differs from your ${yours}:`, ...beside.differences].join('\n')
      : `${maximum ? 'Otherwise the' : 'The'} ${compared} says the same as your ${yours}.`;
  const newLoad = `None of your loads for it is called “${withoutImportMark(load.name)}”.`;
  const text = isLoadHere ? said : `${said}\n${newLoad}`;
  return { text, isSame: same !== undefined, maximum };
}
