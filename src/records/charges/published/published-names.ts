import { itemsById } from '../../../document/items/items';
import { partKind } from '../../catalog/categories';
import { isOneBullet, tellsNoProduct } from '../../parts/bullet-names';
import { isAmong } from '../../parts/part-names';
import { bulletWeight } from '../../parts/part-values';
import { isSurelyCalled } from '../../parts/surely-called';
import type { ComponentRecord } from '../../record-types';
import { mayBeSamePowder } from '../names/powder-names';
import { tellsProduct } from '../names/which-powder';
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

/** Whether it can be looked up: a nickname is one only here. */
const tells = (part: NamesOfPart['part'], name: string, bulletWeightGrains: number): boolean =>
  part === 'powder' ? tellsProduct(name) : !tellsNoProduct({ bullet: name, bulletWeightGrains });

/** All that a part was called from one of its names to another. */
function namesBetween(names: readonly string[], one: string, other: string): readonly string[] {
  const [today = '', ...earlier] = names;
  const inOrder = [...earlier.filter((name) => name !== today), today];
  const [from, to] = [one, other].map((name) => inOrder.findIndex((each) => isAmong([each], name))) as [
    number,
    number,
  ];
  if (from < 0 || to < 0) return [one, other];
  return from <= to ? inOrder.slice(from, to + 1) : inOrder.slice(to, from + 1).reverse();
}

interface Called {
  part: NamesOfPart['part'];
  name: string;
  /** All names of the part, today's first. */
  names?: readonly string[];
  /** Its owner has only answered that both mean one, which may have been a slip. */
  isSaidToBeOne?: boolean;
}

/**
 * A maximum under another name of its powder or bullet. Where that was called two things meanwhile that may have lines of their own in the book,
 * only its owner knows for which they had looked it up; once they have said so, it is that one's alone.
 */
export function calledToo(
  said: PublishedCharge,
  { part, name, names = [], isSaidToBeOne = false }: Called,
): PublishedCharge[] {
  if (!isSaidToBeOne && isAmong(said.notLookedUpFor ?? [], name)) return [];
  const { bulletWeightGrains } = said;
  const products = namesBetween(names, said[part], name).filter((each) =>
    tells(part, each, bulletWeightGrains),
  );
  const isSure =
    isAmong(said.alsoLookedUpFor ?? [], name) ||
    products.every(
      (each, at) => at === 0 || isSurelyCalled(part, products[at - 1]!, each, bulletWeightGrains),
    );
  const called = { ...said, [part]: name, isOtherName: true };
  if (!said.enteredFor && isSure) return [called];
  const enteredFor = said.enteredFor ?? {
    part,
    name: said[part],
    product: products[0] ?? said[part],
    isSaidToBeOne,
  };
  return [{ ...called, id: statementOf(said), names: undefined, overrules: undefined, enteredFor }];
}

/**
 * What was entered for a powder or bullet that has given that name back since. Its owner may have read the line of either in their book: it
 * holds for both.
 */
function enteredUnderOthers(
  published: readonly PublishedCharge[],
  { components, formerParts = [], statedMaxima = [] }: Named,
): PublishedCharge[] {
  const partsById = itemsById([...components, ...formerParts]);
  return statedMaxima.flatMap((stated) => {
    const calledAnew = (stated.partIds ?? []).flatMap((id) => {
      const record = partsById.get(id) as ComponentRecord | undefined;
      const part = record && PARTS[partKind(record.categoryCode) as keyof typeof PARTS];
      return part && record.name !== stated[part] ? { part, record } : [];
    });
    if (calledAnew.length === 0) return [];
    const entered = published.filter(({ planId }) => planId === stated.id);
    const all = [...entered];
    for (const { part, record } of calledAnew) {
      const { name, values } = record;
      const weight = bulletWeight(values) ?? 0;
      if (all.some((said) => isForPart(said, part, name, weight))) continue;
      const asEntered = all.filter((said) => said[part] === stated[part]);
      all.push(...asEntered.flatMap((said) => calledToo(said, { part, name })));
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
  for (const called of namesOfParts(document)) {
    const { part, names, own, bulletWeightGrains, isSaidToBeOne } = called;
    const isMeant = (said: PublishedCharge, name: string) => isForPart(said, part, name, bulletWeightGrains);
    const ofPart = all.filter((said) => names.some((name) => isMeant(said, name)));
    const under = (name: string) => ({ part, name, names, isSaidToBeOne });
    const others = ofPart
      .filter((said) => own.some((name) => isMeant(said, name)) || !isOfOthers(said, called))
      .flatMap((said) =>
        own
          .filter((name) => !isMeant(said, name))
          .flatMap((name) => calledToo(said, under(name)))
          .map((other) => ({ ...other, names: own })),
      );
    // Questions and warnings call a powder what it is called by now, also where they are about another one; what may be another's line of the book
    // keeps the name that it was entered for.
    const isSurelyNamed = (said: PublishedCharge, name = '') =>
      isMeant(said, name) || calledToo(said, under(name)).some(({ enteredFor }) => !enteredFor);
    const ownNamed =
      part === 'powder'
        ? ofPart.filter((said) => !said.names && own.includes(said.powder) && isSurelyNamed(said, own[0]))
        : [];
    for (const said of ownNamed) all[all.indexOf(said)] = { ...said, names: own };
    all.push(...others);
  }
  return [...all, ...enteredUnderOthers(all, document)];
}
