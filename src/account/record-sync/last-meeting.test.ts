/*
 * Checks when a note written beside the document may stand in for fetching the server's record,
 * and when it may not. A document is noted after a meeting and recalled through a newly created
 * object, as after a restart, so the text in the map is all that passes between the two. The cases
 * that must fetch each change one condition of the note or of the document and expect null.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { createLastMeeting } from './last-meeting';

const SERVER = 'https://range.example/api/v1';

function phone() {
  const kept = new Map<string, string>();
  return {
    kept,
    lastMeeting: (server = SERVER, accountId = 'account-1') =>
      createLastMeeting({
        notes: { read: (key) => kept.get(key) ?? null, write: (key, value) => void kept.set(key, value) },
        accountId,
        server,
        context: () => ({ accountId }),
      }),
  };
}

const MET: LocalData = {
  ...createDefaultData(),
  dopeRecords: [{ id: 'd' }, { id: 'e' }],
  lineage: { upload: 'first', marks: 'first' },
};
const tag = { revision: 7, updatedAt: '2026-05-01T06:00:00.000Z' };

test('after the app’s end the document stands for the server’s record, with what was entered since', () => {
  const { lastMeeting } = phone();
  lastMeeting().note({ ...tag, state: MET }, MET);
  // One record more and unsent edits do no harm: recall looks for noted ids that are missing, and
  // d and e are both still there.
  const edited = { ...MET, dopeRecords: [{ id: 'new' }, ...MET.dopeRecords], pendingSync: true };
  expect(lastMeeting().recall(edited)).toEqual({ ...tag, state: edited, mayLackEdits: true });
});

test.each<[string, (one: ReturnType<typeof phone>) => unknown]>([
  ['another server', ({ lastMeeting }) => lastMeeting('https://other.example/api/v1').recall(MET)],
  ['another account', ({ lastMeeting }) => lastMeeting(SERVER, 'account-2').recall(MET)],
  [
    'a document that has met the server since, or not yet',
    ({ lastMeeting }) =>
      lastMeeting().recall({ ...MET, lineage: { upload: 'second', marks: 'first second' } }),
  ],
  ['a new document', ({ lastMeeting }) => lastMeeting().recall({ ...MET, lineage: undefined })],
  [
    'a document that has lost a record',
    ({ lastMeeting }) => lastMeeting().recall({ ...MET, dopeRecords: [{ id: 'e' }] }),
  ],
  [
    'another release of the app',
    ({ kept, lastMeeting }) => {
      for (const [key, note] of kept) kept.set(key, note.replace(/"release":\d+/, '"release":1'));
      return lastMeeting().recall(MET);
    },
  ],
  [
    'a damaged note',
    ({ kept, lastMeeting }) => {
      // Without its closing brace the note no longer parses, and recall answers the error with
      // null.
      for (const [key, note] of kept) kept.set(key, note.slice(0, -1));
      return lastMeeting().recall(MET);
    },
  ],
])('%s fetches the record', (_, recall) => {
  const one = phone();
  one.lastMeeting().note({ ...tag, state: MET }, MET);
  // The unchanged document is recalled first, so the null below comes from what the case changes.
  expect(one.lastMeeting().recall(MET)).not.toBeNull();
  expect(recall(one)).toBeNull();
});
