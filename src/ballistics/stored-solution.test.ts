/*
 * Checks which saved solutions are accepted, refused or repaired when they are read back. Freshly
 * calculated solutions serve as the sound starting point, and the cases spoil or age copies of
 * them. Identity matters as much as content: a solution that needs no repair must come back as the
 * very same object, hence toBe in place of toEqual.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from './environment/environment';
import { calculateBallistics } from './firing-solution';
import { normalizeStoredSolution } from './stored-solution';
import { exampleLoad, exampleRifle } from './testing/firing-solution-examples';

const solution = calculateBallistics(exampleRifle, exampleLoad, createDefaultEnvironment());

/**
 * The slope makes the clicks for a level wind differ from those to dial, which the refusal of
 * forLevelWind depends on.
 */
const onSlope = calculateBallistics(exampleRifle, exampleLoad, {
  ...createDefaultEnvironment(),
  shotAngleDeg: 35,
});
/** As earlier releases solved it, who knew no other wind. */
const forLevelWind = {
  ...onSlope,
  levelWindRad: undefined,
  contributions: {
    ...onSlope.contributions,
    wind: { ...onSlope.contributions.wind, elevationRad: onSlope.levelWindRad },
  },
};

test('a solution of this solver comes back itself, also after it was stored', () => {
  const stored = JSON.parse(JSON.stringify(solution));
  expect(normalizeStoredSolution(stored)).toBe(stored);
  delete stored.levelWindRad;
  // Lacking levelWindRad alone is no reason to refuse: here the level wind asks for no other
  // clicks.
  expect(normalizeStoredSolution(stored)).toBe(stored);
});

test.each<[string, unknown]>([
  ['nothing', null],
  ['a text', 'solution'],
  ['clicks for a level wind on a slope', forLevelWind],
  ['an older form', { ...solution, outputSchemaVersion: 1 }],
  ['no inputs', { ...solution, inputs: undefined }],
  ['no zero atmosphere', { ...solution, inputs: { ...solution.inputs, zeroAtmosphere: null } }],
  ['odd clicks', { ...solution, windClicks: { a: 1 } }],
  ['no energy', { ...solution, impactEnergyJ: null }],
  ['another breakdown', { ...solution, contributions: { decomposition: 'v2' } }],
  ['no solver', { ...solution, solver: undefined }],
  ...Object.entries({
    dragDataChecksum: 'a'.repeat(64),
    semanticVersion: '0.3.0',
    constantsChecksum: 'a'.repeat(63),
    optionsFingerprint: 'fnv1a32-12',
    canonicalInputFingerprint: '',
  }).map(([member, value]): [string, unknown] => {
    // One solver member is replaced at a time, so nothing else can cause the refusal: 64 digits
    // are well formed but not the drag table's checksum, 63 are one short, and fnv1a32-12 has two
    // digits where eight are needed.
    return [member, { ...solution, solver: { ...solution.solver, [member]: value } }];
  }),
])('%s: no solution', (_, value) => {
  expect(normalizeStoredSolution(value)).toBeNull();
});

test('repairs what earlier releases wrote', () => {
  // With humidityPct taken out, the humidity can only come from the older humidityPercent, here
  // the text '40'.
  const { humidityPct: _, ...environment } = solution.inputs.environment;
  const stored = {
    ...solution,
    warnings: ['Spin drift is on.', 'SPIN-DRIFT', 'No spindrift.', 'Spinning drifts', 'Keep me'],
    inputs: {
      ...solution.inputs,
      environment: { ...environment, humidityPercent: '40', spinDriftEnabled: true },
    },
    solver: { ...solution.solver, optionsFingerprint: 'FNV1A32-0123ABCD' },
  };
  const repaired = normalizeStoredSolution(stored);
  // The pattern allows one space or hyphen, or nothing, between spin and drift, in either case;
  // 'Spinning drifts' has other letters there and stays.
  expect(repaired?.warnings).toEqual(['Spinning drifts', 'Keep me']);
  // The old humidity member stays beside the new number, while spinDriftEnabled is gone.
  expect(repaired?.inputs.environment).toEqual({ ...environment, humidityPct: 40, humidityPercent: '40' });
  // A repair has to settle: a second pass finds nothing to change and returns its input. The
  // fingerprint in capitals passes both times.
  expect(normalizeStoredSolution(repaired)).toBe(repaired);
  expect(normalizeStoredSolution({ ...solution, warnings: undefined })?.warnings).toEqual([]);
});
