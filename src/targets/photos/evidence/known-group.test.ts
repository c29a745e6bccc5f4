/*
 * Checks which part of finished evidence may still be used as a known group, depending on whether
 * marks or a ruler measured it and whether corners or scale are wrong. Evidence is finalised from
 * review steps and then read by knownGroup.
 */
import { expect, test } from 'vitest';
import { evidenceOf, photoOf, REVIEW_STEPS, review } from '../testing/photographed-sheet';
import { knownGroup } from './known-group';

const BY_RULER = { shotCount: 5, extremeSpreadMm: 20, meanRadiusMm: null };
const centre = { horizontalRightMm: 3, verticalHighMm: 7 };

test.each([
  ['marks on the photo', REVIEW_STEPS, false, { shotCount: 1, centre: { verticalHighMm: 5 } }],
  ['marks between wrong corners', REVIEW_STEPS, true, null],
  [
    'a ruler, on a photo without marks',
    [{ type: 'set_manual_group', measurement: { ...BY_RULER, centre } }],
    false,
    { shotCount: 5, centre, size: { extremeSpreadMm: 20 } },
  ],
] as const)('what is known of a group by %s', (_, steps, areCornersWrong, known) => {
  // Saved as a record because the draft with nothing but a ruler's measurement has blockers and
  // would be refused as a calibration candidate.
  const evidence = evidenceOf(photoOf(), { draft: review(steps), evidenceUse: 'record_only' });
  const group = knownGroup(evidence, areCornersWrong);
  if (known) expect(group).toMatchObject(known);
  else expect(group).toBeNull();
});

test('nothing is taken over that was once measured by a bar in centimetres', () => {
  const evidence = evidenceOf();
  const { annotations } = evidence;
  // The scale is changed after finalising, because a new review with a bar of 10 mm would yield no
  // group from the marks. Here the old group is still there and must be turned down for its scale,
  // and no ruler measurement can take its place.
  const printScale = { ...annotations.printScale!, measuredHorizontalMm: 10, measuredVerticalMm: 10 };
  expect(knownGroup({ ...evidence, annotations: { ...annotations, printScale } }, false)).toBeNull();
});
