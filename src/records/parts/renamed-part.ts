import type { DocumentChange } from '../../document/document-store';
import { itemsById } from '../../document/items/items';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { preferStored } from '../../shared/prefer-stored';
import { listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { nowAfter, nowIso } from '../../shared/times';
import { counted, listed } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { ownNote } from '../app-notes';
import { partKind } from '../catalog/categories';
import { lotIn, mayBeSamePowder } from '../charges/names/powder-names';
import { toldByPlans } from '../charges/published/published-charges';
import { isOnePartTwice } from '../names/namesakes';
import { otherWeightInName } from '../plausible/plausible-weight';
import type { ComponentRecord, LoadProfile } from '../record-types';
import { asFiredThen } from '../rounds/fired-brass';
import { type Bullet, isOneBullet, mayBeOneBullet } from './bullet-names';
import {
  attachComponents,
  type ComponentSpec,
  type Equipped,
  isNotedByItself,
  type KnownParts,
} from './components';
import {
  editedBatch,
  isLoadedWith,
  isMadeWith,
  type Made,
  MEMBERS,
  type Member,
  memberOf,
} from './made-with';
import {
  calledAnew,
  haveSameNumbers,
  isAmong,
  isOnePart,
  namesOf,
  othersCalled,
  partNamesOf,
  renamedParts,
  takenBackIn,
  withNameTakenBack,
} from './part-names';
import { bulletWeight } from './part-values';
import { withAnswersRenamed } from './renamed-answers';
import { isSurelyCalled } from './surely-called';

// A part keeps its record through a new name, and rifles, loads and batches tell of it by name. So does what is published.

/** Both weights of a bullet that got another one. */
function otherWeights(
  before: ComponentRecord,
  { values }: Partial<Pick<ComponentRecord, 'values'>>,
): [former: number, now: number] | undefined {
  const [former, now] = [before.values, values].map((all) => bulletWeight(all));
  return memberOf(before) === 'bullet' && former && now && former !== now ? [former, now] : undefined;
}

/**
 * The document after a part was changed, with what is made of it under its new name, and with its bullet's new weight. `before` is the part as
 * it was.
 */
export function withPartFollowed(document: LocalData, before: ComponentRecord | undefined): LocalData {
  const named = withNameFollowed(document, before);
  const part = document.components.find(({ id }) => id === before?.id);
  const weights = part && before && otherWeights(before, part);
  if (!weights) return named;
  const [former, bulletWeightGrains] = weights;
  const [isMade, isOwn] = [isMadeWith(before, document.components), isNotOfNamesake(before)];
  const reweighed = new Set(
    document.loads
      .filter((load) => load.bulletWeightGrains === former && !load.catalogReferences?.projectile)
      .filter((load) => isMade(load) && isOwn(load))
      .map(({ id }) => id),
  );
  // Only their record was wrong: each of their batches asks by itself which bullet is in it.
  const loads = named.loads.map((load) =>
    reweighed.has(load.id)
      ? { ...load, bulletWeightGrains, recipeCorrectedAt: nowIso(), updatedAt: nowAfter(load.updatedAt) }
      : load,
  );
  return { ...named, loads };
}

function withNameFollowed(document: LocalData, before: ComponentRecord | undefined): LocalData {
  const part = document.components.find(({ id }) => id === before?.id);
  const member = before && memberOf(before);
  if (!part || !before || part.name === before.name || memberOf(part) !== member) return document;
  const isOwn = isNotOfNamesake(before);
  const [isMade, isLoaded] = [isMadeWith(before, document.components), isLoadedWith(before, document)];
  const isOfPart = (made: Made) => isMade(made) && isOwn(made);
  const isOfBatch = (batch: StoredRecord) => isLoaded(batch) && isOwn(batch);
  const isInUse =
    [...document.rifles, ...document.loads].some(isOfPart) || document.reloadBatches.some(isOfBatch);
  // Nothing was ever made with a second record: what tells of their name means the first.
  const known = [...new Set([...(before.names ?? []), before.name])];
  const own = known.filter((name) => isInUse || othersCalled(before, name, document.components).length === 0);
  // What is published goes by a part's names. Whoever takes one back takes it from all of them: it may be another part's. Only an earlier
  // name takes a later one back: one that it had for a while says nothing against its first.
  const earlier = known.slice(0, known.indexOf(before.name));
  const isTakenBack = (member === 'powder' || member === 'bullet') && isAmong(earlier, part.name);
  const inRounds = own.map((name) => calledInRounds(member, name, part.name));
  const names = [...new Set([...own, part.name, ...inRounds])].filter(
    (name) => !isTakenBack || name !== before.name,
  );
  const takenBack = [...(before.namesTakenBack ?? []), ...(isTakenBack ? [before.name] : [])];
  const namesTakenBack = takenBack.filter((name) => !isAmong(names, name));
  const components = document.components.map((each) =>
    each === part ? { ...part, names, namesTakenBack } : each,
  );
  if (!member) return { ...document, components };

  const call = <Each extends object>(made: Each, name = part.name): Each => {
    const called = calledAnew(made, member, name, names);
    return isTakenBack ? withNameTakenBack(called, before.name, name) : called;
  };
  const follow = <Each extends Made>(made: Each): Each =>
    isOfPart(made) ? { ...call(made), updatedAt: nowAfter(made.updatedAt) } : made;
  const reloadBatches = document.reloadBatches.map((batch) => {
    const said = textOf(membersOf(batch)[member]);
    const name = calledInRounds(member, said, part.name);
    return name !== said && isOfBatch(batch) ? editedBatch(call(batch, name)) : batch;
  });
  const [rifles, loads] = [document.rifles.map(follow), document.loads.map(follow)];
  const confirmedChanges = withAnswersRenamed({ ...document, rifles, loads });
  return { ...document, components, rifles, loads, reloadBatches, confirmedChanges };
}

/**
 * Whether what bears a part's present name has it from that, and not from another one that was called so before: a name that was given
 * in haste takes nothing of that along when it is taken back.
 */
function isNotOfNamesake(part: ComponentRecord): (made: object) => boolean {
  const member = memberOf(part) ?? '';
  const former = namesOf(part).filter((name) => !isAmong([part.name], name));
  return (made) => {
    const { [member]: said, componentAttachments, loadSaid } = membersOf(made);
    const name = textOf(said);
    return (
      former.length === 0 ||
      !isAmong([part.name], name) ||
      partNamesOf(made).some(
        (names) => isAmong(names, name) && former.some((each) => isAmong(names, each)),
      ) ||
      isAmong([textOf(membersOf(loadSaid)[member])], name) ||
      listOf(componentAttachments).some((each) => membersOf(each).componentId === part.id)
    );
  };
}

/** The document once a part has its true name, as if that had been entered in Parts. */
export const withPartCalled =
  (id: string, name: string): DocumentChange =>
  (document) => {
    const before = document.components.find((part) => part.id === id);
    const components = document.components.map((part) =>
      part === before ? { ...part, name, updatedAt: nowAfter(part.updatedAt) } : part,
    );
    return withPartFollowed({ ...document, components }, before);
  };

/** What a part of rounds is called once it has another name: their cases were fired as often as was said when they were loaded. */
const calledInRounds = (member: Member | undefined, said: string, name: string): string =>
  member === 'brass' ? asFiredThen(name, said) : name;

/** The document after it has met another phone's, whose new records may still say what a part was called before. */
export function withNamesHeard(document: LocalData): LocalData {
  const parts = new Map(renamedParts(document.components).map((part) => [part.id, part]));
  if (parts.size === 0) return document;
  const hear = <Each extends Made>(record: Each): Each =>
    record.componentAttachments.reduce((made, { componentId }) => {
      const part = parts.get(componentId);
      const member = part && memberOf(part);
      const said = member && textOf(membersOf(made)[member]);
      if (!said || said === part.name) return made;
      const isTakenBack = isAmong(part.namesTakenBack ?? [], said);
      if (!isTakenBack && !isAmong(namesOf(part), said)) return made;
      const called = calledAnew(made, member, part.name, namesOf(part));
      const updatedAt = nowAfter(record.updatedAt);
      return { ...(isTakenBack ? withNameTakenBack(called, said, part.name) : called), updatedAt };
    }, record);
  const [rifles, loads] = [document.rifles.map(hear), document.loads.map(hear)];
  const loadsById = itemsById(loads);
  const heardBatches = document.reloadBatches.map((batch) =>
    withNamesOfLoad(batch, loadsById.get(textOf(membersOf(batch).loadId))),
  );
  const reloadBatches = preferStored(document.reloadBatches, heardBatches);
  const confirmedChanges = withAnswersRenamed({ ...document, rifles, loads });
  return preferStored(document, { ...document, rifles, loads, reloadBatches, confirmedChanges });
}

/** A batch calls its parts what its load did when it was logged; what was typed for its rounds alone stays. */
function withNamesOfLoad(batch: StoredRecord, load: object = {}): StoredRecord {
  const groups = partNamesOf(load);
  if (groups.length === 0) return batch;
  const namesTakenBack = takenBackIn(load);
  const [says, said, ofLoad] = [batch, membersOf(batch).loadSaid, load].map(membersOf) as [
    Stored,
    Stored,
    Stored,
  ];
  const nameOf = (member: Member) => calledInRounds(member, textOf(says[member]), textOf(ofLoad[member]));
  const renamed = OF_ROUNDS.filter(
    (member) =>
      says[member] !== nameOf(member) &&
      says[member] === said[member] &&
      isOnePart({ partNames: groups, namesTakenBack }, textOf(says[member]), textOf(ofLoad[member])),
  );
  if (renamed.length === 0) return batch;
  const called = renamed.reduce((made, member) => {
    const [former, name] = [textOf(says[member]), nameOf(member)];
    const names = groups.find((each) => isAmong(each, former));
    const called = calledAnew(made, member, name, names);
    return Object.hasOwn(namesTakenBack, former) ? withNameTakenBack(called, former, name) : called;
  }, batch);
  return editedBatch(called);
}

const OF_ROUNDS = ['bullet', 'powder', 'primer', 'brass'] as const;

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
      isAmong(namesOf(part), typed) &&
      !isSurelySame({ ...part, names: [] }, typed),
  );
  const isTaken = renamed && components.some((part) => isOfKind(part) && isAmong([part.name], typed));
  return isTaken ? undefined : renamed;
}

