import { itemsById } from '../../../document/items/items';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { partKind } from '../../catalog/categories';
import { isOneBullet } from '../../parts/bullet-names';
import { isAmong } from '../../parts/part-names';
import { bulletWeight } from '../../parts/part-values';
import { areOneLine } from '../../parts/surely-called';
import type { ComponentRecord } from '../../record-types';
import { isOneByAnswer } from '../names/one-by-answer';
import { mayBeSamePowder } from '../names/powder-names';
import { type Named, type NamesOfPart, namesOfParts, PARTS } from './names-of-parts';
import type { PublishedCharge } from './published-charges';
import { statementOf } from './statement-of';

// Maxima are found by the names of powder and bullet.

/** Whether a maximum was entered for other records alone: a part may have had their name before, and be another one. */
function isOfNamesakes({ components, statedMaxima = [] }: Named) {
  const partsById = itemsById(components);
  const partIds = new Map(statedMaxima.map((stated) => [stated.id, stated.partIds ?? []]));
  return ({ planId }: PublishedCharge, { id, part }: NamesOfPart): boolean => {
    const ofKind = (partIds.get(planId) ?? []).filter((each) => {
      const record = partsById.get(each) as ComponentRecord | undefined;
      return record && PARTS[partKind(record.categoryCode) as keyof typeof PARTS] === part;
    });
    return id !== undefined && ofKind.length > 0 && !ofKind.includes(id);
  };
}

/** Whether a maximum is for the part that has this name. */
const isForPart = (
  said: PublishedCharge,
  part: NamesOfPart['part'],
  name: string,
  bulletWeightGrains: number,
): boolean =>
  part === 'powder'
    ? said.powder !== '' && mayBeSamePowder(said.powder, name)
    : isOneBullet(said, { bullet: name, bulletWeightGrains });

interface Called {
  part: NamesOfPart['part'];
  name: string;
  /** Its owner has only answered that both mean one, which may have been a slip. */
  isSaidToBeOne?: boolean;
  /** It is its part's own name, and the owner has said that both mean one. */
  isSure?: boolean;
}

/**
 * A maximum under another name of its powder or bullet. Unless both surely mean one, only its owner knows for which of the two they had looked it
 * up; once they have said so, it is that one's alone.
 */
export function calledToo(
  said: PublishedCharge,
  { part, name, isSaidToBeOne = false, isSure = false }: Called,
): PublishedCharge[] {
  if (!(isSaidToBeOne || isSure) && isAmong(said.notLookedUpFor ?? [], name)) return [];
  const called = { ...said, [part]: name, isOtherName: true };
  const isKnown =
    (isSure && !isSaidToBeOne) ||
    isAmong(said.alsoLookedUpFor ?? [], name) ||
    areOneLine(part, said[part], name, said.bulletWeightGrains);
  if (!said.enteredFor && isKnown) return [called];
  const enteredFor = said.enteredFor ?? { part, name: said[part], isSaidToBeOne };
  // What somebody has compared it with, they did under its first name.
  const uncompared = {
    overrules: undefined,
    forRifles: said.forRifles?.map((own) => ({ ...own, overrules: undefined })),
  };
  return [{ ...called, ...uncompared, id: statementOf(said), names: undefined, enteredFor }];
}

/**
 * Whether the owner has entered a maximum for what a part is called today, and for the same rounds otherwise: what they entered for it under another
 * name has nothing more to say here.
 */
function enteredByNow({ statedMaxima = [] }: Named) {
  const byId = new Map(statedMaxima.map((stated) => [stated.id, stated]));
  return (
    said: PublishedCharge,
    id: string | undefined,
    part: NamesOfPart['part'],
    name: string,
  ): boolean => {
    const before = byId.get(said.planId);
    const other = part === 'powder' ? 'bullet' : 'powder';
    return (
      before !== undefined &&
      id !== undefined &&
      statedMaxima.some(
        (own) =>
          own !== before &&
          own.mostGrains > 0 &&
          own.partIds?.includes(id) === true &&
          isAmong([own[part]], name) &&
          isAmong([own[other]], said[other]) &&
          own.bulletWeightGrains === said.bulletWeightGrains &&
          isSameCartridge(own.cartridge, said.cartridge),
      )
    );
  };
}

