import { storeDistance } from '../../shared/units';
import {
  emptyVoiceField,
  notOneValue,
  VOICE_COMMAND_SCHEMA_VERSION,
  VOICE_FIELD_NAMES,
  VOICE_FIELDS,
  type VoiceCommandDraft,
  type VoiceField,
  type VoiceFieldName,
} from './draft';
import { actionOf, languageOf } from './markers';
import { type Mention, readMentions } from './mentions';
import { readTranscript, type Token, type Transcript } from './transcript';
import { ACTS, JOINING, LINKS, MARKS, type Quantity, type Subject } from './vocabulary';

const HEARD = 0.95;
const NOT_UNDERSTOOD = 0.35;

/** Nearer than this is a hold or the size of a target, as long as anything farther was said. */
const LEAST_PLAUSIBLE_DISTANCE_M = 10;

interface FieldRule {
  subject: Subject;
  /** What gives the value beside a word for it. */
  named: readonly Quantity[];
  /** What gives the value anywhere: no other condition has such a unit. */
  anywhere?: Quantity;
  /** What says 0 without a number: each a phrase of one or two words, out of these lists. */
  none?: readonly Phrase[];
  /** What says a value without a number. */
  meaning?: readonly (readonly [value: number, ...phrases: Phrase[]])[];
  /** What says something else without a number. */
  worded?: readonly Phrase[];
}

type Phrase = readonly [first: ReadonlySet<string>, second?: ReadonlySet<string>];

const words = (list: string) => new Set(list.split(' '));

const FROM = words('from van uit');
/** "From the front left" is neither. */
const SIDES = words(
  'left links linkerkant right regs regterkant front voor behind agter quarter quartering slightly skuins',
);

const RULES: Record<Exclude<VoiceFieldName, 'targetDistanceM'>, FieldRule> = {
  windSpeedKmh: {
    subject: 'wind',
    named: ['speed', 'road'],
    none: [[words('no geen 0'), words('wind')], [words('wind'), words('0')], [words('windless windstil')]],
    worded: [[words('no geen light gentle strong ligte sterk'), words('wind breeze bries')], [words('calm')]],
  },
  windFromClock: {
    subject: 'origin',
    named: ['hour'],
    meaning: [
      [9, [FROM, words('left links linkerkant')]],
      [3, [FROM, words('right regs regterkant')]],
      [12, [FROM, words('front voor')], [words('head'), words('wind')], [words('headwind kopwind teenwind')]],
      [6, [FROM, words('behind agter')], [words('tail'), words('wind')], [words('tailwind rugwind')]],
    ],
    worded: [
      [FROM, words('north south east west noord suid oos wes noorde suide ooste weste')],
      [words('left right links regs'), words('to na')],
      [words('half full halwe vol'), words('value waarde')],
      [words('cross side'), words('wind')],
      [words('crosswind sywind dwarswind')],
    ],
  },
  temperatureC: { subject: 'temperature', named: ['temperature'], anywhere: 'temperature' },
  pressureHpa: { subject: 'pressure', named: ['pressure'], anywhere: 'pressure' },
  humidityPercent: { subject: 'humidity', named: ['percent'] },
  shotAngleDegrees: {
    subject: 'angle',
    named: ['degrees'],
    worded: [[words('uphill downhill opdraand afdraand')]],
  },
};

/**
 * What a command says, read on the phone. The server's reading of the same words may improve it. Where the shooter's
 * own unit of distance is known, "set distance to 450" is in it.
 */
export function parseLocalVoiceIntent(
  transcript: string | null | undefined,
  appLanguage: 'en' | 'af' = 'en',
  distanceUnit?: 'm' | 'yd',
): VoiceCommandDraft {
  const said = (transcript ?? '').trim();
  const read = readTranscript(said);
  const mentions = readMentions(read);
  const named: Readings = {
    targetDistanceM: readDistance(read, mentions, distanceUnit),
    windSpeedKmh: readField('windSpeedKmh', read, mentions),
    windFromClock: readField('windFromClock', read, mentions),
    temperatureC: readField('temperatureC', read, mentions),
    pressureHpa: readField('pressureHpa', read, mentions),
    humidityPercent: readField('humidityPercent', read, mentions),
    shotAngleDegrees: readField('shotAngleDegrees', read, mentions),
  };
  const readings = withUnnamedAngle(withUnnamedDistance(named, read, mentions), read, mentions);
  const issues = VOICE_FIELD_NAMES.flatMap((name) => readings[name].field.reason ?? []);
  const unused = unusedMentions(readings, read, mentions).filter((mention) => isValue(read.tokens, mention));
  const isConditionSaid = VOICE_FIELD_NAMES.some((name) => readings[name].field.sourceText !== null);
  return {
    schemaVersion: VOICE_COMMAND_SCHEMA_VERSION,
    transcript: said,
    language: languageOf(said, appLanguage),
    action: actionOf(said, isConditionSaid),
    ...(Object.fromEntries(VOICE_FIELD_NAMES.map((name) => [name, readings[name].field])) as Record<
      VoiceFieldName,
      VoiceField
    >),
    blockingIssues: [...issues, ...unused.map((mention) => `"${sourceOf(read, mention)}" was not used.`)],
  };
}

