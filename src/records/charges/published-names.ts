import { remembered, rememberedFor } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { isOneBullet } from '../bullet-names';
import { partKind } from '../catalog/categories';
import { namesOf, othersCalled, renamedParts } from '../part-names';
import { bulletWeight } from '../part-values';
import type { ComponentRecord, LoadProfile } from '../record-types';
import { mayBeSamePowder } from './powder-names';
import type { PublishedCharge } from './published-charges';

// Maxima are found by the names of powder and bullet, and each of those may have several.

/** Shorter ones stand in the names of other parts. */
const FEWEST_LETTERS = 4;

/** The names that are surely a part's own: a former one is another part's, once that has it. */
const ownNames = (part: ComponentRecord, parts: readonly ComponentRecord[]): string[] =>
  namesOf(part).filter((name) => name === part.name || othersCalled(part, name, parts).length === 0);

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

/**
 * What is published for a powder or bullet by one of its names holds for all of them: plans keep the name that they were made with, and
 * so does a load that another phone has made meanwhile.
 */
export function withOtherNames(
  published: readonly PublishedCharge[],
  parts: readonly ComponentRecord[],
): PublishedCharge[] {
  const all = [...published];
  for (const part of renamedParts(parts)) {
    const kind = partKind(part.categoryCode);
    if (kind !== 'powder' && kind !== 'projectile') continue;
    const bulletWeightGrains = bulletWeight(part.values) ?? 0;
    const isMeant = (said: PublishedCharge, name: string) =>
      kind === 'powder'
        ? said.powder !== '' && mayBeSamePowder(said.powder, name)
        : isOneBullet(said, { bullet: name, bulletWeightGrains });
    const isTelling = (name: string) => bareName(name).length >= FEWEST_LETTERS;
    const names = ownNames(part, parts).filter(isTelling);
    const others = all.flatMap((said) =>
      // What was published for it under a name that it shares with another part goes on to hold for both.
      namesOf(part).some((name) => isTelling(name) && isMeant(said, name))
        ? names
            .filter((name) => !isMeant(said, name))
            .map((name) => ({
              ...said,
              [kind === 'powder' ? 'powder' : 'bullet']: name,
              isOtherName: true,
              names,
            }))
        : [],
    );
    all.push(...others);
  }
  return all;
}
