/*
 * Feeds English and Afrikaans transcripts to parseLocalVoiceIntent and checks the draft that comes
 * back. A condition can end in three ways: a value, a null value with the words that were not
 * understood and a reason, or no source text because it wasn't spoken of. heardIn reduces a draft
 * to the first two, so a condition heard by mistake fails a comparison just as a missing one does.
 * Other tests look at the blocking issues, where values that belong to no condition are reported.
 */
import { expect, test } from 'vitest';
import { EXAMPLE_COMMANDS } from '../what-to-say';
import { VOICE_FIELD_NAMES, type VoiceFieldName } from './draft';
import { parseLocalVoiceIntent } from './parse-intent';

/**
 * Values are in the unit of the field, not the spoken one: 700 yards is 640.08 m, 5 m/s is 18 km/h
 * and 23 °F is -5 °C. The wind's direction is in hours on the clock, so 2:30 is 2.5 and 12:30 is
 * 0.5, not 12.5.
 */
type Heard = Partial<Record<VoiceFieldName, number>>;

/** The values heard; a field that was spoken of in vain is null. */
function heardIn(transcript: string): Partial<Record<VoiceFieldName, number | null>> {
  const draft = parseLocalVoiceIntent(transcript);
  // The source text decides, not the value: "wind twelve" has to show up as windSpeedKmh: null,
  // while a humidity nobody mentioned has to be absent.
  const spokenOf = VOICE_FIELD_NAMES.filter((name) => draft[name].sourceText !== null);
  return Object.fromEntries(spokenOf.map((name) => [name, draft[name].value]));
}

/** The same command in English and in Afrikaans, in words and in digits, as a recogniser may write it. */
test.each<[Heard, ...string[]]>([
  [
    { targetDistanceM: 600 },
    'shoot six hundred metres',
    'Shoot at 600m.',
    'skiet ses honderd meter',
    'Teiken: 600 meter',
    'hold at 600 metres?',
    'what are my clicks for 600 metres',
    'skiet 10 skote op 600 meter',
    'the target on the left at 600 metres',
    'a 600-metre target',
  ],
  [
    { targetDistanceM: 1200 },
    'range twelve hundred metres',
    'Range 1,200 metres',
    'afstand twaalfhonderd meter',
    'afstand 1 200 m',
  ],
  [{ targetDistanceM: 640.08 }, 'shoot seven hundred yards', '700 yd', 'skiet 700 yards'],
  [
    { targetDistanceM: 650, windSpeedKmh: 12, windFromClock: 9 },
    "six hundred and fifty metres, wind twelve kilometres per hour from nine o'clock",
    '650 metres wind 12 km/h from 9',
    'ses honderd en vyftig meter, wind twaalf kilometer per uur van nege uur af',
    'Teiken 650 m, wind 12 km/u van 9 af',
    '650 m, 12 kph crosswind from 9:00',
    "Target at 3 o'clock, 650 metres. Wind 12 km/h, nine o’clock.",
    "650 metres, the wind's 12 km/h from nine",
  ],
  [{ windSpeedKmh: 16.0934 }, 'wind ten miles per hour', 'a 10 mph breeze', 'wind tien myl per uur'],
  [{ windSpeedKmh: 18 }, 'wind five metres per second', 'wind 5 m/s', 'wind vyf meter per sekonde'],
  [
    { temperatureC: -5 },
    'temperature minus five degrees celsius',
    'temperature minus 5 c',
    'Temperature -5°C',
    'temperature −5 °C',
    'temperature 5 c below zero',
    'temperatuur minus vyf grade celsius',
    'temperatuur min 5 grade celsius',
    'temperatuur vyf grade celsius onder nul',
    'temperature 23 fahrenheit',
  ],
  [
    { shotAngleDegrees: -10 },
    'angle minus ten degrees',
    'angle -10 degrees',
    'angle 10 degrees down',
    '10 degrees down',
    '10 degrees downhill',
    'skiethoek minus tien grade',
    'helling min 10 grade',
    'downhill at 10 degrees',
    'a downhill slope of 10 degrees',
  ],
  [
    { shotAngleDegrees: 30, targetDistanceM: 300 },
    'Thirty degrees up, three hundred metres',
    'uphill thirty degrees, 300 metres',
    '300 metres, 30 degrees upwards',
    '30 grade boontoe, 300 meter',
  ],
  [
    { windSpeedKmh: 10, windFromClock: 9 },
    'wind 10 km/h from the left',
    'wind 10 km/h van links',
    'wind from my left, 10 km/h',
    '10 km/h from the left',
    'wind 10 km/h van die linkerkant',
  ],
  [{ windSpeedKmh: 10, windFromClock: 12 }, '10 km/h headwind', 'wind 10 km/h from the front'],
  [{ windSpeedKmh: 10, windFromClock: 0.5 }, 'wind 10 km/h from 12:30'],
  [
    { windSpeedKmh: 10, windFromClock: 2.5 },
    'wind ten kilometres per hour from two thirty',
    'wind 10 km/h from 2:30',
    "wind 10 km/h from two thirty o'clock",
  ],
  [
    { pressureHpa: 1013, humidityPercent: 40 },
    'pressure one thousand and thirteen hectopascals, humidity forty percent',
    'Pressure 1,013 hPa, 40% relative humidity',
    'druk een nul een drie hektopascal, humiditeit veertig persent',
    'lugdruk 1013 hPa, lugvogtigheid, 40%',
  ],
  [
    { targetDistanceM: 600, windSpeedKmh: 12, windFromClock: 3, temperatureC: 20, humidityPercent: 40 },
    "shoot 600 m wind 12 km/h from 3 o'clock temperature 20 c humidity 40%",
    'skiet ses honderd meter wind twaalf km/h van drie uur temperatuur twintig grade celsius humiditeit veertig persent',
  ],
])('hears %j however it is said', (values, ...transcripts) => {
  // The transcript stands on both sides so that a failure shows which wording broke; the test's
  // title has only the values.
  for (const transcript of transcripts)
    expect([transcript, heardIn(transcript)]).toEqual([transcript, values]);
});

