import type { Environment } from '../ballistics/environment/environment';
import { roundTo } from '../shared/numbers';
import {
  keepsDistance,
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

/** The values that there are, as they are said. */
export function phrasesFor(valueFor: (field: VoiceFieldName) => number | null, language: string): string {
  return SPOKEN.flatMap(([field, decimals, english, afrikaans]) => {
    const value = valueFor(field);
    const [before, after] = language === 'af' ? afrikaans : english;
    return value === null ? [] : `${before} ${spokenNumber(value, decimals)} ${after}`;
  }).join('; ');
}

/** What was heard, said before the clicks so that the shooter can stop a wrong value. */
export function buildVoiceReadback(draft: VoiceCommandDraft, language: string): string {
  return textsIn(language).heard(phrasesFor((field) => draft[field].value, language));
}

/** What was said but not understood, and the values that are calculated with instead. Empty when all was clear. */
export function buildUnclearReadback(
  draft: VoiceCommandDraft,
  environment: Environment,
  language: string,
): string {
  const keptValue = (field: VoiceFieldName) =>
    (draft[field].value === null && draft[field].reason !== null) ||
    (field === 'targetDistanceM' && keepsDistance(draft))
      ? Number(environment[VOICE_FIELDS[field].environmentField])
      : null;
  const kept = phrasesFor(keptValue, language);
  return [...draft.blockingIssues, ...(kept ? [textsIn(language).kept(kept)] : [])].join(' ');
}

export const buildVoiceError = ([issue = '']: readonly string[], language: string): string =>
  textsIn(language).refused(issue);

export function buildPersistentProposalReadback(action: VoiceAction, language: string): string {
  const texts = textsIn(language);
  return action === 'create_reload_draft' || action === 'create_dope_proposal'
    ? texts[action]
    : texts.otherProposal;
}
