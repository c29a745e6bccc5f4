import type { Environment } from '../../ballistics/environment/environment';
import type { Condition } from '../../ballistics/firing-solution-inputs';

export const VOICE_COMMAND_SCHEMA_VERSION = 1;

/** One heard value, in the unit that the calculator works with. */
export interface VoiceField {
  /** Null when nothing usable was heard. */
  value: number | null;
  canonicalUnit: string | null;
  /** The words of the transcript that it was taken from. */
  sourceText: string | null;
  /** From 0 to 1. */
  confidence: number | null;
  /** Why the value is missing or doubtful. */
  reason: string | null;
}

export type VoiceLanguage = 'en-ZA' | 'af-ZA' | 'mixed' | 'unknown';
export type VoiceAction =
  | 'calculate_solution'
  | 'create_reload_draft'
  | 'create_dope_proposal'
  | 'update_profile_proposal'
  | 'unknown';

/** What one spoken command asks for. It is stored with the proposals that it leads to. */
export interface VoiceCommandDraft extends Record<VoiceFieldName, VoiceField> {
  schemaVersion: number;
  transcript: string;
  language: VoiceLanguage;
  action: VoiceAction;
  /** What stands in the way of a calculation, each sentence once. */
  blockingIssues: string[];
}

interface FieldDescription {
  label: string;
  unit: string;
  /** The values that make sense, bounds included. */
  range: readonly [least: number, most: number];
  environmentField: Condition;
  /** What is told when it was spoken of, but in no unit that is understood. */
  unitNeeded: string;
}

/** Everything a command can say about the conditions, in the order in which problems are reported. */
export const VOICE_FIELDS = {
  targetDistanceM: {
    label: 'Target distance',
    unit: 'm',
    range: [1, 4000],
    environmentField: 'targetDistanceM',
    unitNeeded: 'Target distance with a clear unit is required before calculating.',
  },
  windSpeedKmh: {
    label: 'Wind speed',
    unit: 'km/h',
    range: [0, 250],
    environmentField: 'windSpeedKmh',
    unitNeeded: 'Wind speed needs an explicit unit such as km/h.',
  },
  windFromClock: {
    label: 'Wind direction',
    unit: 'clock',
    // Half past twelve is the first half hour of the face.
    range: [0.5, 12],
    environmentField: 'windFromClock',
    unitNeeded: "Wind direction needs a clock hour such as 3 o'clock.",
  },
  temperatureC: {
    label: 'Temperature',
    unit: 'C',
    range: [-80, 70],
    environmentField: 'temperatureC',
    unitNeeded: 'Temperature needs an explicit unit such as degrees Celsius.',
  },
  pressureHpa: {
    label: 'Pressure',
    unit: 'hPa',
    range: [300, 1200],
    environmentField: 'pressureHpa',
    unitNeeded: 'Pressure needs an explicit unit such as hectopascal.',
  },
  humidityPercent: {
    label: 'Humidity',
    unit: '%',
    range: [0, 100],
    environmentField: 'humidityPct',
    unitNeeded: 'Humidity needs to be said in percent.',
  },
  shotAngleDegrees: {
    label: 'Shot angle',
    unit: 'degrees',
    range: [-89, 89],
    environmentField: 'shotAngleDeg',
    unitNeeded: 'Shot angle needs to be said in degrees.',
  },
} as const satisfies Record<string, FieldDescription>;

export type VoiceFieldName = keyof typeof VOICE_FIELDS;
export const VOICE_FIELD_NAMES = Object.keys(VOICE_FIELDS) as VoiceFieldName[];

export function emptyVoiceField(
  canonicalUnit: string | null = null,
  reason: string | null = null,
): VoiceField {
  return { value: null, canonicalUnit, sourceText: null, confidence: null, reason };
}

/** A range, a number cut in two, or several that contradict one another. */
export const notOneValue = (field: VoiceFieldName) => `${VOICE_FIELDS[field].label} was not one clear value.`;

const LEAST_CONFIDENCE = 0.6;

const outOfRange = (field: VoiceFieldName) => `${VOICE_FIELDS[field].label} is outside the supported range.`;
const notSure = (field: VoiceFieldName) =>
  `${VOICE_FIELDS[field].label} was not heard with enough confidence.`;

/** Every sentence that the validation can add. */
export const VALIDATION_ISSUES: ReadonlySet<string> = new Set([
  VOICE_FIELDS.targetDistanceM.unitNeeded,
  ...VOICE_FIELD_NAMES.flatMap((field) => [outOfRange(field), notSure(field)]),
]);

function fieldIssues(field: VoiceFieldName, { value, confidence }: VoiceField): string[] {
  if (value === null) return [];
  const [least, most] = VOICE_FIELDS[field].range;
  const issues = value >= least && value <= most ? [] : [outOfRange(field)];
  return confidence !== null && confidence < LEAST_CONFIDENCE ? [...issues, notSure(field)] : issues;
}

/** "Wind 10 km/h from 9" changes the wind alone: the distance stays as it was. */
export const keepsDistance = (draft: VoiceCommandDraft): boolean =>
  draft.targetDistanceM.value === null &&
  draft.targetDistanceM.sourceText === null &&
  VOICE_FIELD_NAMES.some((field) => draft[field].value !== null);

/** Without a number, these still say that the shot is another one than before. */
const MATTERS_IN_WORDS: readonly VoiceFieldName[] = ['windFromClock', 'shotAngleDegrees'];

/**
 * Why something that was said gives no clicks: "wind twelve" has no unit, "half value" no hour, and "uphill" no angle. Those for the wind
 * before would pass for those of this one, and it may have come from the other side.
 */
export function saidInVain(draft: VoiceCommandDraft): string | undefined {
  const inVain = VOICE_FIELD_NAMES.find((name) => {
    const { value, reason, sourceText } = draft[name];
    return (
      value === null && reason !== null && (MATTERS_IN_WORDS.includes(name) || /\d/.test(sourceText ?? ''))
    );
  });
  return inVain && (draft[inVain].reason ?? undefined);
}

/** The draft with what speaks against a calculation added to its issues. */
export function validateVoiceCommand(draft: VoiceCommandDraft): VoiceCommandDraft {
  const lacksDistance =
    draft.action === 'calculate_solution' && draft.targetDistanceM.value === null && !keepsDistance(draft);
  const issues = [
    ...draft.blockingIssues,
    ...(lacksDistance ? [VOICE_FIELDS.targetDistanceM.unitNeeded] : []),
    ...VOICE_FIELD_NAMES.flatMap((field) => fieldIssues(field, draft[field])),
  ];
  return { ...draft, blockingIssues: [...new Set(issues)] };
}

/** Whether the distance may be calculated with: heard, within range and with enough confidence. */
export const hasUsableDistance = ({ targetDistanceM }: VoiceCommandDraft): boolean =>
  targetDistanceM.value !== null && fieldIssues('targetDistanceM', targetDistanceM).length === 0;

/** The conditions that the command sets. */
export function voiceDraftEnvironmentPatch(draft: VoiceCommandDraft): Partial<Environment> {
  const heard = VOICE_FIELD_NAMES.filter((field) => draft[field].value !== null);
  return Object.fromEntries(heard.map((field) => [VOICE_FIELDS[field].environmentField, draft[field].value]));
}

export const voiceDraftEnvironment = (environment: Environment, draft: VoiceCommandDraft): Environment => ({
  ...environment,
  ...voiceDraftEnvironmentPatch(draft),
});
