/*
 * Tells the language of a transcript and the action it asks for by looking up its words in fixed
 * lists. Both split the text in the same way and compare whole words, so another form of a word
 * counts only if it is listed.
 */
import type { VoiceAction, VoiceLanguage } from './draft';

const words = (list: string) => new Set(list.split(' '));

const AFRIKAANS = words(
  'skiet teiken afstand windspoed windrigting kom van uur gemiddeld bereken klikke temperatuur druk humiditeit',
);
const ENGLISH = words(
  'shoot target distance wind from clock average calculate clicks temperature pressure humidity',
);

/**
 * An apostrophe splits a word: "o'clock" gives "o" and "clock", and the second is in the English
 * list.
 */
const wordsIn = (text: string): string[] => text.toLowerCase().match(/\w+/g) ?? [];

/**
 * One word from each list is enough for "mixed", as in "skiet target". Without a listed word the
 * app's language decides.
 */
export function languageOf(transcript: string, appLanguage: 'en' | 'af'): VoiceLanguage {
  const said = wordsIn(transcript);
  const isAfrikaans = said.some((word) => AFRIKAANS.has(word));
  const isEnglish = said.some((word) => ENGLISH.has(word));
  if (isAfrikaans && isEnglish) return 'mixed';
  if (isAfrikaans || isEnglish) return isAfrikaans ? 'af-ZA' : 'en-ZA';
  return appLanguage === 'af' ? 'af-ZA' : 'en-ZA';
}

/** The first action whose lists all have a word in the transcript. */
const ACTIONS: [VoiceAction, ...Set<string>[]][] = [
  ['create_reload_draft', words('reload reloading gelaai laai herlaai batch lot')],
  ['create_dope_proposal', words('dope impact treffer bevestigde')],
  [
    'update_profile_proposal',
    words('rifle geweer load lading profile profiel scope toring turret'),
    words('update change wysig verander save stoor'),
  ],
  [
    'calculate_solution',
    words('skiet shoot target teiken range afstand calculate bereken solution oplossing clicks klikke'),
  ],
];

/** What a command wants. A distance or another condition alone is enough to ask for the clicks. */
export function actionOf(transcript: string, isConditionSaid: boolean): VoiceAction {
  // The order of the actions settles a tie: "shoot the new batch" is a reload draft. "Rifle" alone
  // fails the profile's second list and falls through.
  const said = wordsIn(transcript);
  const wanted = ACTIONS.find(([, ...lists]) => lists.every((list) => said.some((word) => list.has(word))));
  return wanted?.[0] ?? (isConditionSaid ? 'calculate_solution' : 'unknown');
}
