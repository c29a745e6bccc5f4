/*
 * Tests which questions come up before a group of holes is saved, and when none does. Each case
 * builds a ledger with a fired shot, a photo of its sheet and a draft with marks, then compares
 * the titles or the message with what the user should be asked. No doubt about the corner signs is
 * passed in, so what is asked comes from the paper, the holes and earlier measurements.
 */
import { expect, test } from 'vitest';
import { saveMistake } from '../../calibration/shots/entry/mistake';
import { createShooter } from '../../calibration/testing/outing';
import type { TargetPaperSize } from '../page-specs';
import { missedPaperQuestion, questionsBeforeSave } from './before-save';
import {
  evidenceOf,
  holes,
  photoOf,
  REVIEW_STEPS,
  review,
  workspaceWith,
} from './testing/photographed-sheet';

/** In millimetres of the sheet. */
type Place = readonly [x: number, y: number];

/**
 * Without the markers of the standard steps, a test's own holes are the only ones in its draft.
 */
const WITHOUT_HOLES = REVIEW_STEPS.filter(({ type }) => type !== 'add_shot_marker');

const OLD: Place[] = [
  [104, 150],
  [112, 150],
  [108, 158],
];
/**
 * The shift keeps each new hole more than 15 mm from every old one, far beyond the 3 mm within
 * which two marks count as one hole.
 */
const NEW: Place[] = OLD.map(([x, y]) => [x - 14, y - 20]);

/** Two shots at one sheet, each with a photo of its own; the first group is measured. */
function secondPhoto(...places: Place[]) {
  const shooter = createShooter();
  const [first, second] = [shooter.fire(100), shooter.fire(100)];
  const marked = (id: string, ...at: Place[]) =>
    review([...WITHOUT_HOLES, ...holes(...at)], { id: `review-${id}`, photoId: id });
  const [before, original] = [photoOf(first, 'photo-1'), photoOf(second, 'photo-2')];
  const evidence = evidenceOf(before, { draft: marked(before.id, ...OLD) });
  const targetPhotoWorkspace = workspaceWith({ originals: [before, original], evidenceRecords: [evidence] });
  const open = { draft: marked(original.id, ...places), original, shot: second };
  // A function, so that the ledger is read when a test asks. What the shooter records after the
  // setup still counts.
  const titles = () =>
    questionsBeforeSave({ targetPhotoWorkspace, calibration: shooter.ledger }, open, null).map(
      ({ title }) => title,
    );
  return { shooter, first, titles };
}

// At least half of the new marks must lie on measured holes. The first row moves each by 1.4 mm,
// so 3 of 3 match. With all six holes it is 3 of 6, just enough, while one old hole among four is
// too few.
test.each<[string, Place[], boolean]>([
  ['the same holes, marked by another touch', OLD.map(([x, y]) => [x + 1, y - 1]), true],
  ['all holes of the sheet', [...OLD, ...NEW], true],
  ['a group through one of the old holes', [OLD[0]!, ...NEW], false],
  ['a group beside them', NEW, false],
])('a second photo of a sheet with %s is asked about: %j', (_, places, isAsked) => {
  expect(secondPhoto(...places).titles()).toEqual(isAsked ? ['Is this another group?'] : []);
});

test('the holes of a shot that was recorded again are its own', () => {
  const { shooter, first, titles } = secondPhoto(...OLD);
  // These are the very holes that would be asked about. Once their first shot is a mistake, no
  // other shot is left that they could count for twice, so this must come before the titles are
  // read.
  shooter.take(saveMistake(shooter.ledger, first.id, shooter.now()));
  expect(titles()).toEqual([]);
});

test('a sheet for large paper is asked about until somebody has said that no printer has shrunk it, or has measured it', () => {
  const shooter = createShooter();
  const fired = shooter.fire(100);
  const asked = (
    { paperSize = 'a3', barMm = 100 }: { paperSize?: TargetPaperSize; barMm?: number },
    isKnown = false,
  ) => {
    const bars = { measuredHorizontalMm: barMm, measuredVerticalMm: barMm };
    // The bars are confirmed last, on top of the standard steps. Only when both measure exactly
    // 100 mm can the question come up.
    const draft = review([...REVIEW_STEPS, { type: 'confirm_print_scale', ...bars }]);
    const original = photoOf(fired, 'photo-1', 'zero-group', paperSize);
    const evidenceRecords = isKnown ? [evidenceOf(original)] : [];
    const targetPhotoWorkspace = workspaceWith({ originals: [original], evidenceRecords });
    const document = { targetPhotoWorkspace, calibration: shooter.ledger };
    return questionsBeforeSave(document, { draft, original, shot: fired }, null).map(({ title }) => title);
  };
  expect(asked({})).toEqual(['Is the paper A3?']);
  expect(asked({ paperSize: 'tabloid' })).toEqual(['Is the paper Tabloid?']);
  expect(asked({ paperSize: 'a4' })).toEqual([]);
  // An A3 sheet shrunk to A4 has bars of about 100 * 210 / 297 = 71 mm. Whoever enters that has
  // measured them, so there is nothing left to ask.
  expect(asked({ barMm: 71 })).toEqual([]);
  expect(asked({}, true)).toEqual([]);
});

/**
 * On a sheet 210 mm wide, these holes are 19, 11 and 5 mm from the right edge, so a growing spread
 * reaches them one after the other, SHOT 3 first.
 */
const WIDE: Place[] = [
  [191, 140],
  [199, 152],
  [205, 146],
];

// The third row sets a bound the other way: its nearest hole is 46 mm from the left edge, and even
// at 300 m the spread must not reach that far.
test.each<[string, { distanceM: number; places: Place[]; fired?: number }, RegExp | null]>([
  ['at the edge', { distanceM: 300, places: WIDE }, /^SHOT 1, SHOT 2 and SHOT 3 lie near the edge/],
  ['that one of them could have left', { distanceM: 100, places: WIDE }, /^SHOT 3 lies near/],
  ['around an outer bull', { distanceM: 300, places: OLD.map(([x, y]) => [x - 58, y]) }, null],
  [
    'with fewer holes than shots',
    { distanceM: 100, places: OLD, fired: 5 },
    /^You typed 5 shots, and the group has 3\./,
  ],
  ['with all of its holes', { distanceM: 100, places: OLD, fired: 3 }, null],
])(
  'whether shots missed the paper is asked where that may be: a group %s',
  (_, { distanceM, places, fired }, told) => {
    const shot = createShooter().fire(distanceM);
    const open = { draft: review([...WITHOUT_HOLES, ...holes(...places)]), original: photoOf(shot), shot };
    const message = missedPaperQuestion(open, fired ?? null)?.message;
    if (told) expect(message).toMatch(told);
    else expect(message).toBeUndefined();
  },
);