// Another length or number stands beside the distance here. In "1 m by 1 m at 600 metres" the
// ten-metre minimum drops both small lengths once 600 is there. That doesn't help with "zeroed at
// 100 m, 600 m": the 100 has to be ruled out by the word beside it, or two different candidates
// would leave the distance null.
test.each<[string, number]>([
  ['700 yards, hold 1 m left', 640.08],
  ['hou 1 meter links, 600 meter', 600],
  ['hold 20 metres right, target 600 metres', 600],
  ['wind 5 m/s, shoot at 600 metres', 600],
  ['skiet 600 meter, wind 5 meter per sekonde', 600],
  ['zero at 100 metres, target 600 metres', 600],
  ['zeroed at 100 m, 600 m', 600],
  ['hoogte 1400 meter, teiken 600 meter', 600],
  ['altitude 1400 metres, 600 metres', 600],
  ['the target is 1 m by 1 m at 600 metres', 600],
  ['600 metres no wind', 600],
])('in %j the target is at %d m', (transcript, distance) => {
  // Only the distance is compared, as some of these commands give a wind too.
  expect(parseLocalVoiceIntent(transcript).targetDistanceM.value).toBe(distance);
});

// Two ways lead here. In "target 650, the river is at 200 metres" the bare 650 stands with the
// target, so it pushes out the 200 but has no unit to be accepted with. In "450 wind 10 km/h from
// 3" no length is found at all, and withUnnamedDistance picks up the 450 as a number that nothing
// else used.
test.each([
  'shoot 600 to 650 metres',
  'between 600 and 650 metres',
  '600-650 metres',
  '600 metres, no, 650 metres',
  'target 600 metres, target 650 metres',
  'target 650, the river is at 200 metres',
  'teiken 700 treë, die rivier is op 200 meter',
  'target 1.2 kilometres, the river is at 200 metres',
  'wind 12 km/h from three six hundred metres',
  'wind 12 km/h from 3 600 metres',
  'wind van sewe en tagtig meter',
  'shoot a few hundred metres',
  'shoot six and a half hundred metres',
  'skiet ses vyftig meter',
  "He's at three eighty seven, wind ten mph from three o'clock",
  '450 wind 10 km/h from 3',
  "wind 10 km/h from 3 o'clock, he is 387 away",
  'pressure 900 hPa, next one at 900',
  '387 up the road, wind 10 km/h from 3',
  'die bok staan op 387, wind 10 km/h van drie uur',
])('%j names no clear distance, so the shooter is asked', (transcript) => {
  // The action must survive the failed distance: the field keeps its source text, so actionOf is
  // still told that a condition was said.
  expect(parseLocalVoiceIntent(transcript)).toMatchObject({
    action: 'calculate_solution',
    targetDistanceM: { value: null, reason: expect.any(String) },
  });
});

