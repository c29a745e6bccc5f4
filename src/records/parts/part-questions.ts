import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { membersOf, textOf } from '../../shared/stored-values';
import { counted, listed } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { ownNote } from '../app-notes';
import { partKind } from '../catalog/categories';
import { saidOfBullets } from '../charges/names/bullet-question';
import { mayBeSamePowder } from '../charges/names/powder-names';
import { lotIn } from '../charges/names/words-of-name';
import { answersLookedUp, areSurelyTwo, isNicknameOf } from '../charges/published/looked-up';
import { toldByPlans } from '../charges/published/published-charges';
import { lineOf } from '../charges/published/statement-of';
import { isOnePartTwice, isOneProduct } from '../names/namesakes';
import { otherWeightInName } from '../plausible/plausible-weight';
import type { ComponentRecord, LoadProfile } from '../record-types';
import { type Bullet, isOneBullet, mayBeOneBullet } from './bullet-names';
import { isNotedByItself } from './components';
import { isLoadedWith, isMadeWith, type Made, MEMBERS, memberOf } from './made-with';
import { haveSameNumbers, isAmong, namesOf, othersCalled, renamedParts } from './part-names';
import { bulletWeight, withLacking } from './part-values';
import { isSurelyCalled } from './surely-called';
import { lotOfPart, lotsOf, ofTin, partSaid } from './tins';

// What only its owner can tell of a part: which one a name means, and what a bullet weighs.

/** Both weights of a bullet that got another one. */
export function otherWeights(
  before: ComponentRecord,
  { values }: Partial<Pick<ComponentRecord, 'values'>>,
): [former: number, now: number] | undefined {
  const [former, now] = [before.values, values].map((all) => bulletWeight(all));
  return memberOf(before) === 'bullet' && former && now && former !== now ? [former, now] : undefined;
}

/** The next can of a powder is the same powder, and nobody has loaded what they have of it. */
export const isNextLot = (before: string, now: string): boolean =>
  lotIn(before) !== lotIn(now) && mayBeSamePowder(before, now);

const isSurelySame = (part: ComponentRecord, now: string): boolean =>
  isAmong(namesOf(part), now) ||
  isSurelyCalled(memberOf(part), part.name, now, bulletWeight(part.values) ?? 0);

/**
 * The part that was called so until it got its true name. Whoever writes the former one anew may mean another part, which only they
 * know: many a can is called what the next one really is.
 */
export function formerlyCalled(
  components: readonly ComponentRecord[],
  kind: keyof typeof MEMBERS,
  typed: string,
): ComponentRecord | undefined {
  const isOfKind = ({ categoryCode }: ComponentRecord) => partKind(categoryCode) === kind;
  const renamed = renamedParts(components).find(
    (part) =>
      isOfKind(part) &&
      isPersonalItemVisible(part) &&
      partSaid(part)(typed) !== undefined &&
      !isSurelySame({ ...part, names: [] }, typed),
  );
  const isTaken = renamed && components.some((part) => isOfKind(part) && isAmong([part.name], typed));
  return isTaken ? undefined : renamed;
}

export function formerNameDoubt(
  components: readonly ComponentRecord[],
  kind: keyof typeof MEMBERS,
  typed: string,
): Doubt | undefined {
  const part = formerlyCalled(components, kind, typed);
  return (
    part && {
      message: `“${typed.trim()}” is what you called ${part.name} before. Is this another ${MEMBERS[kind]}?`,
      instead: ofTin(part.name, partSaid(part)(typed)!),
    }
  );
}

/**
 * A bullet that the owner has under a longer or shorter name, mostly with its maker or without: of two records, each would know only what
 * its own loads say.
 */
export function otherNameDoubt(
  components: readonly ComponentRecord[],
  load: Bullet & Partial<Pick<LoadProfile, 'componentAttachments' | 'catalogReferences'>>,
  answers: readonly string[] = [],
): Doubt | undefined {
  const { bullet, bulletWeightGrains: weight, componentAttachments = [], catalogReferences } = load;
  if (!bullet.trim() || !weight || catalogReferences?.projectile) return undefined;
  const alike = components.filter(
    (part) =>
      partKind(part.categoryCode) === 'projectile' &&
      isPersonalItemVisible(part) &&
      bulletWeight(part.values) === weight,
  );
  if (alike.some((part) => isAmong(namesOf(part), bullet))) return undefined;
  const known = alike.find(
    ({ id, name }) =>
      haveSameNumbers(name, bullet, weight) &&
      mayBeOneBullet({ ...load, bullet: name }, load) &&
      // Beside a maximum, the same is asked in other words.
      !saidOfBullets(load, { ...load, bullet: name }, answers) &&
      // Its own one gets another name.
      !componentAttachments.some(({ componentId }) => componentId === id),
  );
  return (
    known && {
      message: `You have “${known.name}” with ${weight} gr, too. Is this another bullet?`,
      instead: known.name,
    }
  );
}

type NamingParts = Pick<
  LocalData,
  'components' | 'formerRecords' | 'rifles' | 'loads' | 'reloadBatches' | 'publishedCharges'
