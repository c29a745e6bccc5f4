/*
 * Shows the last applied weather suggestion as a header that folds, with its source and age, and
 * the details below it when open. The suggestion itself comes from the provenance, but the device
 * location and the button to overwrite need the evidence of the same request. `Details` therefore
 * matches the two first and leaves those parts out where they do not belong together. Figures are
 * written in metric units and then turned into the units of the settings as text. Nothing is
 * changed here: opening and overwriting are both handed to the caller.
 */
import { Text, View } from 'react-native';
import { freshnessStatus } from '../../ballistics/environment/age';
import {
  type AppliedSuggestion,
  ENVIRONMENT_FIELDS,
  type EnvironmentProvenance,
} from '../../ballistics/environment/provenance';
import type { EnvironmentSuggestion } from '../../ballistics/environment/suggestion';
import {
  isEvidenceOf,
  type SuggestionEvidence,
  suggestionFromEvidence,
} from '../../ballistics/environment/suggestion-evidence';
import { useDocument } from '../../core/core-context';
import { heightText } from '../../shared/units';
import { chosenFigure, withChosenUnits } from '../../shared/units-in-text';
import { Button } from '../../ui/Button';
import { disclosureStyles } from '../../ui/DisclosureCard';
import { FieldLabel } from '../../ui/FieldLabel';
import { Pressable } from '../../ui/Pressable';
import { Stat, Stats } from '../../ui/Stat';
import { fieldStyles } from '../../ui/styles/field';
import { textStyles } from '../../ui/styles/text';
import { labelOf } from '../condition-notices';
import { MixedConditions } from './MixedConditions';
import { solutionTabStyles as styles } from './styles';

interface LastSuggestionProps {
  lastSuggestion: AppliedSuggestion;
  provenance: EnvironmentProvenance;
  /** What the card learned with its last request; it may be of an earlier suggestion. */
  evidence?: SuggestionEvidence;
  /**
   * Measured against the time at which the phone took its position, while the other one is
   * measured against the time of the observation.
   */
  locationStaleAfterMs: number;
  observationStaleAfterMs: number;
  /**
   * The caller holds this, which lets it close the details when a new suggestion arrives.
   */
  isOpen: boolean;
  onToggle: () => void;
  onOverwrite: (suggestion: EnvironmentSuggestion) => void;
}

/** Where the suggested weather came from, how old it is, and which of the shooter's own values stood against it. */
export function LastSuggestion(props: LastSuggestionProps) {
  const { lastSuggestion, observationStaleAfterMs, isOpen, onToggle } = props;
  const { provider, observationAt } = lastSuggestion;
  // Worked out once per drawing and passed to `Details`, so that the header and the source line
  // tell the same age.
  const age = freshnessStatus(observationAt, observationStaleAfterMs).label;
  return (
    <>
      <Pressable
        accessibilityHint={isOpen ? 'Collapses provenance details' : 'Shows provenance details'}
        accessibilityLabel="Internet suggestion details"
        accessibilityRole="button"
        aria-expanded={isOpen}
        onPress={onToggle}
        style={({ pressed }) => [styles.suggestionHeader, pressed && fieldStyles.dropdownPressed]}
      >
        <View style={disclosureStyles.disclosureCopy}>
          <FieldLabel text="LAST INTERNET SUGGESTION APPLIED" />
          <Text numberOfLines={1} style={disclosureStyles.disclosureSummary}>
            {provider} · {age}
          </Text>
        </View>
        <Text style={disclosureStyles.disclosureAction}>{isOpen ? 'HIDE −' : 'DETAILS +'}</Text>
      </Pressable>
      <MixedConditions style={styles.caution} />
      {isOpen && <Details age={age} {...props} />}
    </>
  );
}

