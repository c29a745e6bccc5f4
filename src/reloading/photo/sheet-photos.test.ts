import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { photoReference } from '../batch/artifact';
import { appendIndividualRoundsPage } from '../batch/create-batch';
import { formOf, newBatch } from '../testing/batches';
import { INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE } from '../worksheet/own-templates';
import { createReloadPhotoDraft } from './draft';
import { photoOfPage, spotOnPhoto } from './sheet-photos';
import { withNewDraft } from './stored-drafts';
import { normalizeReloadWorksheetPhotoExtraction } from './worksheet-reading';

/** A batch of two sheets, with a photo for each of these numbers written on them. */
function photographed(...sheetNumbers: (string | null)[]) {
  const drafts = sheetNumbers.map((handwrittenPageNumber, i) => ({
    ...createReloadPhotoDraft({ id: `${i}`, ownerUserId: '', loadId: '', localImageUri: `file:///${i}.jpg` }),
    worksheetExtraction: normalizeReloadWorksheetPhotoExtraction(
      { handwrittenPageNumber },
      formOf(),
      null,
      '',
    ),
  }));
  const batch = appendIndividualRoundsPage(
    newBatch({ artifactRefs: drafts.map((draft) => photoReference(draft, '')) }),
  );
  const pages = batch.pages.map((page) => ({ ...page, handwrittenPageNumber: `${page.pageIndex}` }));
  return { document: drafts.reduce(withNewDraft, createDefaultData()), batch: { ...batch, pages } };
}

test.each([
  ['in their order', [null, null], [0, 1]],
  ['the second sheet first', ['2', '1'], [1, 0]],
  ['one of them twice', ['1', '2', '1'], [2, 1]],
])('each page has its own photo: %s', (_, sheetNumbers, shown) => {
  const { document, batch } = photographed(...sheetNumbers);
  expect([1, 2].map((pageIndex) => photoOfPage(document, batch, pageIndex))).toEqual(shown);
});

test.each([
  ['cbto', 0, { x: 190, y: 274 }],
  ['powder_charge', 4, { x: 883, y: 355 }],
])('the photo shows the %s of round %i near the place that is expected', (fieldKey, rowIndex, seen) => {
  // Measured on the sample photo, whose sheet lies askew.
  const batch = newBatch({ template: INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE });
  const spot = spotOnPhoto({ width: 1100, height: 825 }, batch, { pageIndex: 1, rowIndex }, fieldKey);
  expect(Math.abs(spot.x - seen.x)).toBeLessThan(60);
  expect(Math.abs(spot.y - seen.y)).toBeLessThan(60);
});
