import { itemsById } from '../../../document/items/items';
import type { LocalData } from '../../../document/local-data';
import { remembered, rememberedFor } from '../../../shared/remembered';
import { textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { partKind } from '../../catalog/categories';
import type { HeldByLoad } from '../../names/former-rounds';
import { isOneBullet } from '../../parts/bullet-names';
import { isAmong, namesOf, ownNames, partNamesOf, renamedParts } from '../../parts/part-names';
import { bulletWeight } from '../../parts/part-values';
import { isSurelyCalled } from '../../parts/surely-called';
import type { ComponentRecord, LoadProfile } from '../../record-types';
import { bulletsSaidToBeOne } from '../names/bullet-question';
import { isSold } from '../names/made-powders';
import { areTwoPowders, mayBeSamePowder } from '../names/powder-names';
import type { PublishedCharge } from './published-charges';
import { statementOf } from './statement-of';

// Maxima are found by the names of powder and bullet, and each of those may have several.

/** Shorter ones stand in the names of other parts, unless a number tells them: "N7". */
const FEWEST_LETTERS = 3;

const isTelling = (name: string): boolean =>
  bareName(name).length >= FEWEST_LETTERS || /\p{L}.*\d/u.test(name);

/** All names of each powder that got another one, today's first. */
export const powderNames = remembered((parts: readonly ComponentRecord[]): readonly (readonly string[])[] =>
  renamedParts(parts)
    .filter(({ categoryCode }) => partKind(categoryCode) === 'powder')
    .map((part) => ownNames(part, parts)),
);

/** What the owner calls their powders, on the shelf and in loads. Whoever has sent a load may call the same one otherwise. */
export const powdersInUse = rememberedFor(
  ['components', 'loads'],
  ({
    components,
    loads,
  }: {
    components: readonly ComponentRecord[];
    loads: readonly Pick<LoadProfile, 'powder' | 'publishedCharge'>[];
  }): string[] => {
    const names = [
      ...components.flatMap(({ categoryCode, name }) => (partKind(categoryCode) === 'powder' ? name : [])),
      ...loads.flatMap(({ powder, publishedCharge }) => (publishedCharge ? [] : textOf(powder))),
    ];
    return [...new Set(names)].filter(Boolean);
  },
);

/** All names of one powder or bullet. */
interface NamesOfPart {
  /** Of its record. */
  id?: string;
  part: 'powder' | 'bullet';
  names: readonly string[];
  bulletWeightGrains: number;
  /** Those that tell of it alone: a former one may be another part's by now. */
  own: readonly string[];
  /** Only by an answer, which may have been a slip. */
  isSaidToBeOne?: boolean;
}

interface Named
  extends Pick<LocalData, 'components'>,
    Partial<Pick<LocalData, 'confirmedChanges' | 'statedMaxima'>> {
  loads: readonly HeldByLoad[];
  /** Those that were deleted for good, and may still be in rounds. They take no name from others. */
  formerParts?: readonly ComponentRecord[];
}

const PARTS = { powder: 'powder', projectile: 'bullet' } as const;

/** What a load was told of its parts' names outlives their records. */
const namesInLoads = remembered((loads: Named['loads']): Omit<NamesOfPart, 'own'>[] =>
  loads.flatMap((load) =>
    (['powder', 'bullet'] as const).flatMap((part) => {
      const names = partNamesOf(load).find((each) => each.length > 1 && isAmong(each, textOf(load[part])));
      return names
        ? { part, names: [load[part], ...names], bulletWeightGrains: load.bulletWeightGrains || 0 }
        : [];
    }),
  ),
);

function namesOfParts({ components, formerParts = [], loads, confirmedChanges = [] }: Named): NamesOfPart[] {
  const ofParts = [components, formerParts].flatMap(renamedParts).flatMap((renamed) => {
    const part = PARTS[partKind(renamed.categoryCode) as keyof typeof PARTS];
    const bulletWeightGrains = bulletWeight(renamed.values) ?? 0;
    return part
      ? {
          id: renamed.id,
          part,
          names: namesOf(renamed),
          own: ownNames(renamed, components),
          bulletWeightGrains,
        }
      : [];
  });
  const isTaken = (name: string, part: NamesOfPart['part']) =>
    components.some(
      (each) =>
        PARTS[partKind(each.categoryCode) as keyof typeof PARTS] === part && isAmong([each.name], name),
    );
  const ofLoads = namesInLoads(loads)
    .filter(
      ({ part, names }) => !ofParts.some((each) => each.part === part && isAmong(each.names, names[0]!)),
    )
    .map((each) => ({
      ...each,
      own: each.names.filter((name, at) => at === 0 || !isTaken(name, each.part)),
    }));
  const said = bulletsSaidToBeOne(confirmedChanges).map((each) => ({
    ...each,
    part: 'bullet' as const,
    own: each.names,
    isSaidToBeOne: true,
  }));
  const telling = [...ofParts, ...ofLoads].map((each) => ({
    ...each,
    names: each.names.filter(isTelling),
    own: each.own.filter(isTelling),
  }));
  // What its owner has said holds for a bullet that is only called “SP”, too: nothing else warns of it any more.
  return [...telling, ...said];
}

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

/** Nobody can look up what a tin is called only here. */
const isNicknameOf = (one: string, other: string): boolean =>
  isSold(one) !== isSold(other) && !areTwoPowders(one, other);

/**
 * A maximum under another name of its powder or bullet. Unless both surely mean one, only its owner knows for which of the two they had looked
 * it up; once they have said so, it is that one's alone.
 */
export function calledToo(
  said: PublishedCharge,
  part: NamesOfPart['part'],
  name: string,
  bulletWeightGrains: number,
  isSaidToBeOne = false,
): PublishedCharge[] {
  if (isAmong(said.notLookedUpFor ?? [], name)) return [];
  const called = { ...said, [part]: name, isOtherName: true };
  const isSure =
    isAmong(said.alsoLookedUpFor ?? [], name) ||
    isSurelyCalled(part, said[part], name, bulletWeightGrains) ||
    (part === 'powder' && isNicknameOf(said.powder, name));
  if (!said.enteredFor && isSure) return [called];
  const enteredFor = said.enteredFor ?? { part, name: said[part], isSaidToBeOne };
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
      all.push(...asEntered.flatMap((said) => calledToo(said, part, name, weight)));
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
    const others = ofPart
      .filter((said) => own.some((name) => isMeant(said, name)) || !isOfOthers(said, called))
      .flatMap((said) =>
        own
          .filter((name) => !isMeant(said, name))
          .flatMap((name) => calledToo(said, part, name, bulletWeightGrains, isSaidToBeOne))
          .map((other) => ({ ...other, names: own })),
      );
    // Questions and warnings call a powder what it is called by now, also where they are about another one.
    const ownNamed =
      part === 'powder' ? ofPart.filter((said) => !said.names && own.includes(said.powder)) : [];
    for (const said of ownNamed) all[all.indexOf(said)] = { ...said, names: own };
    all.push(...others);
  }
  return [...all, ...enteredUnderOthers(all, document)];
}
