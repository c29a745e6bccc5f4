import type { PhonePart } from '../../../document/document-part';
import { listPart } from '../../../document/items/item-part';
import type { LocalData } from '../../../document/local-data';
import { preferStored } from '../../../shared/prefer-stored';
import { remembered } from '../../../shared/remembered';
import { isSameContent } from '../../../shared/same-content';
import { listOf, membersOf, textOf } from '../../../shared/stored-values';
import { isOfGrams } from '../../../shared/units';
import { caseCapacityOf } from '../../cartridges/case-capacities';
import { isSameCartridge, type OtherNames, otherNamesOf } from '../../cartridges/same-cartridge';
import { isAmong } from '../../parts/part-names';
import type { LoadProfile, RifleProfile } from '../../record-types';
import { knownCaliber } from '../../repair/rifle';
import { areSoldAsTwo } from '../names/made-powders';
import { saidOfNames } from '../names/powder-question';
import type { SaidOfName } from '../names/which-powder';
import type { NotedCharge } from '../noted-rounds';
import { lookedUpFor } from './looked-up';
import { withOtherNames } from './published-names';
import { toldByBook } from './stated-maxima';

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
  /** Of a plan or book that isn't here: the load that brought it along. */
  loadId?: string;
  /** Of one that another phone has saved: what it says isn't here yet. */
  revisionId?: string;
  /** What its owner has noted of the plan's rounds. It says little of another rifle. */
  remarks?: readonly NotedCharge[];
  /** It stands in changes to the plan that aren't saved yet. */
  isUnsaved?: boolean;
  /** Lower ones of other plans that its owner has compared with it: see `statementOf`. They say nothing more of its rifle's rounds. */
  overrules?: readonly string[];
  /** The plan says it of the same powder or bullet under another of its names. */
  isOtherName?: boolean;
  /** All names of that powder or bullet. */
  names?: readonly string[];
  /**
   * The name that it was entered for, where another part is called so by now. It holds for both until its owner says otherwise, and is
   * corrected at that one alone.
   */
  enteredFor?: string;
  /** Which names the owner has said mean this powder, or another one: see `whichPowder`. */
  saidOfNames?: readonly SaidOfName[];
  /** What its powder was called when it was entered, where makers sell another one by that name: it may be that one's. */
  powderThen?: string;
  /** As it was entered, once it is known for which cartridge it was looked up: its rifle says nothing of that any more. */
  asEntered?: PublishedCharge;
}

/**
 * By which an answer knows the maximum that it was given for: somebody who enters it anew says something new, be it the same number.
 * Loads of earlier releases don't tell when that was.
 */
export const statementOf = ({
  id,
  planId = '',
  powder = '',
  mostGrains,
}: Pick<PublishedCharge, 'mostGrains'> & Partial<PublishedCharge>): string =>
  id ?? `${planId} ${powder} ${mostGrains}`;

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

type Bringer = Pick<
  LoadProfile,
  | 'id'
  | 'rifleId'
  | 'cartridge'
  | 'bullet'
  | 'bulletWeightGrains'
  | 'acceptedLoadProvenance'
  | 'publishedCharge'
  | 'partNames'
>;

/** What its cartridge was called first: a maximum was accepted for that, and not for what its rifle turned out to fire. */
const firstCartridge = ({ cartridge, partNames = [] }: Bringer): string =>
  partNames
    .find((names) => isAmong(names, cartridge))
    ?.find((name) => knownCaliber({ caliber: name }) !== null) ?? cartridge;

/** What a load from elsewhere brings along of its plan: its own words, or what its plan said of it when it was accepted. */
function broughtBy(load: Bringer): PublishedCharge[] {
  const { id: loadId, rifleId, bullet, bulletWeightGrains } = load;
  const { planId, publishedMaxGrains: mostGrains, recipe } = load.acceptedLoadProvenance ?? {};
  const powder = textOf(recipe?.powder?.label);
  const said = { planId, plan: '', rifleId, bullet, bulletWeightGrains, powder, mostGrains };
  const accepted = { ...said, cartridge: firstCartridge(load) };
  return (
    [load.publishedCharge, accepted]
      .filter(isPublishedCharge)
      .slice(0, 1)
      // What its sender calls their powders says nothing of the names here.
      .map(({ saidOfNames: _, asEntered: __, ...said }) => ({ ...said, rifleId, loadId }))
  );
}

