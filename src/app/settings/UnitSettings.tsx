/*
 * Draws one row of choices for each unit setting and for the voice language, then a switch for
 * spoken solutions. A press goes straight into the settings, with no save button: choosing Yards
 * calls `change({ distanceUnit: 'yd' })`, and the new settings draw the row again.
 */
import { Text } from 'react-native';
import { useSettings } from '../../core/core-context';
import type { DocumentSettings } from '../../document/local-data';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { ToggleLine } from '../../ui/ToggleLine';

/**
 * Ties each value to the type of its own setting, so a value which that setting does not allow
 * fails to compile.
 */
type Choices = { [Key in keyof DocumentSettings]?: [DocumentSettings[Key], string][] };

/**
 * Sets the order on the screen. A setting listed here without an entry in `CHOICES` does not
 * compile, but an entry there without a row here is simply not shown.
 */
const ROWS: [label: string, setting: keyof typeof CHOICES][] = [
  ['Distance', 'distanceUnit'],
  ['Velocity', 'velocityUnit'],
  ['Temperature', 'temperatureUnit'],
  ['Pressure', 'pressureUnit'],
  ['Wind', 'windUnit'],
  ['Angular output', 'angularUnit'],
  ['Voice language', 'language'],
];

/**
 * `satisfies` checks the table yet keeps its exact keys, on which the type of `ROWS` relies.
 */
const CHOICES = {
  distanceUnit: [
    ['m', 'Metres'],
    ['yd', 'Yards'],
  ],
  velocityUnit: [
    ['fps', 'fps'],
    ['mps', 'm/s'],
  ],
  temperatureUnit: [
    ['c', 'Celsius'],
    ['f', 'Fahrenheit'],
  ],
  pressureUnit: [
    ['hpa', 'hPa'],
    ['inhg', 'inHg'],
  ],
  windUnit: [
    ['kmh', 'km/h'],
    ['mph', 'mph'],
    ['mps', 'm/s'],
  ],
  angularUnit: [
    ['moa', 'MOA'],
    ['mil', 'MIL'],
  ],
  language: [
    ['en', 'English'],
    ['af', 'Afrikaans'],
  ],
} satisfies Choices;

export function UnitSettings() {
  const [settings, change] = useSettings();
  return (
    <Section eyebrow="STANDARD UNITS" title="Display preferences">
      {ROWS.map(([label, setting]) => (
        <ChoiceRow
          choices={CHOICES[setting].map(([value, text]) => ({ value, label: text }))}
          key={setting}
          label={label}
          onChange={(value) => change({ [setting]: value })}
          value={settings[setting]}
        />
      ))}
      <Text style={textStyles.smallMuted}>
        “Angular output” is the unit for angles. Clicks and holds always go by your scope, and so do all
        angles of a scope in MIL.
      </Text>
      <ToggleLine
        label="Audible firing solution"
        note="Announce elevation and wind click counts after calculation."
        onChange={(audibleFeedback) => change({ audibleFeedback })}
        value={settings.audibleFeedback}
      />
    </Section>
  );
}
