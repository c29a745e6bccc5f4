import type { PhonePart } from '../../../document/document-part';
import { listPart } from '../../../document/items/item-part';
import type { LocalData } from '../../../document/local-data';
import { preferStored } from '../../../shared/prefer-stored';
import { remembered } from '../../../shared/remembered';
import { isSameContent } from '../../../shared/same-content';
import { listOf, membersOf, textOf } from '../../../shared/stored-values';
import { isOfGrams } from '../../../shared/units';
import { isSameCartridge, type OtherNames, otherNamesOf } from '../../cartridges/same-cartridge';
import { type HeldByLoad, withFormerRounds } from '../../names/former-rounds';
import { isAmong } from '../../parts/part-names';
import { knownCaliber } from '../../repair/rifle';
import { isOneName } from '../names/powder-names';
import { saidOfNames } from '../names/powder-question';
import type { SaidOfName } from '../names/which-powder';
import type { NotedCharge } from '../noted-rounds';
import { lookedUpFor } from './looked-up';
import { calledToo, withOtherNames } from './published-names';
import { type ToldOfRifle, withOwnOfRifles } from './rifle-maxima';
import { toldByBook } from './stated-maxima';
import { lineOf, statementOf } from './statement-of';

/** The most of a powder that is published for a bullet, as a development plan or its owner's book says. */
export interface PublishedCharge extends OtherNames {
  /** See `statementOf`. */
  id?: string;
  planId: string;
  plan: string;
  rifleId: string;
  cartridge: string;
  bullet: string;
  bulletWeightGrains: number;
  /** Empty where the plan names none. */
  powder: string;
  mostGrains: number;
  /** Its owner has read it in a book: `planId` names that entry. */
  isOfBook?: boolean;
  /** The rifle at whose load its line was first entered, as that is called. */
  enteredAt?: string;
  /** What its line of the book gives for single rifles: only `publishedInRifle` tells what holds. */
  forRifles?: readonly ToldOfRifle[];
  /** The rifle that this is for, where all others are held to less. */
  onlyFor?: string;
  /** Those others that may have more. */
  moreFor?: readonly string[];
  /** Of a plan or book that isn't here: the load that brought it along. */
  loadId?: string;
  /** Of one that another phone has saved: what it says isn't here yet. */
  revisionId?: string;
  /** What its owner has noted of the plan's rounds. It says little of another rifle. */
  remarks?: readonly NotedCharge[];
  /** At which CBTO this bullet touches the rifling of the plan's rifle, as that was measured last. */
  touchingCbtoMm?: number;
  /** It stands in changes to the plan that aren't saved yet. */
  isUnsaved?: boolean;
  /** Lower ones of other plans that its owner has compared with it: see `statementOf`. They say nothing more of its rifle's rounds. */
  overrules?: readonly string[];
  /** The plan says it of the same powder or bullet under another of its names. */
  isOtherName?: boolean;
  /** All names of that powder or bullet. */
  names?: readonly string[];
  /**
   * Under which name it was entered, where its powder or bullet was surely another one's then: only its owner knows for which of the two they had
   * looked it up. It holds for both until they say so, and is corrected at that one alone.
   */
  enteredFor?: EnteredFor;
  /** Which names the owner has said mean this powder, or another one: see `whichPowder`. */
  saidOfNames?: readonly SaidOfName[];
  /** As it was entered, once its owner has said for what they had looked it up. */
  asEntered?: PublishedCharge;
  /** For what they hadn't. */
  notLookedUpFor?: readonly string[];
  /** What means the same. */
  alsoLookedUpFor?: readonly string[];
}

export interface EnteredFor {
  part: 'powder' | 'bullet';
  name: string;
  /** Its owner has said that both names mean one: then nobody has to be asked. */
  isSaidToBeOne?: boolean;
}

/** 2.78 g are 42.9 gr, which anybody may weigh: what else their owner has read in books and entered tells whether they load in grams. */
export const loadsInGrams = remembered((published: readonly PublishedCharge[]): boolean =>
  published.some(({ loadId, mostGrains }) => !loadId && isOfGrams(mostGrains)),
);

const TEXTS = ['planId', 'plan', 'rifleId', 'cartridge', 'bullet', 'powder'] as const;
const NUMBERS = ['bulletWeightGrains', 'mostGrains'] as const;

