import type { PhonePart } from '../../../document/document-part';
import type { LocalData } from '../../../document/local-data';
import { grouped } from '../../../shared/grouped';
import { isReadLater } from '../../../shared/read-later';
import { remembered, rememberedFor } from '../../../shared/remembered';
import { isSameContent } from '../../../shared/same-content';
import { listOf, membersOf, numberOr, type Stored, textOf } from '../../../shared/stored-values';
import { dayText } from '../../../shared/times';
import { bareName } from '../../../shared/words';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { partKind } from '../../catalog/categories';
import { weightsInName } from '../../parts/bullet-names';
import { isAmong } from '../../parts/part-names';
import { isOneName, partsOfName, powdersNamedIn } from '../names/powder-names';
import { withUnit } from '../numbers/written-values';
import { powderNames, powdersInUse } from '../published/published-names';
import type { FormerMaximum } from './former-maxima';
import type { NotedMaximum, Rounds } from './left-by-notes';
import { grainsOfAmount, tellsOfMaximum } from './lower-maximum';
import { openMaximaIn } from './open-maxima';
import { tellsOfRange, tellsStill } from './perhaps-maximum';
import { asHeldStill, asTypedOver, asWrittenFor, roundsText } from './still-holding';

// People write a maximum where they keep the powder, the recipe or the tool. It holds for each charge of that powder, bullet and cartridge.

type Told = Pick<NotedMaximum, 'words' | 'amount' | 'amounts'> & { isName?: boolean };

export const NO_ROUNDS: Rounds = { powder: '', cartridge: '', bullet: '', bulletWeightGrains: 0 };

const roundsIn = (record: object | undefined): Rounds => {
  const { powder, cartridge, bullet, bulletWeightGrains } = membersOf(record);
  return {
    powder: textOf(powder),
    cartridge: textOf(cartridge),
    bullet: textOf(bullet),
    bulletWeightGrains: numberOr(bulletWeightGrains, 0),
  };
};

