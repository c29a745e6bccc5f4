/** What the app notes at records whose owner has written nothing there. */
export const APP_NOTES = {
  part: 'Selected from published catalog; values are an immutable personal snapshot.',
  partOfLoad: 'Catalog snapshot selected with this load.',
  partOfRifle: 'Catalog snapshot selected with this rifle setup.',
  scope: 'Custom scope recorded with this rifle setup.',
  /** With the id of that. */
  photo: 'Confirmed target-photo evidence',
  mistake: 'recorded by mistake',
};

const WHOLE_NOTES = Object.values(APP_NOTES).filter((note) => note !== APP_NOTES.photo);
const PHOTO_NOTE = new RegExp(`^${APP_NOTES.photo} \\S+\\.$`);
const isOfApp = (line: string) => WHOLE_NOTES.includes(line) || PHOTO_NOTE.test(line);

/** What somebody wrote there: the app’s own notes are never quoted as theirs. */
export const ownNote = (note: string): string =>
  note
    .split('\n')
    .filter((line) => !isOfApp(line.trim()))
    .join('\n')
    .trim();

/** Whether somebody wrote the note, and may have done so for themselves. */
export const isOwnNote = (note: string): boolean => ownNote(note) !== '';
