import type { SentBy } from './sent-text';

/** Whether it has a print dialog or a share sheet for a file, each browser decides by itself. */
const IN_BROWSER: Readonly<Record<SentBy, string>> = {
  print:
    'Your browser has the PDF file: print it at 100% / Actual size, from its print dialog or from your downloads.',
  share: 'Your browser has the file: share it from there, or from your downloads.',
  export: 'The file is among your browser’s downloads.',
};

export const sentText = (by: SentBy, _onPhone: string, everywhere = ''): string =>
  [IN_BROWSER[by], everywhere].filter(Boolean).join(' ');
