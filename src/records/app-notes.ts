import { LETTER } from '../shared/words';

/** What the app notes at records whose owner has written nothing there. */
export const APP_NOTES = {
  part: 'Selected from published catalog; values are an immutable personal snapshot.',
  partOfLoad: 'Catalog snapshot selected with this load.',
  partOfRifle: 'Catalog snapshot selected with this rifle setup.',
  scope: 'Custom scope recorded with this rifle setup.',
  mistake: 'recorded by mistake',
  groupRestored: 'Restored from reviewed canonical group evidence.',
  checkRestored: 'Canonical result restored; individual function stages were not recorded.',
  shotRestored: 'Materialized from the append-only evidence projection.',
  noG7: 'G7 NOT AVAILABLE — MUZZLE VELOCITY ONLY',
  /** These are followed by an id or fingerprint. */
  photo: 'Confirmed target-photo evidence',
  garmin: 'Garmin source SHA-256',
  labRadar: 'LabRadar legacy Report source',
};

const { photo, garmin, labRadar, ...WHOLE } = APP_NOTES;
const WHOLE_NOTES = Object.values(WHOLE);
const WITH_ID = new RegExp(`^(?:${photo} \\S+\\.|${garmin} \\S+|${labRadar}|[0-9a-f]{64})$`);
const isOfApp = (piece: string) => WHOLE_NOTES.includes(piece) || WITH_ID.test(piece);

/** What somebody wrote there: the app’s own notes are never quoted as theirs. Where both stand in one line, a point parts them. */
export const ownNote = (note: string): string =>
  note
    .split('\n')
    .flatMap((line) => {
      const pieces = line.split(' · ');
      const own = pieces.filter((piece) => !isOfApp(piece.trim()));
      return own.length > 0 ? own.join(' · ') : [];
    })
    .join('\n')
    .trim();

/** Whether somebody wrote the note, and may have done so for themselves. */
export const isOwnNote = (note: string): boolean => ownNote(note) !== '';

const UNDATED = 'UNDATED';

/** The number that the app gives a batch, by which one is also called that has no name. */
export const batchNumber = (day: string, code: string): string => `${day || UNDATED}-${code}`;
/** People write days and charges with fewer signs. */
const BATCH_NUMBER = new RegExp(
  `(?<!${LETTER}|\\d)(?:\\d{8}|${UNDATED})-(?:[A-Z]|\\d){6}(?!${LETTER}|\\d)`,
  'giu',
);

/** What is left of words without the app’s own notes and numbers, which say nothing of what they are about. */
export const withoutAppWords = (words: string): string => ownNote(words.replace(BATCH_NUMBER, ' '));
