import type { DocumentChange } from '../../document/document-store';
import { itemsById } from '../../document/items/items';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { preferStored } from '../../shared/prefer-stored';
import { isSameContent } from '../../shared/same-content';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { nowAfter, nowIso } from '../../shared/times';
import { asOfLotThen } from '../charges/names/words-of-name';
import type { ComponentRecord } from '../record-types';
import { asFiredThen } from '../rounds/fired-brass';
import { attachComponents, type ComponentSpec, type Equipped, type KnownParts } from './components';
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
  isAmong,
  isOnePart,
  namesOf,
  othersCalled,
  partNamesOf,
  renamedParts,
  takenBackIn,
  withNameTakenBack,
} from './part-names';
import { formerlyCalled, otherWeights } from './part-questions';
import { withBulletWeight } from './part-values';
import { withAnswersRenamed } from './renamed-answers';
import { lotsOf, ofTin, partSaid } from './tins';

// A part keeps its record through a new name, and rifles, loads and batches tell of it by name. So does what is published.

/**
 * The document after a part was changed, with what is made of it under its new name, and with its bullet's new weight. `before` is the part as
 * it was.
 */
export function withPartFollowed(document: LocalData, before: ComponentRecord | undefined): LocalData {
  const named = withNameFollowed(document, before);
  const part = document.components.find(({ id }) => id === before?.id);
  if (!part || !before) return named;
  const weights = otherWeights(before, part);
  const weighed = weights ? withWeightFollowed(named, document, before, weights) : named;
  return part.name === before.name ? weighed : withLotsCalled(weighed, before, part.name);
}

const withLotsCalled = (document: LocalData, before: ComponentRecord, name: string): LocalData =>
  lotsOf(before, document.components).reduce(
    (all, lot) => withPartCalled(lot.id, asOfLotThen(name, lot.name))(all),
    document,
  );

/** `document` tells by the part's former name and weight what is made with it. */
function withWeightFollowed(
  named: LocalData,
  document: LocalData,
  before: ComponentRecord,
  [former, bulletWeightGrains]: [former: number, now: number],
): LocalData {
  const [isMade, isLoaded] = [isMadeWith(before, document), isLoadedWith(before, document)];
  const isOwn = isNotOfNamesake(before);
  const weighed = <Said extends object>(said: Said): Said =>
    membersOf(said).bulletWeightGrains === former ? { ...said, bulletWeightGrains } : said;
  const loads = document.loads.map((stored, at) => {
    const load = named.loads[at]!;
    const isOfPart = !stored.catalogReferences?.projectile && isMade(stored) && isOwn(stored);
    const corrected = isOfPart ? weighed(load) : load;
    return corrected === load
      ? load
      : { ...corrected, recipeCorrectedAt: nowIso(), updatedAt: nowAfter(load.updatedAt) };
  });
  const reloadBatches = document.reloadBatches.map((stored, at) => {
    const batch = named.reloadBatches[at]!;
    if (!isLoaded(stored) || !isOwn(stored)) return batch;
    const { loadSaid, bulletWeightGrains: own } = membersOf(batch);
    const { bulletWeighedBefore, ...said } = membersOf(loadSaid);
    // One word on many rounds takes no warning away: where they would get a lighter bullet, each batch asks by itself which one is in it. Only
    // what such a word has made heavier goes back with it.
    const isTakenBack = bulletWeighedBefore === bulletWeightGrains && said.bulletWeightGrains === former;
    if (bulletWeightGrains < former && !isTakenBack) return batch;
    // Whoever had given these rounds another bullet than their load's goes on to say so.
    const isFollowing = !own || own === former;
    const before = isTakenBack || !isFollowing ? {} : { bulletWeighedBefore: former };
    const isSaid = isRecord(loadSaid) && said.bulletWeightGrains === former;
    const corrected = weighed(isSaid ? { ...batch, loadSaid: { ...weighed(said), ...before } } : batch);
    return isSameContent(corrected, batch) ? batch : editedBatch(corrected);
  });
  return { ...named, loads, reloadBatches };
}

function withNameFollowed(document: LocalData, before: ComponentRecord | undefined): LocalData {
  const part = document.components.find(({ id }) => id === before?.id);
  const member = before && memberOf(before);
  if (!part || !before || part.name === before.name || memberOf(part) !== member) return document;
  const isOwn = isNotOfNamesake(before);
  const [isMade, isLoaded] = [isMadeWith(before, document), isLoadedWith(before, document)];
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
  const saidOf = partSaid(before);
  const follow = <Each extends Made>(made: Each): Each => {
    const said = saidOf(textOf(membersOf(made)[member]));
    return said && isOfPart(made)
      ? { ...call(made, ofTin(part.name, said)), updatedAt: nowAfter(made.updatedAt) }
      : made;
  };
  const reloadBatches = document.reloadBatches.map((batch) => {
    const written = textOf(membersOf(batch)[member]);
    const said = saidOf(written);
    const name = said && calledInRounds(member, written, ofTin(part.name, said));
    return name && name !== written && isOfBatch(batch) ? editedBatch(call(batch, name)) : batch;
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

/** The document once a part has its true name, and perhaps weight, as if that had been entered in Parts. */
export const withPartCalled =
  (id: string, name: string, weightGrains?: number): DocumentChange =>
  (document) => {
    const before = document.components.find((part) => part.id === id);
    const components = document.components.map((part) =>
      part === before
        ? {
            ...part,
            name,
            ...(weightGrains && { values: withBulletWeight(part.values, weightGrains) }),
            updatedAt: nowAfter(part.updatedAt),
          }
        : part,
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
      const written = member && textOf(membersOf(made)[member]);
      if (!written || written === part.name) return made;
      const isTakenBack = isAmong(part.namesTakenBack ?? [], written);
      const said = partSaid(part)(written);
      const name = isTakenBack ? part.name : said && ofTin(part.name, said);
      if (!name || name === written) return made;
      const called = calledAnew(made, member, name, namesOf(part));
      const updatedAt = nowAfter(record.updatedAt);
      return { ...(isTakenBack ? withNameTakenBack(called, written, name) : called), updatedAt };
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
