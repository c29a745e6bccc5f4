import { expect, test } from 'vitest';
import { APP_NOTES, ownNote } from './app-notes';

const HASH = 'a1'.repeat(32);

test.each([
  ['nothing', `${APP_NOTES.scope}\n${APP_NOTES.photo} photo-1.`, ''],
  ['a line beneath', `${APP_NOTES.part}\nDial sticks in frost.`, 'Dial sticks in frost.'],
  [
    'words before what a chronograph’s file is',
    `Heavy bolt · ${APP_NOTES.garmin} ${HASH} · ${APP_NOTES.noG7}`,
    'Heavy bolt',
  ],
  ['nothing beside a file', `${APP_NOTES.labRadar} · ${HASH}`, ''],
  ['nothing at a restored check', APP_NOTES.checkRestored, ''],
  ['lines and points of their own', 'Cold · calm\n\nGusts later', 'Cold · calm\n\nGusts later'],
])('the app’s own notes are nobody’s words, where the owner wrote %s', (_, note, own) => {
  expect(ownNote(note)).toBe(own);
});
