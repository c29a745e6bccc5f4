/*
 * Checks the library from the choices on its page to the printed HTML: cell sizes, refused input,
 * file names, offered sizes and the texts shown to the user. Most expectations are worked out from
 * the real layout and design table, so a change to either shows up here as changed numbers.
 */
import { expect, test } from 'vitest';
import type { TargetPaperSize } from '../page-specs';
import { GENERIC_TARGET_ARTWORK_CLASSES, sharedAimingMarkSvg } from './aiming-marks';
import {
  changeOutput,
  chooseDesign,
  chosenTarget,
  INITIAL_CHOICES,
  offeredSizes,
  outputSummary,
  squaresText,
} from './choices';
import { GENERIC_TARGET_DESIGNS } from './designs';
import { createGenericTargetHtml } from './generic-document';
import {
  createGenericTargetDocument,
  type GenericTargetInput,
  genericTargetPdfFileName,
} from './generic-target';
import { type GenericTargetNumberUp, genericTargetLayout } from './layout';

// On A4, two cells of 96.5 mm leave 3 mm of the 196 mm that a single cell takes. Numbers are
// compared exactly, so 88.333 also pins the rounding to thousandths.
test.each<[TargetPaperSize, GenericTargetNumberUp, number, number, number]>([
  ['a4', 1, 196, 271, 184],
  ['a4', 2, 196, 134, 100],
  ['a4', 4, 96.5, 134, 84],
  ['a4', 6, 96.5, 88.333, 54],
  ['letter', 6, 99.45, 82.467, 48],
  ['a3', 2, 283, 195.5, 161],
  ['tabloid', 4, 131.2, 201.4, 119],
  ['tabloid', 6, 131.2, 133.267, 99],
])(
  '%s with %d targets has cells of %d × %d mm for up to %d mm',
  (paperSize, numberUp, width, height, largest) => {
    expect(genericTargetLayout(paperSize, numberUp)).toMatchObject({
      cellWidthMm: width,
      cellHeightMm: height,
      maximumPhysicalSizeMm: largest,
    });
  },
);

/**
 * Stands right on two limits: 48 mm is the largest size for six on Letter, and 50 is the most
 * copies. The changes below can therefore step over one limit at a time.
 */
const LETTER: GenericTargetInput = {
  designId: 'diamond',
  paperSize: 'letter',
  numberUp: 6,
  physicalSizeMm: 48,
  pageCopies: 50,
};

// The first two rows each carry two faults and expect one message, which fixes the order of the
// checks: design, then number-up, then paper size.
test.each<[object, string]>([
  [{ designId: 'bullseye', numberUp: 3 }, 'Unsupported generic target design: bullseye.'],
  [{ numberUp: 3, paperSize: 'a5' }, 'Generic target number-up must be 1, 2, 4, or 6.'],
  [{ paperSize: 'a5' }, 'Unsupported target paper size: a5'],
  [{ physicalSizeMm: 50 }, 'Physical target size must be from 10 to 48 mm for 6-up LETTER.'],
  [{ physicalSizeMm: 9.9 }, 'Physical target size must be from 10 to 48 mm for 6-up LETTER.'],
  [{ pageCopies: 0 }, 'Page copies must be a whole number from 1 to 50.'],
  [{ pageCopies: 2.5 }, 'Page copies must be a whole number from 1 to 50.'],
])('%j is refused', (change, message) => {
  expect(() => createGenericTargetDocument({ ...LETTER, ...change })).toThrow(message);
});

test('documents that differ only in their copies share a file', () => {
  expect(genericTargetPdfFileName(LETTER)).toBe('tallowvane-generic-target-diamond-48mm-6up-letter.pdf');
  expect(genericTargetPdfFileName({ ...LETTER, pageCopies: 1 })).toBe(genericTargetPdfFileName(LETTER));
});

test('an unknown mark is drawn as the open circle', () => {
  const draw = (mark: string) => sharedAimingMarkSvg(mark, GENERIC_TARGET_ARTWORK_CLASSES);
  // Every plain object inherits a property named "constructor", so a lookup without the check for
  // own keys would find a function in place of a drawing.
  expect(draw('constructor')).toBe(draw('open_circle'));
});

test.each([
  ['scope-tracking-grid', 'SQUARES OF 7.5 mm'],
  ['square-grid', 'SQUARES OF 10 mm'],
] as const)('%s tells on the paper what its squares measure', (designId, told) => {
  // At 75 mm the tracking grid's tenths shrink to 7.5 mm, whereas the square design keeps its 10
  // mm and shows fewer squares.
  const target = { ...LETTER, designId, numberUp: 4, physicalSizeMm: 75 } as const;
  expect(createGenericTargetHtml(target, { tallowVaneLogoDataUri: 'data:image/png;base64,AA==' })).toContain(
    told,
  );
});

test('a design comes in the largest size on offer that isn’t above its own', () => {
  const sizes = GENERIC_TARGET_DESIGNS.map(({ id }) => chooseDesign(INITIAL_CHOICES, id).physicalSizeMm);
  // Four on A4 take up to 84 mm. So 48 comes down to 40, 38 to 30, and both grids made for 100 mm
  // get 75.
  expect(sizes).toEqual([40, 30, 40, 40, 30, 75, 75]);
  const letter = changeOutput(INITIAL_CHOICES, { paperSize: 'letter', numberUp: 6 });
  expect(chooseDesign(letter, 'scope-tracking-grid').physicalSizeMm).toBe(40);
});

test('squares that fit no click are told, with the size that does', () => {
  const grid = chooseDesign(INITIAL_CHOICES, 'scope-tracking-grid');
  // 100 mm isn't on offer with four on the page, so the advice has to name 1-UP as well.
  expect(squaresText(grid)).toMatch(/^One square is 7\.5 mm\. .* choose 1-UP and 100 mm\.$/);
  const alone = changeOutput(grid, { numberUp: 1 });
  expect(squaresText(alone)).toMatch(/ choose 100 mm\.$/);
  // The end of the pattern matters: at 100 mm no advice may follow the figures.
  expect(squaresText(changeOutput(alone, { physicalSizeMm: 100 }))).toMatch(
    /^One square is 10 mm\..* 7\.3 mm\.$/,
  );
  expect(squaresText(INITIAL_CHOICES)).toBe('');
});

test('another target is one that fits, and asks for the promise again', () => {
  const before = { ...INITIAL_CHOICES, physicalSizeMm: 75, actualSizeAcknowledged: true };
  // Six on A4 take up to 54 mm, so 75 drops to 50, the largest size on offer.
  const after = changeOutput(before, { numberUp: 6 });
  expect(offeredSizes(after)).toEqual([20, 25, 30, 40, 50]);
  expect(after).toEqual({ ...before, numberUp: 6, physicalSizeMm: 50, actualSizeAcknowledged: false });
});

// "0", "51" and "1.5" pass as numbers and fail the limit or the whole-number rule. The others fail
// the pattern; without it, Number would read "0x10" as 16.
test.each(['0', '51', '1.5', '', '1,0', 'two', '0x10'])('%j is no count of copies', (copiesText) => {
  expect(chosenTarget({ ...INITIAL_CHOICES, copiesText })).toBeNull();
});

test('the summary counts the targets', () => {
  const target = chosenTarget({ ...INITIAL_CHOICES, numberUp: 6, copiesText: ' 50 ' });
  // The spaces around 50 are trimmed, and 6 targets on 50 pages make 300.
  expect(outputSummary(target)).toBe(
    'OPEN CIRCLE · 40 mm · 6-up A4 · 50 page copy/copies · 300 physical target(s).',
  );
});
