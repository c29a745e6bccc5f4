import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { Notice } from '../core/asking';
import type { LocalData } from '../document/local-data';
import { UNKNOWN_DAY } from '../records/shot-time';
import { daysFilled } from '../reloading/book/boxes';
import { isReadLater } from '../shared/read-later';
import { localDateOnly, nowMs } from '../shared/times';
import { listed } from '../shared/words';
import type { DaySpan } from '../ui/form/day-span';
import { dateDoubt, daysOf } from '../ui/form/typed-date';
import { DAY_FACTS, type DayFact, type FactOfDay, factsOfDay, type SaidOfDay } from './earlier-day';
import { daysZeroed } from './zero-that-day';

// Of an old hit, its shooter may only know the year, the month or the season: what was changed meanwhile, nobody else can tell.

/** Nobody keeps hits of earlier days. */
const LONG_AGO = '1950-01-01';

/** The first and the last day on which a shot of an earlier day may have been fired; null for one of today, and until it is without doubt. */
export function earlierDays(written: string): DaySpan | null {
  const today = new Date(nowMs());
  const yesterday = localDateOnly(new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1));
  if (written === UNKNOWN_DAY) return [LONG_AGO, yesterday];
  const [from, until] = daysOf(written) ?? [];
  if (!from || !until || from >= localDateOnly() || dateDoubt(written)) return null;
  return [from, [until, yesterday].sort()[0]!];
}

type Then = readonly [document: LocalData, solution: BallisticSolution, days: DaySpan, said: SaidOfDay];

/** The first and the last of these days, and each between them on which something may have been another one than on both. */
function tellingDays(...[document, { rifleId, loadId }, days]: Then): string[] {
  const [from, until] = days;
  if (from === until) return [from];
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const load = document.loads.find(({ id }) => id === loadId);
  const between = [
    ...(rifle?.formerMounted ?? []).map((former) => localDateOnly(new Date(former.until))),
    ...(rifle ? daysZeroed(document, rifle, days) : []),
    ...(load && !isReadLater(document.reloadBatches) ? daysFilled(load, document) : []),
  ].filter((day) => from < day && day < until);
  return [...new Set([from, ...between.sort(), until])];
}

const factsOfEach = (...then: Then) => {
  const [document, solution, , said] = then;
  return tellingDays(...then).map((day) => ({ day, facts: factsOfDay(document, solution, day, said) }));
};

/** What the shot will be kept with. Where that wasn't the same on all of its days, it is left open. */
export function factsOfDays(...then: Then): FactOfDay[] {
  const [, , , said] = then;
  const each = factsOfEach(...then);
  return DAY_FACTS.flatMap((key) => {
    const ofDays = each.map(({ facts }) => facts.find((fact) => fact.key === key));
    const [fact, ...others] = ofDays.filter((one) => one !== undefined);
    if (!fact) return [];
    const offered = [fact, ...others].flatMap(({ choices }) => choices);
    const choices = [...new Map(offered.map((choice) => [choice.value, choice])).values()];
    const chosen = choices.find(({ value }) => value === said[key])?.value;
    const [value = '', ...more] = new Set(ofDays.map((one) => (one ? one.value : fact.now)));
    return { ...fact, choices, value: chosen ?? (more.length > 0 ? '' : value) };
  });
}

/** The first of these days on which all that was said of the shot can be so. */
export function dayAmong(...then: Then): string {
  const [, , [from], said] = then;
  const each = factsOfEach(...then);
  const chosen = DAY_FACTS.filter((key) => said[key] !== undefined);
  const isPossible = (facts: readonly FactOfDay[], key: DayFact) => {
    const isOfKey = (fact: FactOfDay) => fact.key === key;
    const { choices } = facts.find(isOfKey) ?? {};
    const { now } = each.flatMap((all) => all.facts).find(isOfKey) ?? {};
    return choices ? choices.some(({ value }) => value === said[key]) : [undefined, said[key]].includes(now);
  };
  return each.find(({ facts }) => chosen.every((key) => isPossible(facts, key)))?.day ?? from;
}

/** Why a shot of a half-known day can't be kept yet. What is open on any day is asked about by itself. */
export function leftOpen(...then: Then): Notice | null {
  const [document, solution, [from], said] = then;
  const asked = factsOfDay(document, solution, from, said).filter(({ value }) => value === '');
  const open = factsOfDays(...then).filter(
    ({ key, value }) => value === '' && !asked.some((each) => each.key === key),
  );
  return open.length > 0
    ? {
        title: 'What was it then?',
        message: `In the time that you entered, not all stayed as it was. Choose what is right for this shot: ${listed(open.map(({ label }) => `“${label}”`))}.`,
      }
    : null;
}