function Details({
  lastSuggestion,
  provenance,
  evidence,
  locationStaleAfterMs,
  onOverwrite,
  age,
}: LastSuggestionProps & { age: string }) {
  const { values, provider, observationAt } = lastSuggestion;
  // Evidence of another suggestion is treated like none: its position and warnings would otherwise
  // stand under weather that they were not fetched with.
  const matching = evidence && isEvidenceOf(evidence, lastSuggestion) ? evidence : undefined;
  // Fields with a manual override, named below even where the button to replace them is missing.
  const manualFields = ENVIRONMENT_FIELDS.filter((field) => provenance.fields[field].manualOverride);
  // The applied record alone is not enough to apply the suggestion again, so this stays undefined
  // without matching evidence, and the button with it.
  const suggestion = matching && suggestionFromEvidence(matching, lastSuggestion);
  const settings = useDocument((document) => document.settings);
  // A speed of 12.34 and a clock of 3 give "12.3 km/h · 3 o'clock"; a missing speed gives "— · 3
  // o'clock". The units are written out because `chosenFigure` gets this text, not the numbers.
  const wind = `${figure(values.windSpeedKmh, 1, '\u00a0km/h')} · ${figure(values.windFromClock, 0, "\u00a0o'clock")}`;
  return (
    <>
      <Text style={textStyles.smallMuted}>
        Provenance only. The editable fields below are the values used by CALCULATE, ANNOUNCE, VOICE and
        CLICKS.
      </Text>
      <Stats>
        <Stat
          label="SUGGESTED TEMPERATURE"
          {...chosenFigure(figure(values.temperatureC, 1, ' °C'), settings)}
        />
        <Stat label="SUGGESTED PRESSURE" {...chosenFigure(figure(values.pressureHpa, 1, ' hPa'), settings)} />
        <Stat label="SUGGESTED HUMIDITY" value={figure(values.humidityPct, 0, '%')} />
        <Stat label="SUGGESTED WIND" {...chosenFigure(wind, settings)} />
      </Stats>
      <View>
        <FieldLabel text="WEATHER SOURCE" />
        <Text style={textStyles.smallMuted}>
          {provider} · modelled current conditions · {age}
        </Text>
        <Text style={textStyles.smallMuted}>Observed {localTime(observationAt)}</Text>
      </View>
      {matching && <DeviceLocation evidence={matching} staleAfterMs={locationStaleAfterMs} />}
      <Text style={textStyles.smallMuted}>
        Protected manual fields were not replaced: {manualFields.map(labelOf).join(' · ') || 'none'}.
      </Text>
      {manualFields.length > 0 && suggestion && (
        <Button
          accessibilityLabel="Apply the latest suggestion to protected manual weather fields"
          label="APPLY TO PROTECTED MANUAL FIELDS"
          onPress={() => onOverwrite(suggestion)}
          variant="ghost"
        />
      )}
    </>
  );
}

/**
 * Drawn only with evidence that matches the suggestion. Every line is made as text first and
 * passes through `withChosenUnits` at the end, so a new note with a measure in it is treated like
 * the others.
 */
function DeviceLocation({ evidence, staleAfterMs }: { evidence: SuggestionEvidence; staleAfterMs: number }) {
  const settings = useDocument((document) => document.settings);
  const { location, observation, warnings } = evidence;
  const { latitude, longitude, horizontalAccuracyM, capturedAt } = location;
  // An accuracy of 4.6 is told as "±5 m accuracy". Null is asked for by name, since an accuracy of
  // 0 is a number and is shown as one.
  const accuracy =
    horizontalAccuracyM === null ? 'accuracy unavailable' : `±${Math.round(horizontalAccuracyM)} m accuracy`;
  const elevation =
    observation.elevationM === null ? 'unavailable' : heightText(observation.elevationM, settings);
  // The line on a simulated location is `false` or missing when the location is not marked so; the
  // filter keeps only strings and takes it out before the notes are drawn and used as keys.
  const notes = [
    `GPS ${latitude.toFixed(5)}, ${longitude.toFixed(5)} · ${accuracy} · ${freshnessStatus(capturedAt, staleAfterMs).label}`,
    `Captured ${localTime(capturedAt)}`,
    `Provider grid elevation ${elevation} · surface pressure is used directly without altitude correction`,
    observation.source.provenance,
    location.mocked && 'Android reports that this location may be simulated.',
    ...warnings,
  ].filter((note) => typeof note === 'string');
  return (
    <View>
      <FieldLabel text="DEVICE LOCATION" />
      {notes.map((note) => (
        <Text key={note} style={textStyles.smallMuted}>
          {withChosenUnits(note, settings)}
        </Text>
      ))}
    </View>
  );
}

/**
 * Takes an unknown value, since a suggestion may lack some: null, text, NaN and infinity all
 * become a dash. With one decimal, 21 becomes "21.0 °C".
 */
const figure = (value: unknown, decimals: number, unit: string): string =>
  typeof value === 'number' && Number.isFinite(value) ? value.toFixed(decimals) + unit : '—';

/**
 * A time that cannot be read gives a date whose `getTime` is NaN, which would otherwise be shown
 * as "Invalid Date". Others are written in the phone's own language and time zone.
 */
function localTime(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? 'Unavailable' : date.toLocaleString();
}