// The last column is cut from the normalised text, not from what was passed in, which is why
// "20-25 c" comes back as "20 minus 25 c". "From the front left" matches the phrase for 12, but
// two words for a side make it unclear, so the phrase is quoted and no hour is given.
test.each<[string, VoiceFieldName, string]>([
  ['wind twelve', 'windSpeedKmh', 'wind 12'],
  ['600 m, no wind change, light wind', 'windSpeedKmh', 'no wind'],
  ['600 meter, ligte wind', 'windSpeedKmh', 'ligte wind'],
  ['wind 10 to 15 km/h', 'windSpeedKmh', '15 km/h'],
  ['wind 12 km/h from the front left', 'windFromClock', 'from the front'],
  ['wind 12 km/h from the left, half value', 'windFromClock', 'half value'],
  ['wind 12 km/h from 230', 'windFromClock', 'from 230'],
  ['300 metres, the buck comes from the left', 'windFromClock', 'from the left'],
  ['30 degrees, 300 metres', 'shotAngleDegrees', '30 degrees'],
  ['thirty up, 300 metres', 'shotAngleDegrees', '30'],
  ['temperature up to 25 degrees', 'temperatureC', 'temperature up to 25 degrees'],
  ['wind 12 km/h left to right', 'windFromClock', 'left to'],
  ['12 km/h half value wind', 'windFromClock', 'half value'],
  ['600 m, 12 km/h crosswind', 'windFromClock', 'crosswind'],
  ['wind 12 km/h van 270 grade', 'windFromClock', 'van 270 grade'],
  ['temperatuur 25 grade', 'temperatureC', 'temperatuur 25 grade'],
  ['temperature 20-25 c', 'temperatureC', '20 minus 25 c'],
  ['pressure 1013 millibars', 'pressureHpa', 'pressure 1013'],
  ['humidity 40', 'humidityPercent', 'humidity 40'],
])('%j is reported, not dropped: %s', (transcript, field, sourceText) => {
  const draft = parseLocalVoiceIntent(transcript);
  expect(draft[field]).toMatchObject({ value: null, sourceText, confidence: 0.35 });
  // Exactly one issue: what is left over beside a failed condition, such as the 10 in "wind 10 to
  // 15 km/h", must not be reported a second time as unused.
  expect(draft.blockingIssues).toEqual([draft[field].reason]);
});

// A speed that belongs to something else must neither become the wind nor vanish, so it is
// expected among the unused. The third row is the other side of this: without the word "wind", a
// speed followed by "from nine" still counts as the wind's.
test.each<[Heard, unused: string[], ...transcripts: string[]]>([
  [
    { targetDistanceM: 200 },
    ['40 km/h'],
    'shoot 200 m, the springbok runs at 40 km/h',
    'the car does 40 km/h, 200 metres',
    'skiet 200 m, die bok hardloop 40 km/h',
    'gusts of 40 km/h, 200 metres',
  ],
  [
    { targetDistanceM: 400, windSpeedKmh: 5 },
    ['10 km/h'],
    'target moving left at 10 km/h, 400 metres, wind 5 km/h',
    'the car does 10 km/h and the wind is 5 km/h, 400 metres',
  ],
  [{ targetDistanceM: 600, windSpeedKmh: 12, windFromClock: 9 }, [], '600 metres, 12 km/h from nine'],
  [{ targetDistanceM: 300 }, [], 'target running at 300 metres'],
])("only the wind's speed is the wind: %j, not %j", (values, unused, ...transcripts) => {
  for (const transcript of transcripts) {
    const { blockingIssues } = parseLocalVoiceIntent(transcript);
    // The notes about unused words begin with the quoted words, so the opening quote picks them
    // out of the blocking issues.
    const told = blockingIssues.filter((issue) => issue.startsWith('"'));
    expect([transcript, heardIn(transcript), told]).toEqual([
      transcript,
      values,
      unused.map((said) => `"${said}" was not used.`),
    ]);
  }
});

