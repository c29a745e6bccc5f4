import { expect, test } from 'vitest';
import { applyManualEnvironmentEdit } from '../ballistics/environment/provenance';
import { createDefaultData } from '../document/defaults';
import { createDefaultSettings } from '../document/settings';
import {
  emptyVoiceField,
  VOICE_FIELD_NAMES,
  type VoiceCommandDraft,
  type VoiceFieldName,
} from './intent/draft';
import { parseLocalVoiceIntent } from './intent/parse-intent';
import {
  buildPersistentProposalReadback,
  buildUnclearReadback,
  buildVoiceError,
  buildVoiceReadback,
} from './readback';

function heard(values: Partial<Record<VoiceFieldName, number>>): VoiceCommandDraft {
  const draft = parseLocalVoiceIntent('');
  for (const name of VOICE_FIELD_NAMES) draft[name] = { ...emptyVoiceField(), value: values[name] ?? null };
  return draft;
}

const EVERYTHING = {
  shotAngleDegrees: -10,
  windFromClock: 3.6,
  windSpeedKmh: 16.0934,
  humidityPercent: 40,
  pressureHpa: 1013.207888,
  temperatureC: -2.25,
  targetDistanceM: 548.64,
};

test.each([
  ['en', { targetDistanceM: 548.64 }, 'I heard: target 548,6 metres. Calculating now.'],
  [
    'af',
    { targetDistanceM: 600, windFromClock: 3 },
    'Ek het gehoor: teiken 600 meter; van 3 uur af. Ek bereken nou.',
  ],
  ['en', { windFromClock: 0.5 }, 'I heard: from half past 12. Calculating now.'],
  ['en', { windFromClock: 2.5 }, 'I heard: from half past 2. Calculating now.'],
  ['en', { temperatureC: -0.04 }, 'I heard: temperature 0 degrees Celsius. Calculating now.'],
  [
    'en',
    EVERYTHING,
    "I heard: target 548,6 metres; temperature -2,2 degrees Celsius; pressure 1013 hectopascal; humidity 40 percent; wind 16,1 kilometres per hour; from 4 o'clock; shot angle -10 degrees. Calculating now.",
  ],
  [
    'af',
    EVERYTHING,
    'Ek het gehoor: teiken 548,6 meter; temperatuur -2,2 grade Celsius; druk 1013 hektopascal; humiditeit 40 persent; wind 16,1 kilometer per uur; van 4 uur af; skiethoek -10 grade. Ek bereken nou.',
  ],
])('reads back in "%s" what was heard: %j', (language, values, spoken) => {
  expect(buildVoiceReadback(heard(values), language)).toBe(spoken);
});

test('says the shooter’s own units beside the ones that are stored', () => {
  const settings = { ...createDefaultSettings(), distanceUnit: 'yd', windUnit: 'mph' } as const;
  const draft = heard({ targetDistanceM: 640.08, windSpeedKmh: 16.0934, temperatureC: 20 });
  expect(buildVoiceReadback(draft, 'en', settings)).toBe(
    'I heard: target 640,1 metres, 700 yards; temperature 20 degrees Celsius; wind 16,1 kilometres per hour, 10 miles per hour. Calculating now.',
  );
});

test('says what was not understood, and what is calculated with instead', () => {
  const { settings, ...blank } = createDefaultData();
  const measured = { temperatureC: 15, pressureHpa: 870, windSpeedKmh: 14 };
  const { environment, provenance } = applyManualEnvironmentEdit(
    blank.environment,
    blank.environmentProvenance,
    { ...measured, windFromClock: 12 },
  );
  const document = { settings, environment, environmentProvenance: provenance };
  const draft = parseLocalVoiceIntent('650 metres, light wind from nine');
  expect(buildUnclearReadback(draft, document)).toBe(
    'Wind speed needs an explicit unit such as km/h. Still in use: wind 14 kilometres per hour.',
  );
  expect(buildUnclearReadback(parseLocalVoiceIntent('650 metres'), document)).toBe('');
  expect(buildUnclearReadback(parseLocalVoiceIntent('temperature 60 celsius'), document)).toMatch(
    /^60.°C is hotter than anybody shoots in\. .* Still in use: target 600 metres\.$/,
  );
  // The angle of the shot before, at another distance.
  const onSlope = { ...document, environment: { ...environment, targetDistanceM: 1000, shotAngleDeg: -45 } };
  expect(buildUnclearReadback(parseLocalVoiceIntent('1000 metres'), onSlope)).toMatch(
    /^A shot angle of 45°.down puts a target at 1000.m 707.m below you\. .* Still in use: shot angle -45 degrees\.$/,
  );
});

test('refuses and confirms in the language of the app', () => {
  const issues = ['A clear shooting distance was not heard.', 'Never said.'];
  expect(buildVoiceError(issues, 'en')).toBe(
    'I cannot calculate safely. A clear shooting distance was not heard. Please try again.',
  );
  expect(buildVoiceError(issues, 'af')).toBe(
    'Ek kan nie veilig bereken nie. A clear shooting distance was not heard. Probeer asseblief weer.',
  );
  const confirmations = (
    ['create_reload_draft', 'create_dope_proposal', 'update_profile_proposal'] as const
  ).map((action) => buildPersistentProposalReadback(action, 'en'));
  expect(new Set(confirmations).size).toBe(3);
});