/** Also of what another account has sent. */
export function isPublishedCharge(stored: unknown): stored is PublishedCharge {
  const members = membersOf(stored);
  return (
    TEXTS.every((member) => typeof members[member] === 'string') &&
    NUMBERS.every((member) => Number.isFinite(members[member])) &&
    textOf(members.planId) !== ''
  );
}

/** What its cartridge was called first: a maximum was accepted for that, and not for what its rifle turned out to fire. */
const firstCartridge = ({ cartridge, partNames = [] }: HeldByLoad): string =>
  partNames
    .find((names) => isAmong(names, cartridge))
    ?.find((name) => knownCaliber({ caliber: name }) !== null) ?? cartridge;

/** What a load from elsewhere brings along of its plan: its own words, or what its plan said of it when it was accepted. */
function broughtBy(load: HeldByLoad): PublishedCharge[] {
  const { id: loadId, rifleId, bullet, bulletWeightGrains } = load;
  const { planId, publishedMaxGrains: mostGrains, recipe } = load.acceptedLoadProvenance ?? {};
  const powder = textOf(recipe?.powder?.label);
  const said = { planId, plan: '', rifleId, bullet, bulletWeightGrains, powder, mostGrains };
  const accepted = { ...said, cartridge: firstCartridge(load) };
  const [brought] = [load.publishedCharge, accepted].filter(isPublishedCharge);
  if (!brought) return [];
  // What its sender calls their powders says nothing of the names here, but for those of this very load.
  const { saidOfNames: _, asEntered: __, alsoLookedUpFor, enteredFor: ___, ...told } = brought;
  const own = Object.fromEntries(
    (['powder', 'bullet'] as const).flatMap((part) => {
      const name = textOf(load[part]);
      const isOwn = isAmong(listOf(alsoLookedUpFor).map(textOf), name) && !isAmong([told[part]], name);
      return isOwn ? [[part, name]] : [];
    }),
  );
  const sent = { ...told, rifleId, loadId };
  return Object.keys(own).length > 0
    ? [sent, { ...sent, ...own, names: undefined, isOtherName: true }]
    : [sent];
}

/** The same of all loads, also in Trash, as far as no plan tells it that is here: other loads are held to it as well. */
export const broughtByLoads = (
  loads: readonly HeldByLoad[],
  told: readonly PublishedCharge[],
  rifles: Parameters<typeof otherNamesOf>[1] = [],
): PublishedCharge[] =>
  loads
    .flatMap(broughtBy)
    .filter(({ planId }) => !told.some((said) => said.planId === planId))
    .flatMap(byEachName)
    .map((said) => withNamesHere(said, rifles));

/** What its sender has given another name since may stand by the former one in a load that they sent before. */
function byEachName(said: PublishedCharge): PublishedCharge[] {
  const names = listOf(said.names).map(textOf).filter(Boolean);
  const part = (['powder', 'bullet'] as const).find((each) => names.includes(said[each]));
  const others = part ? names.filter((name) => name !== said[part]) : [];
  return [said, ...others.flatMap((name) => calledToo(said, { part: part!, name }))];
}

/** Its sender may know the cartridge by another name than its owner here. */
function withNamesHere(said: PublishedCharge, rifles: Parameters<typeof otherNamesOf>[1]): PublishedCharge {
  const { alsoCalled = [] } = otherNamesOf(said, rifles);
  return alsoCalled.length > 0
    ? { ...said, alsoCalled: [...listOf(said.alsoCalled).map(textOf), ...alsoCalled] }
    : said;
}

/** What this account's own plans and books say. */
export const toldHere = (published: readonly PublishedCharge[]): PublishedCharge[] =>
  published.flatMap((known) => {
    const { saidOfNames: _, names: __, ...said } = known.asEntered ?? known;
    return known.loadId || known.isOtherName ? [] : said;
  });

/** What this phone's own plans say. */
export const toldByPlans = (published: readonly PublishedCharge[]): PublishedCharge[] =>
  toldHere(published).filter(({ isOfBook }) => !isOfBook);

/** What this phone's own plans don't say, or not by this name. */
export const saidElsewhere = (published: readonly PublishedCharge[]): PublishedCharge[] =>
  published.filter(
    ({ loadId, revisionId, isOtherName, isOfBook }) => loadId || revisionId || isOtherName || isOfBook,
  );

/** Which two names of each mean one surely enough for an answer. */
export const IS_ONE = {
  cartridge: isSameCartridge,
  powder: isOneName,
  bullet: (one: string, other: string) => isAmong([one], other),
} as const;

