import { localDateOnly } from '../../shared/times';
import { fullYear, monthsCalled, seasonCalled } from './calendar-names';

// Of many a day somebody only knows the year, the month or the season. What they wrote is kept, and here is what it means.

/** The first and the last day that it may have been. */
export type DaySpan = readonly [from: string, until: string];

const YEAR = /^(?:(?:19|20)\d\d|['’]\d\d)$/;
/** "3/23" is no month of the year before: behind a month, people write a year that is no other month. */
const MONTH_FIRST = /^(\d{1,2})\s?[-/.]\s?((?:19|20)\d\d|1[3-9]|[2-9]\d)$/;
const YEAR_FIRST = /^((?:19|20)\d\d)\s?[-/.]\s?(\d{1,2})$/;
const WORD_FIRST = /^([^\s\d.,/-]{2,12})[.,]*[\s-]*(?:(?:de|of)\s+)?['’]?((?:19|20)\d\d|\d\d)$/i;
/** Nobody who writes one means it to the day. */
const ABOUT =
  /^(?:in|about|around|ca\.?|circa|early|mid|late|begin|half|einde?|omstreeks|anfang|mitte|ende)[\s-]+/i;

/** From the first day of one month to the last of another, from 1: 0 is December of the year before. */
function ofMonths(year: string, first: number, last: number): DaySpan {
  const [from, until] = [new Date(Number(year), first - 1, 1), new Date(Number(year), last, 0)];
  return [localDateOnly(from), localDateOnly(until)];
}

/** One winter lies in two years, and south of the equator that is summer. */
const SEASONS = { mild: [3, 11], extreme: [0, 14] } as const;

/** What a day can be that is only half known: "2022", "3/23", "April 2022", "spring '22". Null for a whole one, and where nothing is known. */
export function spanMeant(typed: string): DaySpan | null {
  const text = typed.trim().replace(ABOUT, '');
  if (YEAR.test(text)) return ofMonths(fullYear(text.replace(/['’]/, '')), 1, 12);
  const [, word = '', ofWord = ''] = WORD_FIRST.exec(text) ?? [];
  const season = seasonCalled(word);
  if (season) return ofMonths(fullYear(ofWord), SEASONS[season][0], SEASONS[season][1]);
  const [, yearBefore, monthBehind] = YEAR_FIRST.exec(text) ?? [];
  const [, monthBefore, yearBehind = ofWord] = MONTH_FIRST.exec(text) ?? [];
  const months = word ? monthsCalled(word) : [Number(monthBehind ?? monthBefore)];
  const [first = 0, last = first] = [months[0], months.at(-1)];
  return first >= 1 && last <= 12 ? ofMonths(fullYear(yearBefore ?? yearBehind), first, last) : null;
}