const isAsked = (role: string): role is keyof typeof MEMBERS => Object.hasOwn(MEMBERS, role);

/**
 * Attaches parts by their names. Whoever has written a part's former name has said by then that they mean another one: the record
 * isn't made with the renamed part any more.
 */
export function attachNamed<Item extends Pick<Made, 'componentAttachments' | 'partNames'>>(
  parts: KnownParts,
  record: Item,
  specs: readonly (ComponentSpec & { role: string })[],
): Equipped<Item> {
  const named = specs.map((part) => ({
    ...part,
    isAnother: isAsked(part.role) && formerlyCalled(parts.components, part.role, part.name) !== undefined,
  }));
  const others = named.filter(({ isAnother }) => isAnother);
  if (others.length === 0) return attachComponents(parts, record, named);
  const partNames = record.partNames?.filter((names) => !others.some(({ name }) => isAmong(names, name)));
  return attachComponents(parts, { ...record, partNames }, named);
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
      instead: part.name,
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
  const isOfPart = isMadeWith(part, document.components);
  const madeOf = (all: readonly Made[]) =>
    all.filter((each) => isPersonalItemVisible(each) && isOfPart(each)).length;
  const [rifleCount, loadCount] = [madeOf(rifles), madeOf(loads)];
  const batchCount = reloadBatches.filter(isPersonalItemVisible).filter(isLoadedWith(part, document)).length;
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
      ((member === 'powder' && said.powder !== '' && mayBeSamePowder(said.powder, now)) ||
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
  const isTrue = [now !== part.name && `“${now}” is its true name`, weight && `it always had ${weight} gr`];
  const stays = member === 'bullet' && !weight ? bullet.bulletWeightGrains : 0;
  const inName = stays > 0 && otherWeightInName({ cartridge: '', bullet: now, bulletWeightGrains: stays });
  const ofOthers = [
    // A box that was misread gets its true name, and its weight stays behind: loads would go by that.
    inName &&
      ` Its name says ${inName} gr, and its weight is ${stays} gr here: correct that first, if the box says so, too.`,
    others.length > 0 && ` Your other ${records} of “${part.name}” ${keep} that name.`,
    known.length > 0 &&
      ` “${now}” has ${listed(known)} of its own here: SAME ${asked.toUpperCase()} makes the two one.`,
    // Whoever takes the name back needs the record that had it.
    known.includes(RECORD) && ' Both records stay among your parts.',
  ].filter(Boolean);
  return {
    title: `The same ${asked}?`,
    message: `You have ${listed(users as string[])} with “${part.name}”. If ${listed(isTrue.flatMap((each) => each || []))}, ${followed}.${ofOthers.join('')} If it is another ${asked}, ${otherwise ?? `“${part.name}” stays as it is`}.`,
    same: `SAME ${asked.toUpperCase()}`,
    other: `ANOTHER ${asked.toUpperCase()}`,
  };
}

/** The other parts that nothing tells from this one. What its owner hasn't typed tells it from none. */
const twinsOf = (
  { components }: Pick<NamingParts, 'components'>,
  typed: ComponentRecord,
): ComponentRecord[] =>
  components.filter((other) => {
    const { catalogReference = other.catalogReference } = typed;
    const values = bulletWeight(typed.values) ? typed.values : other.values;
    const isOther = other.id !== typed.id && isPersonalItemVisible(other);
    return isOther && isOnePartTwice({ ...typed, catalogReference, values }, other);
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
  const [noted, ...others] = isNew ? twinsOf(document, typed) : [];
  if (!noted || others.length > 0 || !isNotedByItself(noted)) return undefined;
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
