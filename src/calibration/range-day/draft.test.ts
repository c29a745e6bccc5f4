/*
 * Follows a draft Range Day from typed text to a plan that can be started. Rows made by `typed`,
 * or taken from one shared preset, go through `validateRangeDayDraft`, whose result also feeds the
 * status and the blind-row warning; default rows and moves are tested without it. Issue lists are
 * compared whole and in order, so rewording a message or reordering the checks breaks the table.
 */
import { expect, test } from 'vitest';
import {
  createRangeDayDraftRow,
  defaultDraftRow,
  draftStatus,
  lockedRowWarning,
  moveRangeDayDraftRow,
  type RangeDayDraftRow,
  standardRangeDayPreset,
  validateRangeDayDraft,
} from './draft';

/**
 * The id defaults to the text, so rows with different texts get different ids unless a case sets
 * one. The 300 is always overwritten by `distanceText`.
 */
const typed = (distanceText: string, changes: Partial<RangeDayDraftRow> = {}, id = distanceText) => ({
  ...createRangeDayDraftRow(id, 300),
  distanceText,
  ...changes,
});
const preset = standardRangeDayPreset();
const distance = 'distance must be greater than 0 and no more than 4000 m.';
const needsFit = 'Calculator calibration needs at least two distinct CALIBRATION FIT distances.';
const needsBlind = 'Calculator calibration needs a separate BLIND HOLDOUT row.';

// A row with a refused distance still counts towards the roles: 5000 m breaks the 4000 m limit yet
// stands as the single FIT row, so `needsFit` follows. The blank row has its own id, since an
// empty one would add the identity issue. 300.04 is held as 300 and so duplicates the first row.
test.each<[rows: RangeDayDraftRow[], issues: string[]]>([
  [[], ['Add at least one Range Day row.']],
  [preset, []],
  [preset.map((row) => ({ ...row, evidenceRole: 'calibration_fit' })), [needsBlind]],
  [
    [typed('5000', { evidenceRole: 'calibration_fit' }), typed('300', { evidenceRole: 'blind_holdout' })],
    [`Row 1 ${distance}`, needsFit],
  ],
  [
    [typed('300'), typed('0'), typed('', {}, 'blank'), typed('far')],
    [2, 3, 4].map((n) => `Row ${n} ${distance}`),
  ],
  [[typed('0,9')], ['Row 1 distance must be at least 1 m: nothing nearer can be calculated.']],
  [[typed(' 1,200 ')], ['Row 1 distance can’t be read. Leave the comma out of thousands.']],
  [[typed('300'), typed('300.04')], ['Row 2 duplicates the 300 m distance.']],
  [[typed('300'), typed('400', {}, ' 300 ')], ['Row 2 needs a unique row identity.']],
])('%j: %j', (rows, issues) => {
  const validation = validateRangeDayDraft(rows);
  expect(validation.valid ? [] : validation.issues).toEqual(issues);
});

test('reads distances as they are typed, and holds them as solutions do', () => {
  const validation = validateRangeDayDraft([typed('350,55'), typed(' 1 000 ')]);
  expect(validation.valid && validation.rows.map(({ distanceM }) => distanceM)).toEqual([350.6, 1000]);
  expect(draftStatus(validation)).toEqual([
    'READY: record-only DOPE plan; no calculator calibration will be proposed.',
  ]);
});

// 1200 yd is 1097.28 m, held as 1097.3. The floor is one metre in either unit: 0.4 m rounds to 0
// yd and becomes 1, not 0.9. NaN passes through `Math.max` and leaves the text empty.
test.each([
  [599.5, 'm', '600'],
  [0.4, 'm', '1'],
  [Number.NaN, 'm', ''],
  [1200 * 0.9144, 'yd', '1097.3'],
  [0.4, 'yd', '1'],
])('a plan begins at the distance set now: %d m in %s gives %j', (targetDistanceM, unit, distanceText) => {
  expect(defaultDraftRow(targetDistanceM, unit)).toMatchObject({ distanceText, evidenceRole: 'record_only' });
});

test.each([
  ['m', ['300', '400', '500']],
  ['yd', ['274.3', '365.8', '457.2']],
])('the preset is round in %s', (unit, texts) => {
  expect(standardRangeDayPreset(unit).map(({ distanceText }) => distanceText)).toEqual(texts);
});

test('a plan that leads to its blind row too early is warned of, with an order that works', () => {
  const [first, second, blind] = preset as [RangeDayDraftRow, RangeDayDraftRow, RangeDayDraftRow];
  const warningOf = (...rows: RangeDayDraftRow[]) => lockedRowWarning(validateRangeDayDraft(rows));
  expect(warningOf(first, blind, second)).toMatch(
    /^Row 2, at 500 m, is a BLIND HOLDOUT.* This order works: 300 m, 400 m and 500 m\.$/,
  );
  // A record-only row may follow the blind one, because only a later FIT row makes the order
  // unworkable.
  expect(warningOf(first, second, blind, typed('600'))).toBeNull();
});

test('rows change places, as far as there is one', () => {
  const [first, second, third] = preset;
  expect(moveRangeDayDraftRow(preset, third!.id, -1)).toEqual([first, third, second]);
  expect(moveRangeDayDraftRow(preset, first!.id, -1)).toEqual(preset);
  // An unknown id gives index -1, and -1 + 1 points at the real row 0, so only the check on `from`
  // prevents a swap.
  expect(moveRangeDayDraftRow(preset, 'other', 1)).toEqual(preset);
});
