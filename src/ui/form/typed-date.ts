import { isoTimeOrNull } from '../../shared/record-integrity';
import { dayText, localDateOnly, nowMs, twoDigits } from '../../shared/times';
import { daysAgo, fullYear, isMonthInFull, isWeekday, monthsCalled } from './calendar-names';
import { type DaySpan, spanMeant } from './day-span';
import type { Doubt } from './fields';

const YEAR_FIRST = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})$/;
const YEAR_LAST = /^(\d{1,2})\s?([-/.])\s?(\d{1,2})\s?([-/.])\s?(\d{4}|\d{2})$/;
/** "7 June 1995", "7-Jun-95", "1er juin 1995", "7 de junio de 1995", "7 June '95" */
const DAY_AND_WORD =
  /^(\d{1,2})(?:\.|st|nd|rd|th|er|º)?[\s/-]*(?:(?:de|of)\s+)?([^\s\d.,/-]{3,12})\.?,?[\s/-]*(?:de\s+)?['’]?(\d{4}|\d\d)$/i;
const WORD_AND_DAY = /^([^\s\d.,/-]{3,12})\.?[\s-]+(\d{1,2}(?:st|nd|rd|th)?)(?:,?\s+|-)(?=['’]?\d\d)/i;
/** "28.12.", "28 Dec" and "Dec 28th". Without its last point, the second number may be a year, and so may that of "Dec 28". */
const NO_YEAR =
  /^(\d{1,2}\.\s?\d{1,2}\.|\d{1,2}(?:\.|st|nd|rd|th)?[\s-]*(?:of\s+)?[^\s\d.,/-]{3,12}\.?|[^\s\d.,/-]{3,12}\.?[\s-]+\d{1,2}(?:st|nd|rd|th))$/i;
const FIRST_WORD = /^([^\s\d.,]{2,12})[.,]*\s+(?:den\s+)?/;

/**
 * As phones, spreadsheets and chronographs write it: "at 9:20 AM", "T09:20:00Z", "kl. 09:20", "09 h 20 min 33 s". The name of a zone
 * is that of whoever shot.
 */
const TIME =
  /(^|(?<=\d)T|[\s,]+)(?:(?:at|om|um|klo?\.?|à|a las|às|alle ore|v)\s+)?([01]?\d|2[0-3])(?::|\s?h\s?)([0-5]\d)(?:(?::|\s?min\s?)([0-5]\d(?:\.\d+)?)(?:\s?s\b)?)?(?:\s*([ap])\.?\s?m\b\.?)?(?:\s*(Z|[+-]\d\d:?\d\d)|\s+(?:UTC|GMT|[CEW]ET|[A-Z]{1,3}[SD]T)\b(?:[+-][\d:]+)?(?:\s\(.+\))?)?(?=[\s,]|$)/i;
/** Some languages have points in it, which behind a whole year can be nothing else. */
const TIME_WITH_POINTS = /(\d{4}[\s,]+(?:klo?\.?\s+)?\d{1,2})\.([0-5]\d)(?:\.([0-5]\d))?(?=\s|$)/i;

/** A text without its time of day, wherever that stands, and the time as records hold it: " 21:20". */
function partedFromTime(text: string): [day: string, time: string] {
  const written = text.replace(TIME_WITH_POINTS, (_, hour, minute, second) =>
    [hour, minute, second].filter(Boolean).join(':'),
  );
  const found = TIME.exec(written);
  if (!found) return [text, ''];
  const [all, before = '', hour, minute, second, half, zone = ''] = found;
  const isOfHalf = half && Number(hour) <= 12;
  const hours = isOfHalf ? (Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hour);
  const time = [twoDigits(hours), minute, second].filter(Boolean).join(':');
  return [
    written.replace(all, ' ').trim(),
    `${before.toUpperCase() === 'T' ? 'T' : ' '}${time}${zone.toUpperCase()}`,
  ];
}

/** "25 Dec 2026" and "Dec 25, 2026" as "2026-12-25", once for each month that the word can mean. */
function inNumbers(text: string): string[] {
  const [, day, word = '', year = ''] = DAY_AND_WORD.exec(text.replace(WORD_AND_DAY, '$2 $1 ')) ?? [];
  const months = monthsCalled(word);
  return months.length > 0 ? months.map((month) => `${fullYear(year)}-${month}-${day}`) : [text];
}

const dayOf = (year: string, month: string | number, day: string | number): string | null => {
  const date = [year, twoDigits(Number(month)), twoDigits(Number(day))].join('-');
  return isoTimeOrNull(`${date}T00:00Z`) && date;
};

/** Few put the year first: where the other end tells a recent day, "27/12/26" is none that is still to come. */
function dayFromYearFirst(year: string, month: string, date: string): string | null {
  const day = dayOf(fullYear(year), month, date);
  const today = localDateOnly();
  const isLately = Number(fullYear(date)) >= Number(today.slice(0, 4)) - 1;
  return day && day > today && (isLately || missingDay(date, month, year)) ? null : day;
}

/** "February 2024 has no 31st", whoever writes one; empty where a month has that day, or no month has it. */
function missingDay(year: string, month: string, date: string): string {
  const [inMonth, day] = [Number(month), Number(date)];
  if (inMonth < 1 || inMonth > 12 || day < 29 || day > 31 || dayOf(fullYear(year), month, date)) return '';
  const name = new Date(Number(fullYear(year)), inMonth - 1).toLocaleDateString('en-GB', {
    month: 'long',
    year: 'numeric',
  });
  return `${name} has no ${day}${day === 31 ? 'st' : 'th'}`;
}

/** The same of a whole text. Where it can be read in two ways, the day comes first. */
function missingDayIn(typed: string): string {
  const [text] = partedFromTime(typed.trim());
  const found = inNumbers(text).map((date) => {
    const [, year, month = '', day = ''] = YEAR_FIRST.exec(date) ?? [];
    if (year) return missingDay(year, month, day);
    const [, first = '', , second = '', , last = ''] = YEAR_LAST.exec(date) ?? [];
    return missingDay(last, second, first) || missingDay(last, first, second);
  });
  return found.find(Boolean) ?? '';
}

/**
 * Where points stand between them, the day comes first; with "7/3" nobody knows which of them is the month, and a year of two
 * digits may stand at either end, unless another sign sets it apart: "25/8-06".
 */
function daysFromYearLast([, first = '', between, second = '', behind, last = '']: RegExpExecArray) {
  const year = fullYear(last);
  const dayFirst = dayOf(year, second, first);
  if (between === '.' && dayFirst) return [dayFirst];
  return [
    dayFirst,
    between === '.' ? null : dayOf(year, first, second),
    between === behind && first.length === 2 && last.length === 2
      ? dayFromYearFirst(first, second, last)
      : null,
  ];
}

/** The 29th of February comes every four years, but for one in a century. */
const MOST_YEARS_BACK = 8;

/** A day without a year is the latest such day. */
function latestSuchDays(inYear: (year: number) => string): string[] {
  const today = localDateOnly();
  for (let back = 0; back <= MOST_YEARS_BACK; back += 1) {
    const days = inNumbers(inYear(Number(today.slice(0, 4)) - back)).flatMap(daysInNumbers);
    const past = days.filter((day) => day <= today);
    if (past.length > 0) return past;
  }
  return [];
}

/** A month with its year, or with a day: "3/23", "feb 23". */
const MONTH_AND_EITHER = /^(?:\d{1,2}(\/)|[^\s\d.,/'’-]{3,12}\.?\s)\d\d$/;

function daysInsteadOfMonth(text: string): string[] {
  const [found, sign = ', '] = MONTH_AND_EITHER.exec(text) ?? [];
  return found ? latestSuchDays((year) => `${text}${sign}${year}`) : [];
}

/** Each date that a text can mean, as records hold it: "2026-12-25", and the time where one stands beside it. */
export function datesMeant(typed: string): string[] {
  const [text, time] = partedFromTime(typed.trim());
  return daysMeant(text).map((day) => day + time);
}

const MONTH = /^([^\s\d.,/-]{3,12})\.?,?(?:\s+(\d{4}))?$/;

/** What stands in all stored dates of a month: "2026-03-" for "March 2026", and "-03-" for "March". */
export function monthsMeant(typed: string): string[] {
  const [, word = '', year = ''] = MONTH.exec(typed.trim()) ?? [];
  if (!year && !isMonthInFull(word)) return [];
  return monthsCalled(word).map((month) => `${year}-${twoDigits(month)}-`);
}

function daysMeant(text: string): string[] {
  const written = inNumbers(text).flatMap(daysInNumbers);
  const days =
    written.length > 0 || !NO_YEAR.test(text) ? written : latestSuchDays((year) => `${text} ${year}`);
  const [beginning = '', word = ''] = days.length > 0 ? [] : (FIRST_WORD.exec(text) ?? []);
  return word && isWeekday(word) ? daysMeant(text.slice(beginning.length)) : days;
}

function daysInNumbers(text: string): string[] {
  const [, year = '', month = '', date = ''] = YEAR_FIRST.exec(text) ?? [];
  const yearLast = YEAR_LAST.exec(text);
  const days = year ? [dayOf(year, month, date)] : yearLast ? daysFromYearLast(yearLast) : [];
  return [...new Set(days)].filter((day) => day !== null);
}

/** The date that somebody typed; null for none, and for what can be several. */
export function readTypedDate(typed: string): string | null {
  const [date = null, ...others] = datesMeant(typed);
  return others.length > 0 ? null : date;
}

/** As records hold nearly all of them, and soon read. */
const WHOLE = /^\d{4}-\d\d-\d\d(?!\d)/;

/** The first and the last day that a stored date can mean, however much its owner knew of it; null where it tells none. */
export function daysOf(stored: string): DaySpan | null {
  const [whole] = WHOLE.exec(stored) ?? [];
  if (whole) return [whole, whole];
  const days = datesMeant(stored)
    .map((date) => date.slice(0, 10))
    .sort();
  return days.length > 0 ? [days[0]!, days.at(-1)!] : spanMeant(stored);
}

/** What a record keeps of a typed date. What can't be read stays as it is: somebody may only know the summer. */
const keptDate = (typed: string): string => readTypedDate(typed) ?? typed.trim();

/** Nobody keeps rounds or readings of earlier days. */
const EARLIEST = '1950';

function unreadDoubt(typed: string, now: Date): Doubt {
  const ago = daysAgo(typed, now);
  if (ago !== null) {
    const day = localDateOnly(new Date(now.getFullYear(), now.getMonth(), now.getDate() - ago));
    // Kept in words, it would be another day tomorrow.
    return {
      message: `“${typed.trim()}” is kept as a date. Is it this one?`,
      mayStand: false,
      readings: [{ label: dayText(`${day}T00:00`, true), enters: day }],
    };
  }
  const missing = missingDayIn(typed);
  const why = missing
    ? `is no date: ${missing}`
    : `is no date that can be read, such as ${localDateOnly(now)}, “May ${now.getFullYear() - 1}” or “${now.getFullYear() - 1}”`;
  return { message: `“${typed.trim()}” ${why}. Is it right?` };
}

/** Nothing speaks against a day that is only half known, unless its words can be a whole one. */
function spanDoubt(typed: string, now: Date, earliest: string): Doubt | undefined {
  const text = typed.trim();
  const [from = '', until = ''] = spanMeant(text) ?? [];
  const isFuture = from > localDateOnly(now);
  if (isFuture || until < earliest)
    return { message: `“${text}” is ${isFuture ? 'still to come' : 'long past'}. Is the year right?` };
  const days = daysInsteadOfMonth(text);
  if (days.length === 0) return undefined;
  const [, month = ''] = dayText(`${from}T00:00`, true).split(/ (.*)/);
  return {
    message: `“${text}” can be a month or a day. Which one is it?`,
    readings: [
      { label: month, enters: month },
      ...days.map((day) => ({ label: dayText(`${day}T00:00`, true), enters: day })),
    ],
  };
}

/** Why a date looks like a slip: there is none such, it is still to come, or it is earlier than such a thing can be. */
export function dateDoubt(
  typed: string,
  now = new Date(nowMs()),
  earliest: string = EARLIEST,
): Doubt | undefined {
  if (!typed.trim()) return undefined;
  const isToCome = (date: string) =>
    date.length > 10 ? Date.parse(date) > now.getTime() : date > localDateOnly(now);
  const inYear = (date: string, ...years: readonly number[]) =>
    years.map((year) => year + date.slice(4)).find((each) => !isToCome(each));
  const thisYear = now.getFullYear();
  const lately = (date: string) => inYear(date, thisYear, thisYear - 1);
  const read = readTypedDate(typed);
  if (!read) {
    const written = `“${typed.trim()}”`;
    const meant = datesMeant(typed);
    if (meant.length === 0)
      return spanMeant(typed) ? spanDoubt(typed, now, earliest) : unreadDoubt(typed, now);
    const past = meant.filter((date) => !isToCome(date));
    const days = past.length > 0 ? past : meant.flatMap((date) => lately(date) ?? []);
    return {
      message:
        past.length > 0
          ? `${written} can be more than one day. Which one is it?`
          : `${written} is still to come. Which day is meant?`,
      readings: days.map((date) => ({ label: dayText(`${date.slice(0, 10)}T00:00`), enters: date })),
    };
  }
  const isFuture = isToCome(read);
  if (!isFuture && read >= earliest) return undefined;
  return {
    message: `${read.slice(0, 10)} is ${isFuture ? 'still to come' : 'long past'}. Is the year right?`,
    instead: isFuture ? lately(read) : inYear(read, 2000 + (Number(read.slice(0, 4)) % 100)),
  };
}

/** For a field of texts: what was typed is kept as a date, and asked about where it can hardly be one. */
export const AS_DATE = {
  read: keptDate,
  doubt: (value: string): Doubt | undefined => dateDoubt(value),
  counted: undefined,
};
