/*
 * Measures a record full of target photos: how long it takes to read, and what one small change
 * costs with all of them beside it. The record is built once as JSON text, and each case that
 * needs it parses its own copy. A changing case keeps its document between runs and normalises it
 * after every change, so each run starts from a normalised record.
 */
import { createDefaultData } from '../../src/document/defaults';
import type { LocalData } from '../../src/document/local-data';
import { normalizePersonalItemData } from '../../src/document/normalize';
import { createPrintableTarget } from '../../src/targets/calibration/printable-target';
import { reduceTargetPhotoReview } from '../../src/targets/photos/review/reduce';
import { createTargetPhotoTargetLink } from '../../src/targets/photos/target-link';
import {
  at,
  evidenceOf,
  mm,
  photoOf,
  REVIEW_STEPS,
  review,
} from '../../src/targets/photos/testing/photographed-sheet';
import type { BenchCase } from '../harness';

const many = <Item>(count: number, item: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => item(index));

/**
 * Makes another sheet with every call, so each photo below gets the target id of its own sheet.
 */
const newSheet = () => createPrintableTarget({ mode: 'zero-group', paperSize: 'a4' });
const photos = many(200, (i) => photoOf({ id: `shot-${i}`, targetId: newSheet().targetId }, `photo-${i}`));
/**
 * The holes stand in six columns while the height grows by a sixth with each, so no two share a
 * place: number 7 is at 101 and about 151.17.
 */
const manyHoles = many(30, (i) => ({
  type: 'add_shot_marker' as const,
  id: `shot-marker-${i}`,
  pixel: mm(100 + (i % 6), 150 + i / 6),
}));

/** What years of shooting leave, as it is stored. */
const stored = JSON.stringify({
  ...createDefaultData(),
  targetPhotoWorkspace: {
    schemaVersion: 1,
    printedTargets: many(500, () => createTargetPhotoTargetLink(newSheet())),
    originals: photos,
    drafts: many(20, (i) =>
      review([...REVIEW_STEPS, ...manyHoles], { id: `review-${i}`, photoId: `photo-${i}` }),
    ),
    evidenceRecords: photos.map((photo, i) => evidenceOf(photo, { id: `evidence-${i}` })),
  },
});
const read = () => normalizePersonalItemData(JSON.parse(stored));

/** Changes the open record again and again, as a user does. */
function repeated(opened: LocalData, change: (current: LocalData, count: number) => LocalData) {
  // Starts from the opened record and is replaced after every change. Each case calls the outer
  // function once, so no two share a document or a count.
  let document = opened;
  let count = 0;
  return () => {
    count += 1;
    document = normalizePersonalItemData(change(document, count));
  };
}

/**
 * Replaces the environment alone, so the workspace with its photos stays the same object. The
 * temperature runs from 1 to 29 and then 0, which makes every key a change.
 */
const typeTemperature = (current: LocalData, count: number): LocalData => ({
  ...current,
  environment: { ...current.environment, temperatureC: count % 30 },
});

function moveHole(current: LocalData, count: number): LocalData {
  const { targetPhotoWorkspace: workspace } = current;
  // Only the draft at index 7 goes through the reducer, and the other 19 are passed on as they
  // are.
  const drafts = workspace.drafts.map((draft, i) =>
    i === 7
      ? reduceTargetPhotoReview(draft, {
          type: 'move_shot_marker',
          id: 'shot-marker-7',
          pixel: mm(100, count % 200),
          at: at(59),
        })
      : draft,
  );
  // New objects are made only along the path to the drafts, so the originals and the evidence keep
  // their identity.
  return { ...current, targetPhotoWorkspace: { ...workspace, drafts } };
}

export const cases: BenchCase[] = [
  {
    name: 'target photos: a key press in the conditions without any',
    run: repeated(normalizePersonalItemData(createDefaultData()), typeTemperature),
  },
  { name: 'target photos: a key press in the conditions with 200', run: repeated(read(), typeTemperature) },
  { name: 'target photos: one of 30 holes moved, with 200', run: repeated(read(), moveHole) },
  { name: 'target photos: a record with 200 read at the start', run: read },
];
