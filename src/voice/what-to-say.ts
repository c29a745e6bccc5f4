import type { DocumentSettings } from '../document/local-data';

type Language = DocumentSettings['language'];

/** A command with what a shot needs most; who sees it knows which words are understood. */
export const EXAMPLE_COMMANDS: Readonly<Record<Language, string>> = {
  en: 'target 350 metres, wind 10 kilometres per hour from 3 o’clock, 15 degrees Celsius',
  af: 'teiken 350 meter, wind 10 kilometer per uur van 3 uur af, 15 grade Celsius',
};

export const whatToSay = (language: Language): string => `Say, for example: “${EXAMPLE_COMMANDS[language]}”.`;

export const WHAT_FOLLOWS = 'You hear these values back, then the clicks. What you leave out stays as it is.';