/** What was heard of a condition, and the tokens that said it. */
interface Reading extends Partial<Pick<Mention, 'from' | 'to'>> {
  field: VoiceField;
}

type Readings = Record<VoiceFieldName, Reading>;

/** What belongs to no condition, as a springbok's speed. "Wind 10 to 15 km/h" is asked about as a whole. */
function unusedMentions(readings: Readings, read: Transcript, mentions: Mention[]): Mention[] {
  const all = Object.values(readings);
  const inVain = VOICE_FIELD_NAMES.filter((name) => readings[name].field.reason !== null);
  const isUsed = (mention: Mention) => {
    const { quantity, subject, from, to } = mention;
    if (quantity)
      return all.some(({ field }) => ` ${field.sourceText} `.includes(` ${sourceOf(read, mention)} `));
    return (
      all.some((reading) => from >= (reading.from ?? to) && to <= (reading.to ?? from)) ||
      inVain.some((name) => name !== 'targetDistanceM' && RULES[name].subject === subject)
    );
  };
  return mentions.filter((mention) => !isUsed(mention));
}

/**
 * "He's at 387, wind 10 km/h from 3": where no distance is named, any number that may be one is asked about. The clicks
 * for the distance before would pass for those of this one.
 */
function withUnnamedDistance(readings: Readings, read: Transcript, mentions: Mention[]): Readings {
  if (readings.targetDistanceM.field.sourceText !== null) return readings;
  const unnamed = unusedMentions(readings, read, mentions).find(mayBeDistance);
  return unnamed
    ? { ...readings, targetDistanceM: notUnderstood('targetDistanceM', read, unnamed) }
    : readings;
}

const WHICH_DEGREES =
  'Say whether the degrees are the shot angle, up or down, or the temperature in degrees Celsius.';

/** "30 degrees, 300 metres": clicks for a level shot would pass for those of this one. */
function withUnnamedAngle(readings: Readings, read: Transcript, mentions: Mention[]): Readings {
  if (readings.shotAngleDegrees.field.sourceText !== null) return readings;
  const unnamed = unusedMentions(readings, read, mentions).find(({ quantity }) => quantity === 'degrees');
  return unnamed
    ? { ...readings, shotAngleDegrees: notUnderstood('shotAngleDegrees', read, unnamed, WHICH_DEGREES) }
    : readings;
}

const mayBeDistance = (mention: Mention): boolean =>
  !mention.quantity && isFar(mention) && !NO_DISTANCE.includes(mention.subject);

/** Lengths are holds, heights and the like, and "5 shots" are no condition. */
const isValue = (tokens: Token[], mention: Mention): boolean =>
  mention.quantity
    ? mention.quantity !== 'length'
    : mayBeDistance(mention) && standsAlone(tokens, mention.to);

function readField(name: keyof typeof RULES, read: Transcript, mentions: Mention[]): Reading {
  const { subject, named, anywhere, none, meaning = [], worded = [] } = RULES[name];
  const ofSubject = mentions.filter((mention) => mention.subject === subject);
  const ofItsName = ofSubject.filter(({ quantity }) => quantity && named.includes(quantity));
  const heard =
    ofItsName[0] ??
    mentions.find((mention) => mention.quantity === anywhere && anywhere && mention.subject !== 'aside');
  // "Wind 10 km/h, no, 15 km/h"
  const isOneValue = ofItsName.every(({ value }) => value === heard?.value);
  if (heard) return heardField(name, read, isOneValue ? heard : { ...heard, value: null });
  const nothing = none && findPhrase(read.tokens, none);
  if (nothing && standsAlone(read.tokens, nothing.to))
    return heardField(name, read, { ...nothing, value: 0 });

  const withoutUnit = ofSubject.find(({ quantity }) => !quantity || quantity === 'degrees');
  const meant = meaning.flatMap(([value, ...phrases]) => {
    const said = findPhrase(read.tokens, phrases);
    return said ? { ...said, value } : [];
  });
  const vague = findPhrase(read.tokens, worded);
  const isClear = meant.length === 1 && read.tokens.filter(({ text }) => SIDES.has(text)).length <= 1;
  // "The buck comes from the left" says nothing of the wind.
  const isOfWind = [...read.tokens, ...mentions].some((said) => said.subject === 'wind');
  if (isClear && isOfWind && !withoutUnit && !vague) return heardField(name, read, meant[0]!);
  const place = withoutUnit
    ? { from: withoutUnit.nameAt ?? withoutUnit.from, to: withoutUnit.to }
    : (vague ?? meant[0]);
  return place ? notUnderstood(name, read, place) : { field: emptyVoiceField(VOICE_FIELDS[name].unit) };
}