/** The same of all loads, also in Trash, as far as no plan tells it that is here: other loads are held to it as well. */
export const broughtByLoads = (
  loads: readonly Bringer[],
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
  return [said, ...others.map((name) => ({ ...said, [part!]: name, isOtherName: true }))];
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

/** Whether no book gives as much for what its rifle fires by now: nobody has to be asked in which line it stands. */
function isMoreThanFits(
  { rifleId, cartridge, otherCartridges = [], mostGrains }: PublishedCharge,
  rifles: readonly Pick<RifleProfile, 'id' | 'caliber'>[],
): boolean {
  const { caliber = cartridge } = rifles.find(({ id }) => id === rifleId) ?? {};
  const room = caseCapacityOf(caliber);
  return (
    room !== undefined &&
    mostGrains > room &&
    ![cartridge, ...otherCartridges].some((name) => isSameCartridge(name, caliber))
  );
}

/** With the cartridge for which it was looked up, as far as that is known. */
function asLookedUp(
  said: PublishedCharge,
  { rifles, confirmedChanges }: Pick<LocalData, 'rifles' | 'confirmedChanges'>,
): PublishedCharge {
  const cartridge = isMoreThanFits(said, rifles)
    ? said.cartridge
    : lookedUpFor(statementOf(said), ['cartridge', said.cartridge], confirmedChanges);
  if (!cartridge) return said;
  if (isSameCartridge(cartridge, said.cartridge)) return { ...said, asEntered: said };
  const { alsoCalled: _, otherCartridges: __, ...others } = said;
  return { ...others, cartridge, ...otherNamesOf({ ...said, cartridge }, rifles), asEntered: said };
}

/** What goes by a powder's true name, though it was entered for another one that is sold: its owner knows which they had looked up. */
function asPowderLookedUp(
  said: PublishedCharge,
  entered: ReadonlyMap<string, string>,
  answers: readonly string[],
): PublishedCharge[] {
  const { powder, names } = said;
  const statement = statementOf(said);
  const powderThen = said.isOtherName && names?.[0] === powder ? entered.get(statement) : undefined;
  if (!powderThen || !areSoldAsTwo(powderThen, powder)) return [said];
  const isOf = lookedUpFor(statement, ['powder', powderThen], answers);
  if (!isOf) return [{ ...said, powderThen }];
  return areSoldAsTwo(isOf, powder) ? [] : [said];
}

/** What is published by all that is known in a document; `stored` tells what plans say. */
export function publishedIn(
  stored: unknown,
  {
    loads,
    rifles,
    components,
    confirmedChanges,
    statedMaxima,
  }: Pick<LocalData, 'loads' | 'rifles' | 'components' | 'confirmedChanges' | 'statedMaxima'>,
): PublishedCharge[] {
  const told = [
    ...toldByPlans(listOf(stored).filter(isPublishedCharge)),
    ...toldByBook(statedMaxima).map((said) => ({ ...said, ...otherNamesOf(said, rifles) })),
  ];
  // Earlier releases took 0 gr for a maximum.
  const said = [...told, ...broughtByLoads(loads, told, rifles)]
    .filter(({ mostGrains }) => mostGrains > 0)
    .map((each) => asLookedUp(each, { rifles, confirmedChanges }));
  const named = withOtherNames(said, { components, loads, confirmedChanges });
  const powders = new Map(
    said.flatMap((each) => (each.isOtherName ? [] : [[statementOf(each), each.powder] as const])),
  );
  const lookedUp = named.flatMap((each) => asPowderLookedUp(each, powders, confirmedChanges));
  const published = lookedUp.map((said) => {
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
