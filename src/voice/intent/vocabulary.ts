import { hourOnFace } from '../../ballistics/condition-fields';
import { storeDistance, storePressure, storeTemperature, storeWind } from '../../shared/units';

const words = (list: string) => list.split(' ');

/** Every word of the first list followed by every one of the next, and so on. */
const phrases = (...lists: string[]): string[] =>
  lists.map(words).reduce((begun, next) => begun.flatMap((start) => next.map((word) => `${start} ${word}`)));

export type Quantity =
  | 'length'
  | 'speed'
  /** Kilometres and miles, which are a speed only where the wind is spoken of. */
  | 'road'
  | 'hour'
  | 'temperature'
  | 'pressure'
  | 'percent'
  | 'degrees';

export interface Unit {
  quantity: Quantity;
  toCanonical(value: number): number;
}

const METRES = 'm meter metre meters metres';
const KILOMETRES = 'km kilometer kilometre kilometers kilometres';
const MILES = 'mile miles myl';
const PER = '/ per an';
const PER_HOUR = [PER, 'h hour u uur'] as const;
const CELSIUS = 'c celsius';
const FAHRENHEIT = 'f fahrenheit';
const DEGREES = '° degree degrees graad grade';

const same = (value: number) => value;

/** "Two thirty" is half past two. */
export const clockHour = (value: number): number =>
  hourOnFace(value >= 100 && value % 100 === 30 ? Math.floor(value / 100) + 0.5 : value);

const fromMph = (value: number) => storeWind(value, 'mph');
const fromFahrenheit = (value: number) => storeTemperature(value, 'f');

const UNIT_PHRASES: [Quantity, toCanonical: Unit['toCanonical'], phrases: string[]][] = [
  ['length', same, words(METRES)],
  ['length', (yards) => storeDistance(yards, 'yd'), words('yd yds yard yards')],
  ['speed', same, [...words('kmh kph'), ...phrases(KILOMETRES, ...PER_HOUR)]],
  ['speed', fromMph, ['mph', ...phrases(MILES, ...PER_HOUR)]],
  ['speed', (mps) => storeWind(mps, 'mps'), ['mps', ...phrases(METRES, PER, 's sec second sekonde')]],
  ['road', same, words(KILOMETRES)],
  ['road', fromMph, words(MILES)],
  // Some recognisers write the hour as the time: "3:00".
  ['hour', clockHour, [...words("o'clock oclock uur"), "o ' clock", ': 00']],
  ['hour', (hour) => hourOnFace(hour + 0.5), [': 30']],
  ['temperature', same, [...words(CELSIUS), ...phrases(DEGREES, CELSIUS)]],
  ['temperature', fromFahrenheit, [...words(FAHRENHEIT), ...phrases(DEGREES, FAHRENHEIT)]],
  ['pressure', same, words('hpa hectopascal hectopascals hektopascal')],
  [
    'pressure',
    (inches) => storePressure(inches, 'inhg'),
    ['inhg', 'in hg', 'in . hg', ...phrases('inch inches', 'of', 'mercury')],
  ],
  ['percent', same, [...words('% percent persent'), 'per cent']],
  ['degrees', same, words(DEGREES)],
];

/** The units by what is said, word by word with single spaces between. */
export const UNITS: ReadonlyMap<string, Unit> = new Map(
  UNIT_PHRASES.flatMap(([quantity, toCanonical, said]) =>
    said.map((phrase) => [phrase, { quantity, toCanonical }] as const),
  ),
);

export const LONGEST_UNIT = Math.max(...[...UNITS.keys()].map((phrase) => phrase.split(' ').length));

/** What a number near a word is about. */
export type Subject =
  | 'distance'
  | 'wind'
  /** Where the wind comes from. */
  | 'origin'
  | 'temperature'
  | 'pressure'
  | 'humidity'
  | 'angle'
  | 'hold'
  /** Where a hold goes, and which way a target's size is measured. */
  | 'side'
  /** What has a speed that isn't the wind's, and what the wind has beside its own. */
  | 'motion'
  /** Other lengths and speeds that are no condition of this shot. */
  | 'aside';

const SUBJECT_WORDS: Record<Subject, string> = {
  distance: 'shoot shooting skiet target targets teiken teikens range afstand distance',
  wind: 'wind winds breeze bries windspoed windsnelheid blowing blows waai',
  origin: 'from van comes coming kom rigting direction windrigting',
  temperature: 'temperature temperatuur temp',
  pressure: 'pressure druk barometric barometer',
  humidity: 'humidity humiditeit vogtigheid',
  angle:
    'angle hoek slope helling incline uphill downhill opdraand afdraand up upward upwards down downward downwards opwaarts afwaarts boontoe ondertoe',
  hold: 'hold hou',
  side: 'left links right regs high hoog low laag wide breed',
  motion:
    'moving moves runs run running walks walking trots trotting drives driving drove gust gusts gusting beweeg hardloop loop draf ry gery vlaag vlae rukwind rukwinde',
  aside:
    'altitude elevation hoogte level seevlak seespieel zero zeroed genul ingeskiet nulafstand velocity mondingsnelheid',
};

const SUBJECTS = new Map(
  Object.entries(SUBJECT_WORDS).flatMap(([subject, list]) =>
    words(list).map((word) => [word, subject as Subject] as const),
  ),
);

/** A compound is about what it ends in: "lugdruk", "teikenafstand", "crosswind". */
const ENDINGS = words('afstand wind druk vogtigheid temperatuur hoek helling');

export function subjectOf(said: string): Subject | undefined {
  const word = said.replace(/'s$/, '');
  const ending = ENDINGS.find((known) => word.endsWith(known)) ?? '';
  return SUBJECTS.get(word) ?? SUBJECTS.get(ending);
}

/** Of the words for the distance, those that may be followed by something else: "shoot 10 rounds", "shoot the 308". */
export const ACTS = new Set(words('shoot shooting skiet'));

/** Words before a place or a condition: "5 shots at 600 metres" are two numbers, "5 something 600 metres" may be one. */
export const PLACING = new Set(words('at op on for vir by with met is'));
export const MARKS = new Set(words(', . ; ! ?'));

/** What follows speaks of something else, or of more. */
export const JOINING = new Set(words('and en with met'));

/** Words that may stand between a name and its number without speaking of anything else. */
export const LINKS = new Set([
  ...PLACING,
  ...words("to na of van from now nou about around omtrent ongeveer the die a it it's dit no nee sorry"),
]);

/** After these "van" is "of"; after "wind" it tells where the wind comes from. */
export const SPEED_NAMES = new Set(words('windspoed windsnelheid spoed snelheid'));

/** What may follow "from nine" for the nine to be an hour. */
export const AFTER_HOUR = new Set([...MARKS, ...PLACING, ...words('and en af')]);

/** What turns a value below zero when it follows the unit. */
export const BELOW: Partial<Record<Quantity, ReadonlySet<string>>> = {
  temperature: new Set(words('below onder')),
  degrees: new Set(words('down downhill downward downwards afdraand afwaarts ondertoe')),
};