export type Held = Pick<LocalData, (typeof COLLECTIONS)[number]>;
export type Collection = (typeof COLLECTIONS)[number];
export const COLLECTIONS = [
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

/** All that a record says by whose rounds it is made. */
export const roundsOf = (list: Collection, record: Stored, document: Held) => ({
  ...NO_ROUNDS,
  ...ABOUT[list](record, document),
});

/** A value's name may say that it is the most: "Published maximum", with "36 gr". */
function writtenValue(title: string, value: string, unit: unknown): Told[] {
  const amount = withUnit(value, { unit, title });
  if (!/\d/.test(amount)) return [];
  return [tellsOfMaximum(title) ? { words: title, amount } : { words: `${title}: ${amount}` }];
}

/** All words at a record, whether or not they tell a maximum. */
function writtenAt(record: Stored): Told[] {
  const values = [
    ...listOf(record.values).map(membersOf),
    ...(record.value === undefined ? [] : [{ ...record, label: record.title }]),
  ];
  return [
    ...[record.name, record.lot].map((name) => ({ words: textOf(name).trim(), isName: true })),
    { words: textOf(record.notes).trim() },
    ...values.flatMap(({ label, value, unit }) => writtenValue(textOf(label), textOf(value), unit)),
  ];
}

/** What people note at a load is about its charge. */
const openAt = remembered((record: Stored): readonly Told[] =>
  [openMaximaIn(textOf(record.notes)) ?? []].flat(),
);

/** Of a powder, they may note what each rifle gets, in any order: only a book's row goes up. */
const openAtPowder = (record: Stored): readonly Told[] =>
  openAt(record).filter(({ amounts = [] }) =>
    amounts.every((each, at) => at === 0 || grainsOfAmount(amounts[at - 1]!) < grainsOfAmount(each)),
  );

/** Read once for each record: an account of years has thousands. */
const toldAt = remembered((record: Stored): readonly Told[] =>
  writtenAt(record).filter(({ words, amount }) => amount || tellsOfMaximum(words) || tellsOfRange(words)),
);

/** Whether a maximum still stands at its record. */
export const isWrittenAt = (record: Stored, { words, amount }: NotedMaximum): boolean =>
  writtenAt(record).some(
    (written) => (!written.amount || written.amount === amount) && tellsStill(words, written.words),
  );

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

/** The cartridge of all loads that have a powder, where that is one. */
function loadedFor(powder: string, { loads }: Held): Pick<NotedMaximum, 'loadedFor'> {
  const [first = '', ...others] = (isReadLater(loads) ? [] : loads)
    .filter((load) => isOneName(textOf(load.powder), powder))
    .map(({ cartridge }) => textOf(cartridge));
  return first && others.every((each) => isSameCartridge(each, first)) ? { loadedFor: first } : {};
}

/** What one record tells as the most. */
function notedAt(list: Collection, record: Stored, document: Held): NotedMaximum[] {
  const isPowder = list === 'components' && partKind(textOf(record.categoryCode)) === 'powder';
  const said = toldAt(record);
  const open = () => (list === 'loads' ? openAt(record) : isPowder ? openAtPowder(record) : []);
  const told = said.length === 0 ? open() : said;
  if (told.length === 0) return [];
  const { ownCharges = [], ...about } = roundsOf(list, record, document);
  return told.map(({ isName, ...each }) => ({
    ...about,
    ...each,
    ...(isName && { ownCharges }),
    ...(isPowder && loadedFor(about.powder, document)),
    ...(!isName && isOfRounds(list, about) && namesNoPowder(each.words, document) && { isForAny: true }),
    ...renamedIn(each.words, about.powder, powderNames(document.components)),
    list,
    recordId: textOf(record.id),
  }));
}

const notedIn = rememberedFor<Held, readonly NotedMaximum[]>(COLLECTIONS, (document) =>
  COLLECTIONS.flatMap((list) => {
    const records: readonly Stored[] = isReadLater(document[list])
      ? []
      : (document[list] as readonly object[]).map(membersOf);
    return records.flatMap((record) => notedAt(list, record, document));
  }),
);

/** The same as if a load were saved as it is typed. */
export function notedWithTyped(
  load: object,
  document: Held & Pick<LocalData, 'notedMaxima' | 'confirmedChanges'>,
): NotedMaximum[] {
  const { notedMaxima, confirmedChanges } = document;
  const record = membersOf(load);
  const typed = notedAt('loads', record, document).flatMap((noted) =>
    asTypedOver(noted, notedMaxima, confirmedChanges),
  );
  return typed.length > 0
    ? [...notedMaxima.filter(({ recordId }) => recordId !== textOf(record.id)), ...typed]
    : notedMaxima;
}

/** A maximum whose record has other words or rounds by now, with until when it stood there, or for what: see `formerMaxima`. */
function asNotedBefore({ id: _, updatedAt, ...noted }: FormerMaximum, document: Held): NotedMaximum {
  const records: readonly { id: string }[] = document[noted.list as Collection];
  const record = records.find(({ id }) => id === noted.recordId);
  const isWrittenOver = !isWrittenAt(membersOf(record), noted);
  const formerly = isWrittenOver ? `until ${dayText(updatedAt, true)}` : roundsText(noted) || 'before';
  return { ...noted, isWrittenOver, formerly };
}

const allNotedIn = rememberedFor<Held & Pick<LocalData, 'formerMaxima'>, readonly NotedMaximum[]>(
  [...COLLECTIONS, 'formerMaxima'],
  (document) => {
    const former = document.formerMaxima
      .filter(({ list }) => !isReadLater(document[list as Collection]))
      .map((each) => asNotedBefore(each, document));
    return [...notedIn(document).map((noted) => asWrittenFor(noted, former)), ...former];
  },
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
    const explained = allNotedIn(document).flatMap((noted) => asHeldStill(noted, document.confirmedChanges));
    const noted = [...explained.map(asKnown), ...before];
    return isSameContent(stored, noted) ? (stored as NotedMaximum[]) : noted;
  },
};