/** With the names for which its owner has said that they looked it up. */
function asLookedUp(
  said: PublishedCharge,
  { rifles, confirmedChanges }: Pick<LocalData, 'rifles' | 'confirmedChanges'>,
): PublishedCharge {
  const parts = Object.keys(IS_ONE) as (keyof typeof IS_ONE)[];
  const answers = parts.flatMap((part) => {
    const found = lookedUpFor(confirmedChanges, lineOf(said), said[part], IS_ONE[part]);
    return found ? { part, ...found } : [];
  });
  if (answers.length === 0) return said;
  const names = Object.fromEntries(answers.map(({ part, name }) => [part, name]));
  const { alsoCalled: _, otherCartridges: __, ...others } = { ...said, ...names };
  const notLookedUpFor = [
    ...listOf(said.notLookedUpFor).map(textOf),
    ...answers.flatMap((answer) => answer.others),
  ];
  const alsoLookedUpFor = answers.flatMap((answer) => answer.alsoCalled);
  return {
    ...others,
    ...otherNamesOf(others, rifles),
    id: statementOf(said),
    notLookedUpFor,
    alsoLookedUpFor,
    asEntered: said,
  };
}

/** The same by each name of which the owner has said that it holds for that, too: two records may bear them, and none knows of both. */
function calledByAnswer(
  all: readonly PublishedCharge[],
  answers: LocalData['confirmedChanges'],
): PublishedCharge[] {
  return all.flatMap((said) => {
    const { asEntered: entered } = said;
    if (!entered || said.isOtherName || !said.alsoLookedUpFor?.length) return [];
    return (['powder', 'bullet'] as const).flatMap((part) => {
      const { alsoCalled = [] } = lookedUpFor(answers, lineOf(entered), entered[part], IS_ONE[part]) ?? {};
      const isKnown = (name: string) =>
        all.some((other) => other.planId === said.planId && isAmong([other[part]], name));
      return alsoCalled.filter((name) => !isKnown(name)).flatMap((name) => calledToo(said, { part, name }));
    });
  });
}

/** What is published by all that is known in a document; `stored` tells what plans say. */
export function publishedIn(
  stored: unknown,
  {
    rifles,
    confirmedChanges,
    statedMaxima,
    rifleMaxima,
    ...document
  }: Pick<
    LocalData,
    'loads' | 'rifles' | 'components' | 'formerRecords' | 'confirmedChanges' | 'statedMaxima' | 'rifleMaxima'
  >,
): PublishedCharge[] {
  const { loads, formerParts } = withFormerRounds(document);
  const told = [
    ...toldByPlans(listOf(stored).filter(isPublishedCharge)),
    ...toldByBook(statedMaxima).map((said) => ({
      ...withOwnOfRifles(said, rifleMaxima, rifles),
      ...otherNamesOf(said, rifles),
    })),
  ];
  // Earlier releases took 0 gr for a maximum.
  const said = [...told, ...broughtByLoads(loads, told, rifles)]
    .filter(({ mostGrains }) => mostGrains > 0)
    .map((each) => asLookedUp(each, { rifles, confirmedChanges }));
  const named = withOtherNames(said, {
    components: document.components,
    formerParts,
    loads,
    confirmedChanges,
    statedMaxima,
  });
  const published = [...named, ...calledByAnswer(named, confirmedChanges)].map((said) => {
    const answers = saidOfNames(said, confirmedChanges);
    return answers.length > 0 ? { ...said, saidOfNames: answers } : said;
  });
  // Most edits change none of it, and whoever reads it would look at all loads again.
  return isSameContent(stored, published) ? (stored as PublishedCharge[]) : published;
}

/** For whoever types a charge. Each phone has it from plans and loads themselves. */
export const publishedCharges: PhonePart<PublishedCharge[]> = {
  belongsTo: 'phone',
  empty: () => [],
  repair: publishedIn,
};

/** A maximum with the revision of the plan that gave it. */
export interface ToldMaximum extends PublishedCharge {
  id: string;
  revisionId: string;
  updatedAt: string;
}

/**
 * The same for the other phones: load development tells them nothing more while its owner has to choose between two phones' versions,
 * and a maximum may have been lowered behind them.
 */
export const toldMaxima = listPart<ToldMaximum>((stored) =>
  preferStored(
    stored,
    listOf(stored).filter((each): each is ToldMaximum => {
      const { id, revisionId, updatedAt } = membersOf(each);
      return isPublishedCharge(each) && [id, revisionId, updatedAt].every((text) => textOf(text) !== '');
    }),
  ),
);
