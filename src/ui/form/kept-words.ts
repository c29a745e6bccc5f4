import { createContext } from 'react';

/** Hears of each question about words that somebody has answered by keeping them, in whichever form. */
export const KeptWords = createContext<(words: string, question: string) => void>(() => {});
