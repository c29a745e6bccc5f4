/*
 * These tests print the real documents with a press and measure what comes out: page counts, the
 * boxes drawn on a page, text that is cut off, and the code on a form. One press is started for
 * the whole file and closed at the end. Inputs are made much longer than usual, so that a layout
 * without spare room fails here.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { A4_LANDSCAPE_POINTS } from '../../paper/a4-landscape';
import { compactTemplatePayload } from '../../paper/qr/worksheet-payload';
import { startPress } from '../../paper/testing/press';
import { photoReference } from '../batch/artifact';
import { storedBatchFromRecord } from '../batch/batch-row';
import { appendManualReloadRoundsPage, setManualReloadRoundValue } from '../batch/manual-entry';
import { valuesBesideSheet } from '../batch/whole-batch';
import { normalizeReloadPhotoTableRows } from '../photo/table-rows';
import { newBatch } from '../testing/batches';
import { PHOTO_TABLE_TEMPLATE, QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { createReloadBatchReportHtml } from './batch-report';
import { createReloadPhotoPdfHtml } from './photo-table';
import { createReloadingWorksheetHtml, formKindOf, printableTemplate } from './worksheet-form';

let press: Awaited<ReturnType<typeof startPress>>;
// Started once, since all tests can share it.
beforeAll(async () => {
  press = await startPress();
});
// If the start failed there is no press to close, hence the question mark.
afterAll(() => press?.close());

const print = (html: string) =>
  press.print(html, A4_LANDSCAPE_POINTS.widthPoints, A4_LANDSCAPE_POINTS.heightPoints);

/**
 * 47 characters 40 times over, 1880 in all, with an ampersand and angle brackets that must come
 * out escaped.
 */
const LONG = 'Annealed twice, neck turned & <checked> again. '.repeat(40);

test.each([QUICK_BATCH_TEMPLATE, PHOTO_TABLE_TEMPLATE])(
  'the form "$name" can be read back',
  async (template) => {
    // Name and units grow, while the id stays as it was; the expected code below is made from that
    // id.
    const long = {
      ...template,
      name: LONG,
      fields: template.fields.map((field) => ({ ...field, unit: 'grains' })),
    };
    const html = createReloadingWorksheetHtml(printableTemplate(long), formKindOf(template), { copies: 3 });
    // One page for each copy: a second page for any of them would show that the long name had
    // pushed the form over.
    expect(await print(html)).toHaveLength(3);
    // Read once straight and sharp, once turned by 7 degrees and slightly blurred, as in a
    // photograph taken by hand.
    const codes = await press.readCode(html, [
      { turnedDegrees: 0, blurPixels: 0 },
      { turnedDegrees: 7, blurPixels: 1 },
    ]);
    // As sets, because it matters only that every reading gives this one payload.
    expect(new Set(codes)).toEqual(new Set([compactTemplatePayload(template.id, 1)]));
  },
);

test('the four marks of a form stand apart', async () => {
  for (const template of [QUICK_BATCH_TEMPLATE, PHOTO_TABLE_TEMPLATE]) {
    // Boxes are left, top, right and bottom in millimetres, from the upper left corner.
    const [page] = await print(
      createReloadingWorksheetHtml(printableTemplate(template), formKindOf(template)),
    );
    // Below the tables and right of the ruler.
    const marks = page!.boxes.filter(([left, top, right, bottom]) => {
      const [width, height] = [right - left, bottom - top];
      // Picks out squares of about 3.4 to 4.1 mm, which no other box in this corner may resemble,
      // or the count of four fails.
      return top > 190 && left > 200 && width > 3.4 && width < 4.1 && Math.abs(width - height) < 0.1;
    });
    expect(marks).toHaveLength(4);
    // Sorted by their top edge, the first two are the upper pair and the last two the lower.
    const inRows = [...marks].sort((a, b) => a[1] - b[1]);
    // Measures from the lower edge of the deeper upper mark to the top of the higher lower one, so
    // the narrowest gap counts.
    expect(inRows[2]![1] - Math.max(inRows[0]![3], inRows[1]![3])).toBeGreaterThan(0.9);
  }
});

test('each figure of the statistics stands below the column that it sums up', () => {
  const html = createReloadingWorksheetHtml(printableTemplate(PHOTO_TABLE_TEMPLATE), 'individual-rounds');
  // The piece before the first table is dropped, then each piece begins inside one table.
  const [rounds, statistics] = html.split('<table').slice(1);
  // Skips the first heading, which names the row, and takes the next eight.
  const headings = (table = '') =>
    [...table.matchAll(/<th[^>]*>(.*?)<\/th>/g)].slice(1, 9).map(([, heading]) => heading);
  // The last one is for notes.
  expect(headings(statistics)).toEqual([...headings(rounds).slice(0, 7), '']);
});

