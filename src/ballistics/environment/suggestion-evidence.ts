import { type AppliedSuggestion, SUGGESTION_FIELDS } from './provenance';
import type { EnvironmentSuggestion, SuggestedConditions, SuggestedObservation } from './suggestion';

/** What the record doesn't keep of a suggestion: it lasts as long as the card that asked for it. */
export interface SuggestionEvidence
  extends Pick<EnvironmentSuggestion, 'location' | 'shotAzimuthDeg' | 'warnings'> {
  observation: Pick<
    SuggestedObservation,
    'elevationM' | 'observedAt' | 'generatedAt' | 'fetchedAt' | 'source' | 'windDirectionDegreesFrom'
  >;
}

export function evidenceFromSuggestion(suggestion: EnvironmentSuggestion): SuggestionEvidence {
  const { location, shotAzimuthDeg, warnings, observation } = suggestion;
  const { elevationM, observedAt, generatedAt, fetchedAt, source, windDirectionDegreesFrom } = observation;
  return {
    location,
    shotAzimuthDeg,
    warnings,
    observation: { elevationM, observedAt, generatedAt, fetchedAt, source, windDirectionDegreesFrom },
  };
}

/** Whether the evidence is that of the suggestion applied last. */
export function isEvidenceOf(
  { observation }: SuggestionEvidence,
  { provider, observationAt }: AppliedSuggestion,
): boolean {
  return observation.source.provider === provider && observation.observedAt === observationAt;
}

/** The last suggestion as it was received; undefined when its kept values are no longer whole. */
export function suggestionFromEvidence(
  evidence: SuggestionEvidence,
  { values }: AppliedSuggestion,
): EnvironmentSuggestion | undefined {
  const clock = Number(values.windFromClock);
  const isWhole =
    SUGGESTION_FIELDS.every((field) => Number.isFinite(values[field])) &&
    Number.isInteger(clock) &&
    clock >= 1 &&
    clock <= 12;
  if (!isWhole) return undefined;
  const editableFields = { ...values } as unknown as SuggestedConditions;
  return {
    schemaVersion: 1,
    suggestionOnly: true,
    shotAzimuthDeg: evidence.shotAzimuthDeg,
    location: evidence.location,
    observation: {
      ...evidence.observation,
      temperatureC: editableFields.temperatureC,
      relativeHumidityPercent: editableFields.humidityPct,
      surfacePressureHpa: editableFields.pressureHpa,
      windSpeedKmh: editableFields.windSpeedKmh,
    },
    editableFields,
    warnings: evidence.warnings,
  };
}