const ARTICLES = words('the die a my');

function findPhrase(tokens: Token[], phrases: readonly Phrase[]): Pick<Mention, 'from' | 'to'> | undefined {
  const wordAt = (at: number) => tokens[at]?.text ?? '';
  for (const [first, second] of phrases) {
    for (let from = 0; from < tokens.length; from += 1) {
      if (!first.has(wordAt(from))) continue;
      if (!second) return { from, to: from + 1 };
      const next = ARTICLES.has(wordAt(from + 1)) ? from + 2 : from + 1;
      if (second.has(wordAt(next))) return { from, to: next + 1 };
    }
  }
  return undefined;
}

/**
 * The distance is what stands with the words for the target, else the only plausible length: holds, heights and the
 * rifle's zero are none. Where that leaves more than one value, the shooter is asked.
 */
function readDistance(read: Transcript, mentions: Mention[], ownUnit?: 'm' | 'yd'): Reading {
  const lengths = mentions.filter(
    (mention) => isLength(mention) || isDistanceWithoutUnit(read.tokens, mention),
  );
  const plausible = lengths.some(isFar) ? lengths.filter(isFar) : lengths.filter(isOfTarget);
  const candidates = plausible.some(isOfTarget) ? plausible.filter(isOfTarget) : plausible;
  const [first] = candidates;
  if (!first) return { field: emptyVoiceField(VOICE_FIELDS.targetDistanceM.unit) };
  const isOnlyNumber = lengths.length === 1 && !first.quantity && standsAlone(read.tokens, first.to);
  if (ownUnit && isOnlyNumber && first.value !== null) {
    return heardField('targetDistanceM', read, { ...first, value: storeDistance(first.value, ownUnit) });
  }
  const isSame = ({ quantity, value }: Mention) => quantity === 'length' && value === first.value;
  return first.value !== null && candidates.every(isSame)
    ? heardField('targetDistanceM', read, first)
    : notUnderstood('targetDistanceM', read, { from: first.from, to: candidates[candidates.length - 1]!.to });
}

const isOfTarget = ({ subject }: Mention) => subject === 'distance';

const isFar = ({ quantity, value }: Mention) =>
  quantity === 'road' || value === null || value >= LEAST_PLAUSIBLE_DISTANCE_M;

const NO_DISTANCE: readonly (Subject | undefined)[] = ['hold', 'side', 'aside'];

function isLength({ quantity, subject }: Mention): boolean {
  if (NO_DISTANCE.includes(subject)) return false;
  return quantity === 'length' || (quantity === 'road' && subject !== 'wind');
}

/** "Target 650, wind …": no other length may take its place. "Shoot 10 rounds" is another matter. */
function isDistanceWithoutUnit(tokens: Token[], mention: Mention): boolean {
  const { quantity, nameAt = 0, from, to } = mention;
  const isBeside = tokens.slice(nameAt + 1, from).every(({ text }) => LINKS.has(text));
  if (quantity || !isOfTarget(mention) || !isFar(mention) || !isBeside) return false;
  return standsAlone(tokens, to) || !ACTS.has(tokens[nameAt]!.text);
}

/** Nothing follows that would make something else of it: "shoot 10 rounds", "no wind change". */
function standsAlone(tokens: Token[], to: number): boolean {
  const next = tokens[to];
  return !next || MARKS.has(next.text) || JOINING.has(next.text) || next.subject !== undefined;
}

const sourceOf = ({ text, tokens }: Transcript, { from, to }: Pick<Mention, 'from' | 'to'>) =>
  text.slice(tokens[from]!.start, tokens[to - 1]!.end);

function heardField(
  name: VoiceFieldName,
  read: Transcript,
  mention: Pick<Mention, 'value' | 'from' | 'to'>,
): Reading {
  if (mention.value === null) return notUnderstood(name, read, mention, notOneValue(name));
  const { value, from, to } = mention;
  const sourceText = sourceOf(read, mention);
  const canonicalUnit = VOICE_FIELDS[name].unit;
  return { field: { value, canonicalUnit, sourceText, confidence: HEARD, reason: null }, from, to };
}

function notUnderstood(
  name: VoiceFieldName,
  read: Transcript,
  place: Pick<Mention, 'from' | 'to'>,
  reason: string = VOICE_FIELDS[name].unitNeeded,
): Reading {
  const sourceText = sourceOf(read, place);
  return { field: { ...emptyVoiceField(null, reason), sourceText, confidence: NOT_UNDERSTOOD }, ...place };
}