>;

/** "2 loads" and "1 batch", which go by the part's name. */
function usersOf(part: ComponentRecord, document: NamingParts): string[] {
  const { rifles, loads, reloadBatches } = document;
  const records = [part, ...lotsOf(part, document.components)];
  const isMadeOf = records.map((each) => isMadeWith(each, document));
  const isLoadedOf = records.map((each) => isLoadedWith(each, document));
  const madeOf = (all: readonly Made[]) =>
    all.filter((each) => isPersonalItemVisible(each) && isMadeOf.some((isOf) => isOf(each))).length;
  const [rifleCount, loadCount] = [madeOf(rifles), madeOf(loads)];
  const batchCount = reloadBatches.filter(
    (batch) => isPersonalItemVisible(batch) && isLoadedOf.some((isOf) => isOf(batch)),
  ).length;
  return [
    rifleCount > 0 ? counted(rifleCount, 'rifle') : [],
    loadCount > 0 ? counted(loadCount, 'load') : [],
    batchCount > 0 ? (batchCount === 1 ? '1 batch' : `${batchCount} batches`) : [],
  ].flat();
}

/** What a new name changes beside the part, for whoever is asked about that alone; empty where nothing is made with it. */
export function renamedAlong(document: NamingParts, id: string, typed: string): string {
  const part = document.components.find((each) => each.id === id);
  const now = typed.trim();
  const users = part && memberOf(part) && now && now !== part.name ? usersOf(part, document) : [];
  return users.length > 0 ? `“${now}” then stands in ${listed(users)}, too.` : '';
}

const RECORD = 'a record';

/** What there is already by the name that a part is about to get: nobody takes one part for another in haste who reads that. */
function knownOfName(
  part: ComponentRecord,
  now: string,
  { components, rifles, loads, reloadBatches, publishedCharges }: NamingParts,
): string[] {
  const member = memberOf(part) ?? '';
  const bullet = { bullet: now, bulletWeightGrains: bulletWeight(part.values) ?? 0 };
  const saying = (all: readonly object[]) =>
    all.some((made) => isPersonalItemVisible(made) && isAmong([now], textOf(membersOf(made)[member])));
  const isPublished = publishedCharges.some(
    (said) =>
      !said.isOtherName &&
      ((member === 'powder' &&
        said.powder !== '' &&
        // Its own, by its former name.
        !isAmong([part.name], said.powder) &&
        mayBeSamePowder(said.powder, now)) ||
        (member === 'bullet' && isOneBullet(said, bullet))),
  );
  return [
    othersCalled(part, now, components).some(isPersonalItemVisible) ? RECORD : [],
    saying(rifles) ? 'rifles' : [],
    saying(loads) ? 'loads' : [],
    saying(reloadBatches) ? 'batches' : [],
    isPublished ? 'a published maximum' : [],
  ].flat();
}

interface RenamedBeside extends Partial<Pick<ComponentRecord, 'values'>> {
  /** What becomes of all that was made with it where it is another part. */
  otherwise?: string;
}

/** What its owner is asked of a part's new name. */
export interface RenamedPart {
  title: string;
  message: string;
  /** What the answers say. */
  same: string;
  other: string;
  /** What the account keeps of the first. */
  keeps?: readonly string[];
  /** Its new name tells another weight than its record, and these rounds may always have held that. */
  asNamed?: { same: string; weightGrains: number };
  /** The former name wasn't wrong: what was entered for it holds on, as the account keeps it. */
  byBothNames?: { same: string; keeps: readonly string[] };
}

/** What the account keeps where both names mean one: nobody has to be asked then for which of them its maxima were looked up. */
function keptOfBoth(
  part: ComponentRecord,
  now: string,
  published: NamingParts['publishedCharges'],
): string[] {
  const member = memberOf(part);
  if ((member !== 'powder' && member !== 'bullet') || areSurelyTwo(member, part.name, now)) return [];
  // Whatever a nickname was taken for, its owner looked up that.
  if (isNicknameOf(member, part.name)) return [];
  const weight = bulletWeight(part.values);
  const entered = published.filter(
    (said) =>
      said.loadId === undefined &&
      isAmong([said[member]], part.name) &&
      (member === 'powder' || !weight || said.bulletWeightGrains === weight),
  );
  return answersLookedUp(entered.map(lineOf), [part.name, now], member)[0]!.keeps.slice();
}

/**
 * What only the owner knows of a part's new name, or a bullet's new weight: whether loads and plans that were made with it go by that, too.
 * Undefined where there are none, or both surely mean one.
 */
