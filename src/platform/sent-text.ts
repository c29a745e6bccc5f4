/** How a document left the app. */
export type SentBy = 'print' | 'share' | 'export';

/** What is told of it, given in the phone's own words, and what of that is so in a browser, too: that has other ways out. */
export const sentText = (_by: SentBy, onPhone: string, _everywhere = ''): string => onPhone;
