import type { PhonePart } from '../../document/document-part';
import type { LocalData } from '../../document/local-data';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { remembered, rememberedFor } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { listOf, membersOf, numberOr, type Stored, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { weightsInName } from '../bullet-names';
import { partKind } from '../catalog/categories';
import { isAmong } from '../part-names';
import { tellsOfMaximum } from './lower-maximum';
import { asExplained, type NotedMaximum, type Rounds } from './noted-below';
import { tellsOfRange } from './perhaps-maximum';
import { partsOfName, powdersNamedIn } from './powder-names';
import { powderNames, powdersInUse } from './published-names';
import { loneCharge } from './unexplained-numbers';
import { withUnit } from './written-values';

// People write a maximum where they keep the powder, the recipe or the tool. It holds for each charge of that powder, bullet and cartridge.

type Told = Pick<NotedMaximum, 'words' | 'amount' | 'isUnexplained'> & { isName?: boolean };

const NO_ROUNDS: Rounds = { powder: '', cartridge: '', bullet: '', bulletWeightGrains: 0 };

const roundsIn = (record: object | undefined): Rounds => {
  const { powder, cartridge, bullet, bulletWeightGrains } = membersOf(record);
  return {
    powder: textOf(powder),
    cartridge: textOf(cartridge),
    bullet: textOf(bullet),
    bulletWeightGrains: numberOr(bulletWeightGrains, 0),
  };
};

type Held = Pick<LocalData, (typeof COLLECTIONS)[number]>;
type Collection = (typeof COLLECTIONS)[number];
const COLLECTIONS = [
  'components',
  'loads',
  'rifles',
  'reloadingEquipment',
  'equipmentSettings',
  'reloadBatches',
] as const;

const named = (kind: string, name: unknown): string => `the ${kind} “${textOf(name)}”`;
const withId = <Each extends { id: string }>(records: readonly Each[], id: unknown): Each | undefined =>
  records.find((record) => record.id === id);

/** What a record has, or had: many go on to be called by that. */
const chargesOf = (record: object | undefined): number[] =>
  [membersOf(record), ...listOf(membersOf(record).formerRecipes).map(membersOf)]
    .map(({ powderChargeGrains }) => numberOr(powderChargeGrains, 0))
    .filter((grains) => grains > 0);

type About = Partial<Rounds> & Pick<NotedMaximum, 'place' | 'ownCharges'>;

/** Where a record's words stand, and of which rounds they tell as long as they name no others. */
const ABOUT: Readonly<Record<Collection, (record: Stored, document: Held) => About>> = {
  components({ name, categoryCode }) {
    const place = named('part', name);
    const kind = partKind(textOf(categoryCode));
    if (kind === 'powder') return { place, powder: textOf(name) };
    if (kind !== 'projectile') return { place };
    return { place, bullet: textOf(name), bulletWeightGrains: weightsInName(textOf(name))[0] ?? 0 };
  },
  loads: (load) => ({ place: named('load', load.name), ...roundsIn(load), ownCharges: chargesOf(load) }),
  rifles: ({ name, caliber }) => ({ place: named('rifle', name), cartridge: textOf(caliber) }),
  reloadingEquipment: ({ name }) => ({ place: named('tool', name) }),
  equipmentSettings: ({ equipmentId, rifleId, loadId }, { reloadingEquipment, rifles, loads }) => ({
    place: named('tool', withId(reloadingEquipment, equipmentId)?.name),
    ...roundsIn(withId(loads, loadId) ?? { cartridge: withId(rifles, rifleId)?.caliber }),
  }),
  reloadBatches(batch, { loads }) {
    const load = withId(loads, batch.loadId);
    const [own, ofLoad] = [roundsIn(batch), roundsIn(load)];
    return {
      ownCharges: [batch, load].flatMap(chargesOf),
      place: named('batch', batch.lot),
      powder: own.powder || ofLoad.powder,
      cartridge: own.cartridge || ofLoad.cartridge,
      ...(own.bullet ? { bullet: own.bullet, bulletWeightGrains: own.bulletWeightGrains } : ofLoad),
    };
  },
};

const toldByWords = (words: string): Told[] =>
  tellsOfMaximum(words) || tellsOfRange(words) ? [{ words: words.trim() }] : [];

/** A value's name may say that it is the most: "Published maximum", with "36 gr". */
function toldByValue(title: string, value: string, unit: unknown): Told[] {
  const amount = withUnit(value, { unit, title });
  if (!/\d/.test(amount)) return [];
  return tellsOfMaximum(title) ? [{ words: title, amount }] : toldByWords(`${title}: ${amount}`);
}

/** What people note at a powder is about charges. Where it has one number that may be the most, and no word that says so, they are asked. */
const unexplainedAt = remembered((record: Stored): readonly Told[] => {
  const notes = textOf(record.notes);
  const amount = loneCharge(notes);
  const words = amount && notes.split('\n').find((line) => line.includes(amount));
  return words ? [{ words: words.trim(), amount, isUnexplained: true }] : [];
});

/** Read once for each record: an account of years has thousands. */
const toldAt = remembered((record: Stored): readonly Told[] => {
  const values = [
    ...listOf(record.values).map(membersOf),
    ...(record.value === undefined ? [] : [{ ...record, label: record.title }]),
  ];
  return [
    ...[record.name, record.lot].flatMap((name) =>
      toldByWords(textOf(name)).map((told) => ({ ...told, isName: true })),
    ),
    ...toldByWords(textOf(record.notes)),
    ...values.flatMap(({ label, value, unit }) => toldByValue(textOf(label), textOf(value), unit)),
  ];
});

/** People go on to write what a powder was called before, and so do older notes. */
export function renamedIn(
  words: string,
  powder: string,
  renamed: readonly (readonly string[])[],
): Pick<NotedMaximum, 'powderNames'> {
  const bare = bareName(words);
  const names = renamed.filter(
    (each) =>
      isAmong(each, powder) || each.some((name) => partsOfName(name).some((part) => bare.includes(part))),
  );
  return names.length > 0 ? { powderNames: names } : {};
}

/** What is noted at a rifle or bullet is about their rounds, whatever powder those have. */
const isOfRounds = (list: Collection, { bullet = '' }: About): boolean =>
  list === 'rifles' || (list === 'components' && bullet !== '');

/** "Max 24.5 gr in this rifle" */
const namesNoPowder = (words: string, document: Held): boolean =>
  powdersNamedIn(words, powdersInUse(document)).length === 0;

const notedIn = rememberedFor<Held, readonly NotedMaximum[]>(COLLECTIONS, (document) =>
  COLLECTIONS.flatMap((list) => {
    const records: readonly Stored[] = isReadLater(document[list])
      ? []
      : (document[list] as readonly object[]).map(membersOf);
    return records.flatMap((record) => {
      const isPowder = list === 'components' && partKind(textOf(record.categoryCode)) === 'powder';
      const said = toldAt(record);
      const told = said.length === 0 && isPowder ? unexplainedAt(record) : said;
      if (told.length === 0) return [];
      const { ownCharges = [], ...about } = { ...NO_ROUNDS, ...ABOUT[list](record, document) };
      return told.map(({ isName, ...each }) => ({
        ...about,
        ...each,
        ...(isName && { ownCharges }),
        ...(!isName && isOfRounds(list, about) && namesNoPowder(each.words, document) && { isForAny: true }),
        ...renamedIn(each.words, about.powder, powderNames(document.components)),
        list,
        recordId: textOf(record.id),
      }));
    });
  }),
);

/** As the list of what load development tells: its records aren't in the document. */
export const OF_PLANS = 'developmentPlans';

/** What was written as a maximum anywhere in the account: in Trash, too, until its record is deleted for good. */
export const notedMaxima: PhonePart<NotedMaximum[]> = {
  belongsTo: 'phone',
  empty: () => [],
  repair(stored, document) {
    // Batches are read behind the first screen, which goes by what they told before.
    const toldBefore = isReadLater(document.reloadBatches) ? ['reloadBatches', OF_PLANS] : [OF_PLANS];
    const known = listOf(stored) as NotedMaximum[];
    const before = known.filter(({ list }) => toldBefore.includes(list));
    // What was read of the others holds when one more is noted.
    const knownAt = grouped(known, ({ recordId }) => recordId);
    const asKnown = (noted: NotedMaximum) =>
      knownAt.get(noted.recordId)?.find((each) => isSameContent(each, noted)) ?? noted;
    const explained = notedIn(document).flatMap((noted) => asExplained(noted, document.confirmedChanges));
    const noted = [...explained.map(asKnown), ...before];
    return isSameContent(stored, noted) ? (stored as NotedMaximum[]) : noted;
  },
};