export function renamedPart(
  document: NamingParts,
  id: string,
  typed: string,
  { otherwise, values }: RenamedBeside = {},
): RenamedPart | undefined {
  const { components, publishedCharges } = document;
  const part = components.find((each) => each.id === id);
  const member = part && memberOf(part);
  const now = typed.trim();
  const [, weight] = (part && otherWeights(part, { values })) ?? [];
  if (!part || !member || now === '' || (isSurelySame(part, now) && !weight)) return undefined;
  const others = othersCalled(part, part.name, components).filter(isPersonalItemVisible);
  const bullet = { bullet: part.name, bulletWeightGrains: bulletWeight(part.values) ?? 0 };
  const isPlanned =
    // Plans go on to tell of the other one.
    others.length === 0 &&
    toldByPlans(publishedCharges).some(
      (said) =>
        (member === 'powder' && said.powder !== '' && mayBeSamePowder(said.powder, part.name)) ||
        (member === 'bullet' && isOneBullet(said, bullet)),
    );
  const users = [...usersOf(part, document), isPlanned && 'development plans'].filter(Boolean);
  if (users.length === 0) return undefined;
  const followed =
    member === 'scope'
      ? 'it is called so there, too, and the zero stays'
      : 'all that you made with it goes by that';
  const [records, keep] = others.length > 1 ? ['records', 'keep'] : ['record', 'keeps'];
  const asked = isNextLot(part.name, now) ? 'lot' : member;
  const known =
    now === part.name ? [] : knownOfName({ ...part, values: values ?? part.values }, now, document);
  // No book has a line for a nickname: nothing was looked up for that.
  const isInBook = !isNicknameOf(member, now);
  const isTrue = [
    now !== part.name && `“${now}” is ${isInBook ? 'its true name' : 'another name for it'}`,
    weight && `it always had ${weight} gr`,
  ];
  const same = `SAME ${asked.toUpperCase()}`;
  const recorded = member === 'bullet' && !weight ? bullet.bulletWeightGrains : 0;
  const named =
    recorded > 0
      ? otherWeightInName({ cartridge: '', bullet: now, bulletWeightGrains: recorded })
      : undefined;
  const ofOthers = [
    named &&
      ` That name says ${named} gr, and its record ${recorded} gr: which of them did these rounds always hold?`,
    others.length > 0 && ` Your other ${records} of “${part.name}” ${keep} that name.`,
    known.length > 0 && ` “${now}” has ${listed(known)} of its own here: ${same} makes the two one.`,
    // Whoever takes the name back needs the record that had it.
    known.includes(RECORD) &&
      ' Both records stay among your parts. Once one of them is deleted for good, the other has all that was made with both.',
  ].filter(Boolean);
  const both = named || weight || now === part.name ? [] : keptOfBoth(part, now, publishedCharges);
  if (both.length > 0 && isInBook) {
    ofOthers.push(
      ` If both are right names of one ${asked}, press ${same} BY TWO NAMES: what your book gives for “${part.name}” then holds for it.`,
    );
  }
  return {
    title: `The same ${asked}?`,
    message: `You have ${listed(users as string[])} with “${part.name}”. If ${listed(isTrue.flatMap((each) => each || []))}, ${followed}.${ofOthers.join('')} If it is another ${asked}, ${otherwise ?? `“${part.name}” stays as it is`}.`,
    same: named ? `${same}, ${recorded} GR` : same,
    other: `ANOTHER ${asked.toUpperCase()}`,
    ...(both.length > 0 &&
      (isInBook ? { byBothNames: { same: `${same} BY TWO NAMES`, keeps: both } } : { keeps: both })),
    ...(named && { asNamed: { same: `${same}, ${named} GR`, weightGrains: named } }),
  };
}

/** The other parts that nothing tells from this one. What its owner hasn't typed tells it from none. */
const twinsOf = (
  { components }: Pick<NamingParts, 'components'>,
  typed: ComponentRecord,
  isTwin = isOnePartTwice,
): ComponentRecord[] =>
  components.filter((other) => {
    const { catalogReference = other.catalogReference } = typed;
    const values = withLacking(typed.values, other.values, []);
    const isOther = other.id !== typed.id && isPersonalItemVisible(other);
    return isOther && isTwin({ ...typed, catalogReference, values }, other);
  });

/**
 * The part that a load or rifle has named and nobody has written anything of yet. Whoever enters it by itself completes that,
 * and makes no second one.
 */
export function partToComplete(
  document: Pick<NamingParts, 'components'>,
  typed: ComponentRecord,
): ComponentRecord | undefined {
  const isNew = document.components.every(({ id }) => id !== typed.id);
  const [noted, ...others] = isNew ? twinsOf(document, typed, isOneProduct) : [];
  // With a lot, it is a can of its own.
  if (!noted || others.length > 0 || !isNotedByItself(noted) || lotOfPart(noted)) return undefined;
  const { manufacturer, model, partNumber, notes } = noted;
  return [manufacturer, model, partNumber, ownNote(notes)].every((text) => !text) ? noted : undefined;
}

/** Whoever enters a part may have forgotten that it is there. */
export function secondRecordDoubt(document: NamingParts, typed: ComponentRecord): Doubt | undefined {
  // One question is enough.
  if (renamedPart(document, typed.id, typed.name, typed) || partToComplete(document, typed)) return undefined;
  const [known] = twinsOf(document, typed);
  return (
    known && {
      message: `“${known.name}” is among your parts already, and nothing tells this one from it. EDIT on its card adds to that one. Is this a second one?`,
      kept: 'YES, A SECOND ONE',
    }
  );
}
