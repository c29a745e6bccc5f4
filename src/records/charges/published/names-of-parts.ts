import type { LocalData } from '../../../document/local-data';
import { remembered, rememberedFor } from '../../../shared/remembered';
import { listOf, membersOf, textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { partKind } from '../../catalog/categories';
import type { HeldByLoad } from '../../names/former-rounds';
import { isAmong, namesOf, ownNames, partNamesOf, renamedParts } from '../../parts/part-names';
import { bulletWeight } from '../../parts/part-values';
import type { ComponentRecord, LoadProfile } from '../../record-types';
import { bulletsSaidToBeOne } from '../names/bullet-question';
import { nicknamesOf } from '../names/powder-question';

// Each powder and bullet may have several names.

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
export interface NamesOfPart {
  /** Of its record. */
  id?: string;
  part: 'powder' | 'bullet';
  names: readonly string[];
  bulletWeightGrains: number;
  /** Those that tell of it alone: a former one may be another part's by now. */
  own: readonly string[];
  /** What its owner has said to be the same by a former name. */
  nicknames?: readonly string[];
  /** Only by an answer, which may have been a slip. */
  isSaidToBeOne?: boolean;
}

export interface Named
  extends Pick<LocalData, 'components'>,
    Partial<Pick<LocalData, 'confirmedChanges' | 'statedMaxima'>> {
  loads: readonly HeldByLoad[];
  /** Those that were deleted for good, and may still be in rounds. They take no name from others. */
  formerParts?: readonly ComponentRecord[];
}

export const PARTS = { powder: 'powder', projectile: 'bullet' } as const;

/** What a load was told of its parts' names outlives their records. */
const namesInLoads = remembered((loads: Named['loads']): Omit<NamesOfPart, 'own'>[] =>
  loads.flatMap((load) =>
    (['powder', 'bullet'] as const).flatMap((part) => {
      const names = partNamesOf(load).find((each) => each.length > 1 && isAmong(each, textOf(load[part])));
      const kind = part === 'powder' ? 'powder' : 'projectile';
      const id = listOf(membersOf(load).componentAttachments)
        .map(membersOf)
        .find(({ role }) => role === kind)?.componentId;
      return names
        ? {
            ...(typeof id === 'string' && { id }),
            part,
            names: [load[part], ...names],
            bulletWeightGrains: load.bulletWeightGrains || 0,
          }
        : [];
    }),
  ),
);

export function namesOfParts({
  components,
  formerParts = [],
  loads,
  confirmedChanges = [],
}: Named): NamesOfPart[] {
  const ofParts = [components, formerParts].flatMap(renamedParts).flatMap((renamed) => {
    const part = PARTS[partKind(renamed.categoryCode) as keyof typeof PARTS];
    const bulletWeightGrains = bulletWeight(renamed.values) ?? 0;
    return part
      ? {
          id: renamed.id,
          part,
          names: namesOf(renamed),
          own: ownNames(renamed, components),
          nicknames:
            part === 'powder'
              ? nicknamesOf(
                  namesOf(renamed).filter((name) => name !== renamed.name),
                  confirmedChanges,
                )
              : [],
          bulletWeightGrains,
        }
      : [];
  });
  const isTaken = (name: string, part: NamesOfPart['part']) =>
    components.some(
      (each) =>
        PARTS[partKind(each.categoryCode) as keyof typeof PARTS] === part && isAmong([each.name], name),
    );
  const isOwnOf = (each: Omit<NamesOfPart, 'own'>, made: (typeof ofParts)[number]) =>
    each.part === made.part && isAmong(made.names, each.names[0]!);
  const inLoads = namesInLoads(loads).map((each) => ({
    ...each,
    own: each.names.filter((name, at) => at === 0 || !isTaken(name, each.part)),
  }));
  const ofLoads = inLoads.filter((each) => !ofParts.some((made) => isOwnOf(each, made)));
  // A load that came in a file knows names that its part's record here never had.
  const all = ofParts.map((made) => {
    const known = inLoads.filter((each) => each.id === made.id && isAmong([made.names[0]!], each.names[0]!));
    const joined = (names: readonly string[], more: readonly (readonly string[])[]) => [
      ...new Set([names[0]!, ...more.flat(), ...names.slice(1)]),
    ];
    return known.length > 0
      ? {
          ...made,
          names: joined(
            made.names,
            known.map(({ names }) => names),
          ),
          own: joined(
            made.own,
            known.map(({ own }) => own),
          ),
        }
      : made;
  });
  const said = bulletsSaidToBeOne(confirmedChanges).map((each) => ({
    ...each,
    part: 'bullet' as const,
    own: each.names,
    isSaidToBeOne: true,
  }));
  const telling = [...all, ...ofLoads].map((each) => ({
    ...each,
    names: each.names.filter(isTelling),
    own: each.own.filter(isTelling),
  }));
  // What its owner has said holds for a bullet that is only called “SP”, too: nothing else warns of it any more.
  return [...telling, ...said];
}
