/*
 * Checks which edits of a rifle or load are reported as not reaching the solution while a
 * calibration is applied. Each case lays its edits over the fixture's records, applies the head
 * profile to the edited pair and compares label, record value and profile value, row by row and in
 * order. The last test takes a ledger without any calibration.
 */
import { expect, test } from 'vitest';
import { applyCalibrationProfileVersion } from './apply-profile';
import { createEmptyCalibrationLedger, normalizeCalibrationLedger } from './ledger';
import { listOverriddenEdits } from './overridden-edits';
import { currentCalibrationProfileHead } from './profile-versions';
import { load, rifle, storedLedger } from './testing/ledger-fixture';

const { calibrationWorkflowEvents, ...records } = storedLedger();
/** A fitted coefficient of 0.29 is in force, where the records hold 0.3. */
const ledger = normalizeCalibrationLedger({
  ...records,
  calibrationWorkflowEvents: calibrationWorkflowEvents.filter(({ type }) => type !== 'reverted'),
});
/**
 * The cases need a head for this pair, which is why the reverting events are left out of the
 * ledger above.
 */
const head = currentCalibrationProfileHead(ledger, rifle.id, load.id)!;

test.each<[what: string, rifleEdit: object, loadEdit: object, edits: unknown[]]>([
  ['nothing was edited', {}, {}, []],
  ['a value now agrees with the calibration', {}, { bcG7: 0.29 }, []],
  [
    'a new scope was mounted',
    { clickUnit: 'moa', clickValue: 0.25 },
    {},
    [
      ['Click unit', 'moa', 'mil'],
      ['Click value', 0.25, 0.1],
    ],
  ],
  [
    'the load was measured again',
    {},
    { muzzleVelocityFps: 2800, bcG7: 0.32 },
    [
      ['Muzzle velocity', 2800, 2700],
      ['G7 BC', 0.32, 0.29],
    ],
  ],
])('when %s', (_what, rifleEdit, loadEdit, edits) => {
  // The edits go in before the profile is laid over them. A recorded coefficient of 0.32 therefore
  // stands against the profile's 0.29 and is listed, while one edited to 0.29 agrees with it and
  // is not.
  const recorded = { rifle: { ...rifle, ...rifleEdit }, load: { ...load, ...loadEdit } };
  const calibrated = applyCalibrationProfileVersion(recorded.rifle, recorded.load, head);
  const listed = listOverriddenEdits(ledger, recorded, calibrated);
  expect(listed.map(({ label, recordValue, profileValue }) => [label, recordValue, profileValue])).toEqual(
    edits,
  );
});

// With no applied event there is no proposal to tell what the record once held, so the list is
// empty before any value is compared.
test('without an applied profile every edit reaches the solution', () => {
  const pair = { rifle, load };
  expect(listOverriddenEdits(createEmptyCalibrationLedger(), pair, pair)).toEqual([]);
});
