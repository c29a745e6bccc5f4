import { hourSaid } from '../ballistics/condition-fields';
import { outdatedEntries, unmeasured } from '../ballistics/environment/provenance';
import type { DocumentSettings, LocalData } from '../document/local-data';
import { roundTo } from '../shared/numbers';
import { displayDistance, displayPressure, displayTemperature, displayWind } from '../shared/units';
import { conditionDoubt } from '../solution/condition-doubts';
import {
  keepsDistance,
  VOICE_FIELD_NAMES,
  VOICE_FIELDS,
  type VoiceAction,
  type VoiceCommandDraft,
  type VoiceFieldName,
} from './intent/draft';

type Around = readonly [before: string, after: string];

/** How each value is said, in the order in which a shooter thinks of them. */
const SPOKEN: readonly [field: VoiceFieldName, decimals: 0 | 1, english: Around, afrikaans: Around][] = [
  ['targetDistanceM', 1, ['target', 'metres'], ['teiken', 'meter']],
  ['temperatureC', 1, ['temperature', 'degrees Celsius'], ['temperatuur', 'grade Celsius']],
  ['pressureHpa', 0, ['pressure', 'hectopascal'], ['druk', 'hektopascal']],
  ['humidityPercent', 1, ['humidity', 'percent'], ['humiditeit', 'persent']],
  ['windSpeedKmh', 1, ['wind', 'kilometres per hour'], ['wind', 'kilometer per uur']],
  ['windFromClock', 0, ['from', "o'clock"], ['van', 'uur af']],
  ['shotAngleDegrees', 1, ['shot angle', 'degrees'], ['skiethoek', 'grade']],
];

type Chosen = readonly [value: number, unit: string];

/** What the shooter's own unit makes of a value. */
const IN_CHOSEN_UNIT: Partial<Record<VoiceFieldName, (value: number, settings: DocumentSettings) => Chosen>> =
  {
    targetDistanceM: (metres, { distanceUnit }) => [displayDistance(metres, distanceUnit), distanceUnit],
    temperatureC: (celsius, { temperatureUnit: unit }) => [displayTemperature(celsius, unit), unit],
    pressureHpa: (hpa, { pressureUnit }) => [displayPressure(hpa, pressureUnit), pressureUnit],
    windSpeedKmh: (kmh, { windUnit }) => [displayWind(kmh, windUnit), windUnit],
  };

/** The units that values aren't said in anyway. */
const SPOKEN_UNITS: Readonly<Record<string, readonly [english: string, afrikaans: string]>> = {
  yd: ['yards', 'jaart'],
  f: ['degrees Fahrenheit', 'grade Fahrenheit'],
  inhg: ['inches of mercury', 'duim kwik'],
  mph: ['miles per hour', 'myl per uur'],
  mps: ['metres per second', 'meter per sekonde'],
};

const ENGLISH = {
  heard: (phrases: string) => `I heard: ${phrases}. Calculating now.`,
  kept: (phrases: string) => `Still in use: ${phrases}.`,
  refused: (issue: string) => `I cannot calculate safely. ${issue} Please try again.`,
  create_reload_draft: 'I captured the reloading information and opened a proposal for your review.',
  create_dope_proposal: 'I captured the DOPE observation and opened a proposal for your review.',
  otherProposal: 'I captured the change and opened a proposal for your review.',
};

const AFRIKAANS: typeof ENGLISH = {
  heard: (phrases) => `Ek het gehoor: ${phrases}. Ek bereken nou.`,
  kept: (phrases) => `Steeds in gebruik: ${phrases}.`,
  refused: (issue) => `Ek kan nie veilig bereken nie. ${issue} Probeer asseblief weer.`,
  create_reload_draft: "Ek het die herlaai-inligting gehoor en 'n voorstel vir jou beoordeling oopgemaak.",
  create_dope_proposal: "Ek het die DOPE-waarneming gehoor en 'n voorstel vir jou beoordeling oopgemaak.",
  otherProposal: "Ek het die verandering gehoor en 'n voorstel vir jou beoordeling oopgemaak.",
};

