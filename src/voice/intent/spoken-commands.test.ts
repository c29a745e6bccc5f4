/*
 * Checks the parser of spoken commands with fast-check against commands put together at random. A
 * generator picks a language, digits or words, a separator and some of the sayings, and gives the
 * transcript together with the values said in it. The first property compares the values of
 * whatever the parser heard; the second, for commands with punctuation, compares which fields were
 * heard. Neither covers both, so they belong together.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { VOICE_FIELD_NAMES, type VoiceFieldName } from './draft';
import { parseLocalVoiceIntent } from './parse-intent';

const ENGLISH = {
  units:
    'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen',
  tens: 'twenty thirty forty fifty sixty seventy eighty ninety',
  pair: (tens: string, unit: string) => `${tens} ${unit}`,
  hundred: 'hundred',
  thousand: 'thousand',
  and: 'and',
};
const AFRIKAANS: typeof ENGLISH = {
  units:
    'nul een twee drie vier vyf ses sewe agt nege tien elf twaalf dertien veertien vyftien sestien sewentien agtien negentien',
  tens: 'twintig dertig veertig vyftig sestig sewentig tagtig negentig',
  pair: (tens, unit) => `${unit}-en-${tens}`,
  hundred: 'honderd',
  thousand: 'duisend',
  and: 'en',
};

/**
 * Takes whole numbers from zero up; the caller says the sign itself. Hundreds and thousands are
 * split off and both parts go through this function again: 1050 becomes "one thousand and fifty",
 * 999 "nine hundred and ninety nine".
 */
function inWords(value: number, language: typeof ENGLISH): string {
  const units = language.units.split(' ');
  if (value < 20) return units[value]!;
  if (value < 100) {
    // The list of tens begins at twenty, hence the 2 taken off: 45 gives index 2, "forty" or
    // "veertig".
    const tens = language.tens.split(' ')[Math.floor(value / 10) - 2]!;
    return value % 10 ? language.pair(tens, units[value % 10]!) : tens;
  }
  const [scale, name] = value < 1000 ? [100, language.hundred] : [1000, language.thousand];
  const rest = value % scale;
  // "And" comes only before a rest below 100. A rest of zero adds nothing, or 200 would end in
  // "zero".
  const joined = rest === 0 ? '' : rest < 100 ? ` ${language.and} ` : ' ';
  return `${inWords(Math.floor(value / scale), language)} ${name}${joined}${rest ? inWords(rest, language) : ''}`;
}

/** The ways to say one thing, "#" standing for the number; without a field it is none of the conditions. */
const SAYINGS: [
  field: VoiceFieldName | null,
  least: number,
  most: number,
  english: string,
  afrikaans: string,
][] = [
  [
    'targetDistanceM',
    20,
    1999,
    'shoot # metres|target # metres|# metres|shoot at # m|range # metres|a # metre target',
    'skiet # meter|teiken # meter|# meter|skiet op # m|afstand # meter',
  ],
  [
    'windSpeedKmh',
    0,
    60,
    'wind # kilometres per hour|wind # km/h|# kph wind',
    'wind # kilometer per uur|wind # km/h',
  ],
  ['windFromClock', 1, 12, "wind from # o'clock|wind from #", 'wind van # uur af|wind van #'],
  [
    'temperatureC',
    -20,
    45,
    'temperature # degrees celsius|temperature # c|# celsius',
    'temperatuur # grade celsius',
  ],
  ['pressureHpa', 800, 1050, 'pressure # hpa', 'lugdruk # hektopascal'],
  ['humidityPercent', 0, 100, 'humidity # percent|humidity #%', 'humiditeit # persent'],
  ['shotAngleDegrees', -40, 40, 'angle # degrees', 'helling # grade'],
  [
    null,
    1,
    1500,
    'hold # metres left|zeroed at # metres|altitude # metres',
    'hou # meter links|genul op # meter|hoogte # meter',
  ],
];

interface Command {
  transcript: string;
  said: Partial<Record<VoiceFieldName, number>>;
}

/** Any number of things in any order, with or without pauses, in words or digits. */
const commands: fc.Arbitrary<Command> = fc
  .record({
    afrikaans: fc.boolean(),
    words: fc.boolean(),
    pause: fc.constantFrom(', ', '. ', ' ', ' and '),
    parts: fc.shuffledSubarray(SAYINGS, { minLength: 1 }),
    choices: fc.infiniteStream(fc.nat()),
  })
  .map(({ afrikaans, words, pause, parts, choices }) => {
    const language = afrikaans ? AFRIKAANS : ENGLISH;
    const next = () => choices.next().value as number;
    const said: Command['said'] = {};
    const clauses = parts.map(([field, least, most, ...sayings]) => {
      // Both limits can occur: for -20 to 45 there are 66 values, so a draw of 5 gives -15 and a
      // draw of 65 gives 45.
      const value = least + (next() % (most - least + 1));
      // A saying without a field leaves no entry, so a hold or an altitude that the parser takes
      // for a condition makes both properties fail.
      if (field) said[field] = value;
      const number = `${value < 0 ? 'minus ' : ''}${words ? inWords(Math.abs(value), language) : Math.abs(value)}`;
      const ways = sayings[afrikaans ? 1 : 0].split('|');
      return ways[next() % ways.length]!.replace('#', number);
    });
    return { transcript: clauses.join(afrikaans && pause === ' and ' ? ' en ' : pause), said };
  });

test('a value is heard as it was said or not at all, never as another', () => {
  fc.assert(
    fc.property(commands, ({ transcript, said }) => {
      const draft = parseLocalVoiceIntent(transcript);
      const heard = VOICE_FIELD_NAMES.filter((name) => draft[name].value !== null);
      // Fields that weren't heard are left out on both sides and so may be missing. One that was
      // heard but never said is compared with undefined and fails.
      expect(heard.map((name) => [name, draft[name].value])).toEqual(heard.map((name) => [name, said[name]]));
    }),
    { numRuns: 2000 },
  );
});

test('with pauses between its parts, a command is heard whole', () => {
  // No saying contains a comma or full stop itself, so this leaves commands of at least two parts.
  const paused = commands.filter(({ transcript }) => /[,.]/.test(transcript));
  fc.assert(
    fc.property(paused, ({ transcript, said }) => {
      const draft = parseLocalVoiceIntent(transcript);
      const heard = VOICE_FIELD_NAMES.filter((name) => draft[name].value !== null);
      // Keys stand in the order of speaking, hence the sorting.
      expect(heard.sort()).toEqual(Object.keys(said).sort());
    }),
    { numRuns: 500 },
  );
});