// "Van", "up" and "down" have more than one use. "Hoek van 20 grade" must not give a wind
// direction, nor "wind is up to 20 km/h" a shot angle. "No wind" at the end of a command is a real
// 0, unlike "no wind change".
test.each<[string, Heard]>([
  ['hoek van 20 grade, humiditeit van 80 persent', { shotAngleDegrees: 20, humidityPercent: 80 }],
  ['temperatuur van 25 grade celsius, druk van 1013 hPa', { temperatureC: 25, pressureHpa: 1013 }],
  ["'n wind van 15 km/h van drie uur af", { windSpeedKmh: 15, windFromClock: 3 }],
  ['600 metres, no wind', { targetDistanceM: 600, windSpeedKmh: 0 }],
  ['wind is up to 20 km/h, 600 metres', { targetDistanceM: 600, windSpeedKmh: 20 }],
  ['wind down to 10 km/h', { windSpeedKmh: 10 }],
  ['20 degrees uphill 400 metres', { targetDistanceM: 400, shotAngleDegrees: 20 }],
])('hears all of %j', (transcript, values) => {
  expect(heardIn(transcript)).toEqual(values);
});

// The shooter's own unit applies only to a lone number with nothing unknown after it: 450 yd is
// stored as 411.48 m. A second length, or a following word such as "treë", leaves the distance
// null even when the unit is known.
test.each<[string, 'm' | 'yd' | undefined, number | null]>([
  ['set distance to 450', 'm', 450],
  ['stel die afstand op 450', 'm', 450],
  ['set distance to 450', 'yd', 411.48],
  ['set distance to 450', undefined, null],
  ['target 650, the river is at 200 metres', 'm', null],
  ['teiken 700 treë', 'm', null],
])("%j in the shooter's own unit %s: %s", (transcript, unit, metres) => {
  expect(parseLocalVoiceIntent(transcript, 'en', unit).targetDistanceM.value).toBe(metres);
});

// The first command must not also give windSpeedKmh: null for the 3. The second has no word for
// the wind, so the hour isn't even asked about.
test("an hour alone is the wind's direction and no speed without a unit", () => {
  expect(heardIn("wind 3 o'clock")).toEqual({ windFromClock: 3 });
  expect(heardIn("meet me at 3 o'clock")).toEqual({});
});

// "650 metres" has no word for an action; the condition alone makes it a calculation. The empty
// transcript shows the fallbacks: no action, and the language of the app, which is English by
// default.
test.each([
  ['Shoot 600 m', 'calculate_solution', 'en-ZA'],
  ['650 metres', 'calculate_solution', 'en-ZA'],
  ['bereken die klikke', 'calculate_solution', 'af-ZA'],
  ['wind van drie uur', 'calculate_solution', 'mixed'],
  ['update the load and reload', 'create_reload_draft', 'en-ZA'],
  ['impact 5 cm high', 'create_dope_proposal', 'en-ZA'],
  ['stoor die nuwe lading', 'update_profile_proposal', 'en-ZA'],
  ['the new load is loud', 'unknown', 'en-ZA'],
  ['', 'unknown', 'en-ZA'],
])('%j asks for %s in %s', (transcript, action, language) => {
  expect(parseLocalVoiceIntent(transcript)).toMatchObject({ action, language });
});

// Only the spaces around the transcript go; its capitals and number words stay. The source text
// comes from the normalised text, where "Six Hundred" is "600", so it can't be looked up in the
// transcript.
test('keeps the transcript as it was, and tells which words gave a value', () => {
  const draft = parseLocalVoiceIntent('  Shoot Six Hundred metres ', 'af');
  expect(draft.transcript).toBe('Shoot Six Hundred metres');
  expect(draft.targetDistanceM).toEqual({
    value: 600,
    canonicalUnit: 'm',
    sourceText: '600 metres',
    confidence: 0.95,
    reason: null,
  });
  // Nothing in "hmm" points to a language, so the app's own decides.
  expect(parseLocalVoiceIntent('hmm', 'af').language).toBe('af-ZA');
});

test.each(['en', 'af'] as const)(
  'the command that the app gives as an example is understood whole: %s',
  (language) => {
    const example = EXAMPLE_COMMANDS[language];
    // Both languages share these expected values, so a change to the numbers in one example has to
    // be made in the other and here.
    expect(heardIn(example)).toEqual({
      targetDistanceM: 350,
      windSpeedKmh: 10,
      windFromClock: 3,
      temperatureC: 15,
    });
    // heardIn can't show a number that belongs to no condition; the empty list proves that none
    // was left over.
    expect(parseLocalVoiceIntent(example, language).blockingIssues).toEqual([]);
  },
);