const textsIn = (language: string) => (language === 'af' ? AFRIKAANS : ENGLISH);

/** Both languages say a decimal comma. */
const spokenNumber = (value: number, decimals: number) =>
  // Adding 0 turns the -0 that a rounded value may be into 0.
  String(roundTo(value, decimals) + 0).replace('.', ',');

/** The values that there are, as they are said; the shooter's own units follow. */
export function phrasesFor(
  valueFor: (field: VoiceFieldName) => number | null,
  language: string,
  settings?: DocumentSettings,
): string {
  return SPOKEN.flatMap(([field, decimals, english, afrikaans]) => {
    const value = valueFor(field);
    if (value === null) return [];
    if (field === 'windFromClock' && value % 1 === 0.5) {
      return language === 'af' ? `van half ${value + 0.5} af` : `from half past ${hourSaid(value) - 0.5}`;
    }
    const [before, after] = language === 'af' ? afrikaans : english;
    const [chosen, unit] = (settings && IN_CHOSEN_UNIT[field]?.(value, settings)) ?? [0, ''];
    const unitName = SPOKEN_UNITS[unit]?.[language === 'af' ? 1 : 0];
    const beside = unitName ? `, ${spokenNumber(chosen, 2)} ${unitName}` : '';
    return `${before} ${spokenNumber(value, decimals)} ${after}${beside}`;
  }).join('; ');
}

/** What was heard, said before the clicks so that the shooter can stop a wrong value. */
export function buildVoiceReadback(
  draft: VoiceCommandDraft,
  language: string,
  settings?: DocumentSettings,
): string {
  return textsIn(language).heard(phrasesFor((field) => draft[field].value, language, settings));
}

/**
 * What was said but not understood or can hardly be so, and what is calculated with though it wasn't said now: instead of
 * that, or for longer than anybody remembers. Empty when all was clear.
 */
export function buildUnclearReadback(
  draft: VoiceCommandDraft,
  {
    environment,
    environmentProvenance: provenance,
    settings,
  }: Pick<LocalData, 'environment' | 'environmentProvenance' | 'settings'>,
): string {
  const { language } = settings;
  const traced = { environment, provenance };
  const { examples, outdated } = unmeasured(traced);
  const old: readonly string[] = [
    ...examples,
    ...outdated,
    ...outdatedEntries(traced).map(({ field }) => field),
  ];
  function isKept(field: VoiceFieldName): boolean {
    if (draft[field].value !== null) return false;
    if (field === 'targetDistanceM' && keepsDistance(draft)) return true;
    if (field === 'shotAngleDegrees' && environment.shotAngleDeg) return true;
    return draft[field].reason !== null || old.includes(VOICE_FIELDS[field].environmentField);
  }
  const keptValue = (field: VoiceFieldName) =>
    isKept(field) ? Number(environment[VOICE_FIELDS[field].environmentField]) : null;
  const kept = phrasesFor(keptValue, language, settings);
  const doubts = VOICE_FIELD_NAMES.flatMap((field) => {
    const { environmentField } = VOICE_FIELDS[field];
    // An angle that is kept may not be possible at the new distance.
    const unsaid = field === 'shotAngleDegrees' ? environment.shotAngleDeg : null;
    return conditionDoubt(environmentField, draft[field].value ?? unsaid, settings, traced)?.message ?? [];
  });
  return [...draft.blockingIssues, ...doubts, ...(kept ? [textsIn(language).kept(kept)] : [])].join(' ');
}

export const buildVoiceError = ([issue = '']: readonly string[], language: string): string =>
  textsIn(language).refused(issue);

export function buildPersistentProposalReadback(action: VoiceAction, language: string): string {
  const texts = textsIn(language);
  return action === 'create_reload_draft' || action === 'create_dope_proposal'
    ? texts[action]
    : texts.otherProposal;
}
