import type { LocalData } from '../../document/local-data';
import { membersOf, textOf } from '../../shared/stored-values';
import { answerTo } from '../called-right';
import { areSoldAsTwo } from '../charges/names/made-powders';
import { isAmong, NAMED, partNamesOf } from './part-names';

type Named = { id: string; notes?: string };

/** The former names of a record's parts, with those that they have by now. What stands on two tins is another thing to answer for. */
const renamedIn = (made: Named): [former: string, now: string][] =>
  NAMED.flatMap((member) => {
    const now = textOf(membersOf(made)[member]);
    const names = partNamesOf(made).find((each) => isAmong(each, now)) ?? [];
    return names
      .filter((name) => name !== now && !areSoldAsTwo(name, now))
      .sort((one, other) => other.length - one.length)
      .map((name): [string, string] => [name, now]);
  });

/** A new name may hold the former one: “N140” is no second time “Vihtavuori N140”. */
const calledNow = (text: string, former: string, now: string): string =>
  text
    .split(now)
    .map((rest) => rest.replaceAll(former, now))
    .join(now);

/**
 * An account’s answers, with those on renamed parts also as their questions are put by now: whoever has kept a value for a powder has kept
 * it whatever that is called.
 */
export function withAnswersRenamed({
  confirmedChanges,
  rifles,
  loads,
}: Pick<LocalData, 'confirmedChanges' | 'rifles' | 'loads'>): string[] {
  const anew = [...rifles, ...loads].flatMap((made: Named) => {
    const renamed = renamedIn(made);
    if (renamed.length === 0) return [];
    const starts = [made.id, made.notes?.trim()].flatMap((of) => (of ? answerTo('', of) : []));
    return confirmedChanges.flatMap((answer) => {
      const start = starts.find((each) => answer.startsWith(each));
      if (!start) return [];
      const question = answer.slice(start.length);
      return start + renamed.reduce((text, names) => calledNow(text, ...names), question);
    });
  });
  const all = new Set([...confirmedChanges, ...anew]);
  return all.size > confirmedChanges.length ? [...all] : confirmedChanges;
}
