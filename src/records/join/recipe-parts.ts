import { fieldTimesOf, namesOfField } from '../../document/items/fields';
import type { SettleChoices } from '../../document/join/join-fields';
import { markOf, RECIPE_PARTS, type RecipePart, recipeMark } from '../../document/join/lineage';
import { asNamedAlike } from '../parts/part-names';
import type { LoadProfile } from '../record-types';
import { RECIPE } from './record-fields';

// The recipe is one field, of which a phone may change a part and say nothing of the rest.

const recipeParts = Object.keys(RECIPE_PARTS) as RecipePart[];

export const partsIn = (load: LoadProfile, parts: readonly RecipePart[]): Partial<LoadProfile> => {
  const members = parts.flatMap<keyof LoadProfile>((part) => RECIPE_PARTS[part]);
  return Object.fromEntries(members.map((member) => [member, load[member]]));
};

/** Two versions of a load that say each part by its name, too, so that its time is kept like a field’s. */
export const withRecipeParts = (...both: [LoadProfile, LoadProfile]): [object, object] => {
  const [before, now] = asNamedAlike(...both);
  const said = (load: LoadProfile) =>
    Object.fromEntries(recipeParts.map((part) => [part, partsIn(load, [part])]));
  return [
    { ...before, ...said(before) },
    { ...now, ...said(now) },
  ];
};

/**
 * Which phone has changed this part of the recipe. A former value that came back, as when a measured one is taken out of the load,
 * is known by its time only; what an older release wrote, by its value.
 */
export const changerOf = (
  part: RecipePart,
  ...[, local, remote, changedBy]: Parameters<SettleChoices<LoadProfile>>
): ReturnType<typeof changedBy> => {
  const byValue = changedBy(recipeMark(local, part), recipeMark(remote, part));
  // The time stands under each of its names.
  const [name] = namesOfField(part);
  const [own, others] = [local, remote].map((load) => markOf(load.id, fieldTimesOf(load).fields[name!]));
  return (byValue && own && others && changedBy(own, others)) || byValue;
};

/** The time of each part comes from the phone whose value stands. */
export const withPartTimes: SettleChoices<LoadProfile> = (choices) => {
  const recipe = choices.get(RECIPE);
  if (!recipe) return choices;
  const { side, met = {} } = recipe;
  const otherSide = side === 'local' ? 'remote' : 'local';
  const times = recipeParts.map((part) => {
    const isMet = Object.hasOwn(met, RECIPE_PARTS[part][0]);
    return [part, { side: isMet ? otherSide : side, isContested: false }] as const;
  });
  return new Map([...choices, ...times]);
};
