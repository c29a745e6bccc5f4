import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { Notice } from '../core/asking';
import type { LocalData } from '../document/local-data';
import { UNKNOWN_DAY } from '../records/shot-time';
import { textOf } from '../shared/stored-values';
import { localDateOnly, nowMs } from '../shared/times';
import { listed } from '../shared/words';
import type { DaySpan } from '../ui/form/day-span';
import { dateDoubt, daysOf } from '../ui/form/typed-date';
import { factsOfDay, type SaidOfDay } from './earlier-day';

// Of an old hit, its shooter may only know the year, the month or the season: what was changed meanwhile, nobody else can tell.

/** Nobody keeps hits of earlier days. */
const LONG_AGO = '1950-01-01';

/** The first and the last day on which a shot of an earlier day may have been fired; null for one of today, and until it is without doubt. */
export function earlierDays(written: string): DaySpan | null {
  const yesterday = localDateOnly(new Date(nowMs() - 86_400_000));
  if (written === UNKNOWN_DAY) return [LONG_AGO, yesterday];
  const [from, until] = daysOf(written) ?? [];
  if (!from || !until || from >= localDateOnly() || dateDoubt(written)) return null;
  return [from, [until, yesterday].sort()[0]!];
}

type Facts = ReturnType<typeof factsOfDay>;

/** What the shot will be kept with. Where that was another one on the last of its days than on the first, it is left open. */
export function factsOfDays(
  document: LocalData,
  solution: BallisticSolution,
  [from, until]: DaySpan,
  said: SaidOfDay,
): Facts {
  const first = factsOfDay(document, solution, from, said);
  if (from === until) return first;
  const last = factsOfDay(document, solution, until, said);
  const onlyLast = last.filter(({ key }) => !first.some((each) => each.key === key));
  const all = first.map((fact) => {
    const { key, value, choices } = fact;
    // What nobody has to ask by then is as it is now, which stands there last.
    const { value: then = choices.at(-1)?.value, choices: others = [] } =
      last.find((each) => each.key === key) ?? {};
    const added = others.filter((other) => !choices.some((choice) => choice.value === other.value));
    const isKnown = said[key] !== undefined || then === value;
    return { ...fact, value: isKnown ? value : '', choices: [...choices, ...added] };
  });
  return [...all, ...onlyLast];
}

/** The first of these days on which all that was said of the shot can be so. */
export function dayAmong(
  document: LocalData,
  solution: BallisticSolution,
  [from, until]: DaySpan,
  said: SaidOfDay,
): string {
  const box = document.reloadBatches.find(({ id }) => id === said.recipe);
  const [filledOn = from] = daysOf(textOf(box?.loadedAt)) ?? [];
  const isPossible = (day: string) =>
    factsOfDay(document, solution, day, said).every(
      ({ key, choices }) => said[key] === undefined || choices.some(({ value }) => value === said[key]),
    );
  return [from, filledOn, until].find((day) => day >= from && day <= until && isPossible(day)) ?? from;
}

/** Why a shot of a half-known day can't be kept yet. What is open on any day is asked about by itself. */
export function leftOpen(
  document: LocalData,
  solution: BallisticSolution,
  days: DaySpan,
  said: SaidOfDay,
): Notice | null {
  const asked = factsOfDay(document, solution, days[0], said).filter(({ value }) => value === '');
  const open = factsOfDays(document, solution, days, said).filter(
    ({ key, value }) => value === '' && !asked.some((each) => each.key === key),
  );
  return open.length > 0
    ? {
        title: 'What was it then?',
        message: `In the time that you entered, not all stayed as it was. Choose what is right for this shot: ${listed(open.map(({ label }) => `“${label}”`))}.`,
      }
    : null;
}
