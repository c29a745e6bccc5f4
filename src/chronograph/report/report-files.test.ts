/*
 * Checks the names of exported reports and what becomes of their files. A test double of the
 * import tab records messages, shared files and stored contents, so each export can be followed
 * from the model to the documents folder.
 */
import { expect, test } from 'vitest';
import { importTab } from '../testing/import-tab';
import { seriesReport } from '../testing/report-fixture';
import { labradarReportFilename } from './report-files';

// Session and day are cut together: a hundred letters leave 85 and no day. Where no usable
// character remains, the fallback name steps in.
test.each([
  ['chrono-k3x9-q7w2', '2026-05-01', 'chrono-k3x9-q7w2-2026-05-01'],
  ['pending-é:1', '2026-05-01T10:20:30.123Z', 'pending-1-2026-05-01T10-20-30-123Z'],
  ['a'.repeat(100), '', 'a'.repeat(85)],
  ['…', '…', 'labradar-session'],
])('names the report of %j and %j', (sessionId, capturedAt, name) => {
  expect(labradarReportFilename({ sessionId, capturedAt }, 'pdf')).toBe(`tallowvane-labradar-${name}.pdf`);
});

const model = seriesReport(3);
const file = (extension: string) => `file:///documents/tallowvane-labradar-chrono-1-2026-05-01.${extension}`;

test('prints and shares a report that stays on the phone', async () => {
  const tab = importTab();
  await tab.exportReport('print', model);
  await tab.exportReport('pdf', model);
  await tab.exportReport('xlsx', model);
  await tab.exportReport('xlsx', model);
  expect(tab.shown).toEqual([]);
  expect(tab.shared).toEqual([`printer ${file('pdf')}`, file('pdf'), file('xlsx'), file('xlsx')]);
  // Four exports leave two files, as the second workbook has the name of the first and replaces
  // it.
  const kept = [...tab.files.contents.keys()].filter((uri) => uri.startsWith('file:///documents/'));
  expect(kept.sort()).toEqual([file('pdf'), file('xlsx')]);
});

test.each(['pdf', 'xlsx'] as const)('keeps a %s that can’t be shared, and says so', async (kind) => {
  const tab = importTab();
  tab.refuseSharing();
  await tab.exportReport(kind, model);
  expect(tab.shown).toEqual([
    { title: 'Chronograph report failed', message: 'Sharing is not available on this device.' },
  ]);
  // The file is written before sharing is tried, so a refusal must not cost the owner the report.
  expect((await tab.files.info(file(kind))).size).toBeGreaterThan(0);
});