test('the ruler of the basic form is 100 mm long, with a tick each 10 mm', async () => {
  const html = createReloadingWorksheetHtml(printableTemplate(QUICK_BATCH_TEMPLATE), 'basic');
  const [page] = await print(html);
  // Finds the upright strokes at the ends by their height of 3 to 3.5 mm; the thinner ticks are
  // sought separately below.
  const marks = page!.boxes.filter(([left, top, right, bottom]) => {
    const [width, height] = [right - left, bottom - top];
    return top > 190 && height > 3 && height < 3.5 && width < 0.5;
  });
  // Outer edges count, so the length includes the thickness of both end strokes.
  const edges = marks.flatMap(([left, , right]) => [left, right]);
  const begin = Math.min(...edges);
  // With 0 digits this allows less than half a millimetre of difference.
  expect(Math.max(...edges) - begin).toBeCloseTo(100, 0);
  const ticks = page!.boxes.filter(
    ([left, top, right, bottom]) =>
      top > 190 && bottom - top > 1.5 && bottom - top < 3.5 && right - left < 0.3,
  );
  // The middle of each tick, measured from the left end and sorted, as boxes needn't come in the
  // order of their place.
  const places = ticks.map(([left, , right]) => (left + right) / 2 - begin).sort((a, b) => a - b);
  // Rounded to a tenth of a millimetre. The ends at 0 and 100 aren't among the nine.
  expect(places.map((place) => Math.round(place * 10) / 10)).toEqual([10, 20, 30, 40, 50, 60, 70, 80, 90]);
});

test('a report of long texts loses none of them', async () => {
  const fields = PHOTO_TABLE_TEMPLATE.fields.map(({ key }) => key);
  // Every free text that a report shows is filled here: lot, notes, and a long text with each of
  // twelve photos.
  let batch = newBatch({
    template: PHOTO_TABLE_TEMPLATE,
    lot: LONG,
    notes: LONG.repeat(3),
    artifactRefs: Array.from({ length: 12 }, (_, i) =>
      photoReference({ id: `${i}`, localImageUri: `file:///${i}.jpg`, createdAt: '' }, LONG),
    ),
  });
  batch = appendManualReloadRoundsPage(batch);
  for (let rowIndex = 0; rowIndex < 12; rowIndex += 1) {
    for (const fieldKey of fields) {
      // Even rows get a number such as "21,25", odd rows something unreadable such as "11,x", so
      // both kinds are in the report.
      const typed = fieldKey === 'notes' ? LONG : `${rowIndex}1,${rowIndex % 2 ? 'x' : '25'}`;
      // Page 2 is the one just appended; the batch begins with page 1.
      batch = setManualReloadRoundValue(batch, { pageIndex: 2, rowIndex, fieldKey }, typed);
    }
  }
  const html = createReloadBatchReportHtml(batch, { rifleName: LONG, loadName: LONG });
  expect(await press.cutOff(html)).toEqual([]);
  // Notes, lot, rifle, load, and the remarks of twelve rounds.
  expect(html.match(/annealed twice/gi)!.length).toBeGreaterThan(16 * 40);
  const pages = await print(html);
  // The report writes its page count into the HTML before printing, so this compares its own
  // reckoning with the pages that really came out.
  expect(html).toContain(`Page ${pages.length} of ${pages.length}`);
});

test('eight columns of the owner’s and all that was measured besides have room on one page', async () => {
  // No built-in field is on this sheet, so each built-in measurement of the batch has to stand
  // beside it.
  const template = createReloadWorksheetTemplate({
    id: 'own',
    layout: 'basic_summary',
    builtInFieldKeys: [],
    customFields: Array.from({ length: 8 }, (_, i) => ({ label: `Neck wall thickness ${i}`, unit: 'mm' })),
  });
  const batch = newBatch({ template });
  const measured = { coalMm: 71.12, cbtoMm: 55.31, shoulderBumpMm: 0.05, neckTensionMm: 0.05 };
  // Four values from measured, the case length and the anneal cycle make the six expected below.
  const row = { ...storedBatchFromRecord(batch), ...measured, caseLengthMm: 48.66, annealCycle: 3 };
  const besideSheet = valuesBesideSheet(row, batch);
  expect(besideSheet).toHaveLength(6);
  expect(await press.cutOff(createReloadBatchReportHtml(batch, { besideSheet }))).toEqual([]);
});

test('a long photographed table goes on on further pages', async () => {
  // The notes have 0, 90, 180 or 270 characters in turn, so the rows differ in height and the page
  // breaks can't rely on a fixed number of rows.
  const rows = normalizeReloadPhotoTableRows(
    Array.from({ length: 40 }, (_, i) => ({
      lot: `Lot ${i}`,
      coal: 2.8,
      notes: LONG.slice(0, 90 * (i % 4)),
    })),
  );
  const html = createReloadPhotoPdfHtml(rows, { rifleName: 'A & B' });
  expect(await press.cutOff(html)).toEqual([]);
  expect((await print(html)).length).toBeGreaterThan(2);
  // The last row is there, so the division among pages dropped nothing at the end.
  expect(html).toContain('Lot 39');
});