/**
 * What was entered for a powder or bullet that has given that name back since. Its owner may have read the line of either in their book: it
 * holds for both.
 */
function enteredUnderOthers(published: readonly PublishedCharge[], document: Named): PublishedCharge[] {
  const { components, formerParts = [], statedMaxima = [] } = document;
  const partsById = itemsById([...components, ...formerParts]);
  const isEnteredByNow = enteredByNow(document);
  return statedMaxima.flatMap(({ id: statedId, partIds = [] }) => {
    const entered = published.filter(({ planId }) => planId === statedId);
    const first = entered.find(({ isOtherName }) => !isOtherName);
    if (!first) return [];
    const all = [...entered];
    for (const id of partIds) {
      const record = partsById.get(id) as ComponentRecord | undefined;
      const part = record && PARTS[partKind(record.categoryCode) as keyof typeof PARTS];
      if (!part || isAmong([record.name], first[part])) continue;
      const { name, values } = record;
      const isKnown = entered.some((each) => isForPart(each, part, name, bulletWeight(values) ?? 0));
      if (isKnown || isEnteredByNow(first, id, part, name)) continue;
      // Its other part may have two names, too.
      const alike = all.filter((each) => isAmong([each[part]], first[part]));
      all.push(...alike.flatMap((said) => calledToo(said, { part, name })));
    }
    return all.slice(entered.length);
  });
}

/**
 * What is published for a powder or bullet by one of its names holds for all of them: plans keep the name that they were made with, and
 * so does a load that another phone has made meanwhile.
 */
export function withOtherNames(published: readonly PublishedCharge[], document: Named): PublishedCharge[] {
  const all = [...published];
  const isOfOthers = isOfNamesakes(document);
  const isEnteredByNow = enteredByNow(document);
  for (const called of namesOfParts(document)) {
    const { part, names, own, nicknames = [], bulletWeightGrains, isSaidToBeOne } = called;
    const isMeant = (said: PublishedCharge, name: string) => isForPart(said, part, name, bulletWeightGrains);
    const ofPart = all.filter((said) => [...names, ...nicknames].some((name) => isMeant(said, name)));
    const under = (said: PublishedCharge, name: string): Called => ({
      part,
      name,
      isSaidToBeOne,
      isSure: isOneByAnswer(part, said, { ...said, [part]: name }, document.confirmedChanges ?? []),
    });
    // Questions and warnings call a powder what it is called by now, also where they are about another one; what may be another's line of the book
    // keeps the name that it was entered for.
    const isSurelyNamed = (said: PublishedCharge, name = '') =>
      isMeant(said, name) || calledToo(said, under(said, name)).some(({ enteredFor }) => !enteredFor);
    const others = ofPart
      .filter(
        (said) => [...own, ...nicknames].some((name) => isMeant(said, name)) || !isOfOthers(said, called),
      )
      .flatMap((said) =>
        own
          .filter((name) => !isMeant(said, name) && !isEnteredByNow(said, called.id, part, name))
          .flatMap((name) => calledToo(said, under(said, name)))
          .map((other) => (isSurelyNamed(other, own[0]) ? { ...other, names: own } : other)),
      );
    const ownNamed =
      part === 'powder'
        ? ofPart.filter((said) => !said.names && own.includes(said.powder) && isSurelyNamed(said, own[0]))
        : [];
    for (const said of ownNamed) all[all.indexOf(said)] = { ...said, names: own };
    all.push(...others);
  }
  return [...all, ...enteredUnderOthers(all, document)];
}
