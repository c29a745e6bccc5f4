/** What the app notes at records whose owner has written nothing there. */
export const APP_NOTES = {
  part: 'Selected from published catalog; values are an immutable personal snapshot.',
  partOfLoad: 'Catalog snapshot selected with this load.',
  partOfRifle: 'Catalog snapshot selected with this rifle setup.',
  scope: 'Custom scope recorded with this rifle setup.',
  photo: 'Confirmed target-photo evidence',
};

/** Whether somebody wrote the note, and may have done so for themselves. */
export const isOwnNote = (note: string): boolean =>
  note.trim() !== '' && !Object.values(APP_NOTES).some((own) => note.startsWith(own));
