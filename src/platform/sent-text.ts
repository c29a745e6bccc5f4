/** How a document left the app. */
export type SentBy = 'print' | 'share' | 'export';

/** What is told of it, given in the phone's own words: a browser has other ways out. */
export const sentText = (_by: SentBy, onPhone: string): string => onPhone;
