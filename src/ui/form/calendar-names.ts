import { remembered } from '../../shared/remembered';
import { nowMs } from '../../shared/times';

const MONTHS = Array.from({ length: 12 }, (_, at) => at + 1);
const ENGLISH = [
  'january',
  'february',
  'march',
  'april',
  'may',
  'june',
  'july',
  'august',
  'september',
  'october',
  'november',
  'december',
];
/** Books and boxes of rounds are dated in these, whatever the phone speaks. */
const OTHERS = ['af', 'nl', 'de', 'sv', 'nb', 'fr', 'es', 'pt', 'it'];

const plain = (name: string): string =>
  name
    .normalize('NFD')
    .replace(/[\u0300-\u036f.]/g, '')
    .toLowerCase();

/** The names and short names of these days or their months in a language; none where the engine knows no languages. */
const namesOf =
  (part: 'month' | 'weekday', days: readonly Date[]) =>
  (language: string | undefined): string[][] => {
    if (typeof Intl === 'undefined') return [];
    return (['long', 'short'] as const).map((length) => {
      const names = new Intl.DateTimeFormat(language, { [part]: length });
      return days.map((day) => plain(names.format(day)));
    });
  };

const ofEachMonth = MONTHS.map((at) => new Date(2000, at - 1, 15));
const ofOneWeek = ofEachMonth.slice(0, 7).map((_, at) => new Date(2000, 0, at + 1));

/** Asked for once a word is no English month: the phone takes a while to make them. */
const otherNames = remembered((languages: readonly string[]) =>
  [undefined, ...languages].flatMap(namesOf('month', ofEachMonth)),
);
const weekdays = remembered((languages: readonly string[]) =>
  [undefined, 'en', ...languages].flatMap(namesOf('weekday', ofOneWeek)),
);

const called = (word: string, names: readonly string[]): number[] =>
  MONTHS.filter((at) => names[at - 1]!.startsWith(word));

/** The months that a word can mean, from 1: several for "jui", which begins "juin" and "juillet". */
export function monthsCalled(written: string): number[] {
  const word = plain(written);
  if (word.length < 3) return [];
  const english = called(word, ENGLISH);
  if (english.length > 0) return english;
  return [...new Set(otherNames(OTHERS).flatMap((names) => called(word, names)))].sort((a, b) => a - b);
}

/** Whether a word alone tells of a month: "Jan" may be a friend, and "mag" a magnum. */
export const isMonthInFull = (written: string): boolean => ENGLISH.includes(plain(written));

/** The days of the week that "Fri" or "vrydag" can mean, from 0 for Sunday. */
function weekdaysCalled(written: string): number[] {
  const word = plain(written);
  if (word.length < 2) return [];
  return ofOneWeek.flatMap((day, at) =>
    weekdays(OTHERS).some((names) => names[at]!.startsWith(word)) ? day.getDay() : [],
  );
}

/** Whoever copies a date copies its weekday, too. */
export const isWeekday = (written: string): boolean => weekdaysCalled(written).length > 0;

/** "98" is 1998, and "27" is 2027 shortly before that, too: the nearest such year. One that is still to come is asked about. */
export function fullYear(year: string): string {
  if (year.length !== 2) return year;
  const now = new Date(nowMs()).getFullYear();
  const ofThisCentury = now - (now % 100) + Number(year);
  const nearest = [ofThisCentury - 100, ofThisCentury, ofThisCentury + 100].sort(
    (a, b) => Math.abs(a - now) - Math.abs(b - now),
  );
  return String(nearest[0]);
}

const words = (names: string): ReadonlySet<string> => new Set(names.split(' ').map(plain));

const TODAY = words('today vandag vandaag heute idag aujourd’hui hoy hoje oggi');
const YESTERDAY = words('yesterday gister gisteren gestern igår hier ayer ontem ieri');
const BEFORE_WEEKDAY = /^(?:on|last|this|afgelope|afgelopen|verlede|vorige|letzten?)\s+/i;
const MOST_DAYS_BACK = 7;

/** How many days ago "yesterday" or "last Saturday" was; null for what tells no such day. That is true only while somebody types it. */
export function daysAgo(written: string, now: Date): number | null {
  const word = plain(written.replace(/\s/g, ''));
  if (TODAY.has(word)) return 0;
  if (YESTERDAY.has(word)) return 1;
  const [weekday, ...others] = weekdaysCalled(written.trim().replace(BEFORE_WEEKDAY, ''));
  if (weekday === undefined || others.length > 0) return null;
  const back = (now.getDay() - weekday + MOST_DAYS_BACK) % MOST_DAYS_BACK;
  return back || MOST_DAYS_BACK;
}

/** In the languages of those books, by how warm they are. */
const SEASONS = {
  mild: words(
    'spring autumn fall lente voorjaar herfs herfst najaar Frühling Frühjahr Herbst vår höst høst printemps automne primavera otoño outono autunno',
  ),
  extreme: words(
    'summer winter somer zomer Sommer sommar été hiver verano invierno verão inverno estate vinter',
  ),
};

/** Which half of the year a season is, the half of the earth decides. */
export function seasonCalled(written: string): keyof typeof SEASONS | null {
  const word = plain(written);
  return SEASONS.mild.has(word) ? 'mild' : SEASONS.extreme.has(word) ? 'extreme' : null;
}
