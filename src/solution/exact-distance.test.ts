/*
 * Checks how clicks observed at one distance replace those of the solver. Each test puts a single
 * applied event into an otherwise empty ledger, runs it against the same 600 m solution, and looks
 * either at the adjusted dial or at whether the very same object comes back.
 */
import { expect, test } from 'vitest';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { createEmptyCalibrationLedger } from '../calibration/ledger/ledger';
import type { CalibrationLedger, CalibrationWorkflowEvent } from '../calibration/ledger/ledger-types';
import { load, profileVersion, rifle } from '../calibration/testing/ledger-fixture';
import { applyExactDistanceCalibration } from './exact-distance';

const moaRifle = { ...rifle, clickUnit: 'moa' as const, clickValue: 0.25 };
/**
 * Only the fields that the adjustment reads are filled in. There are no inputs, so the check of
 * the profile version is passed over unless a test adds them.
 */
const solution = {
  distanceM: 600,
  elevationMoa: 12.5,
  elevationClicks: 50,
  elevationDirection: 'UP',
  windMoa: 1,
  windClicks: 4,
  windDirection: 'LEFT',
} as BallisticSolution;

/**
 * The profile version is always called 'seen', which is the id that the tests compare with.
 */
function ledgerWith(values: object): CalibrationLedger {
  const event = {
    id: 'apply',
    type: 'applied',
    at: '',
    profileVersion: profileVersion('seen', { values: { ...values } }),
  };
  return {
    ...createEmptyCalibrationLedger(),
    calibrationWorkflowEvents: [event as CalibrationWorkflowEvent],
  };
}

// One click is 0.25 MOA here. -1.5 MOA gives 6 clicks down, and the wind, of which nothing was
// observed, stays at 4 left. -0.1 MOA is less than half a click and becomes CENTER. 0.625 MOA is
// 2.5 clicks: the positive half goes up to 3, the negative one to -2.
test.each<[values: object, expected: object]>([
  [
    { 'distanceOverrideElevationMoa:600.000': -1.5 },
    {
      elevationMoa: 1.5,
      elevationClicks: 6,
      elevationDirection: 'DOWN',
      windClicks: 4,
      windDirection: 'LEFT',
    },
  ],
  [
    { 'distanceOverrideElevationMoa:600.000': 2, 'distanceOverrideWindMoa:600.000': -0.1 },
    { elevationClicks: 8, elevationDirection: 'UP', windClicks: 0, windDirection: 'CENTER' },
  ],
  [
    { 'distanceOverrideElevationMoa:600.000': -0.625, 'distanceOverrideWindMoa:600.000': 0.625 },
    { elevationClicks: 2, elevationDirection: 'DOWN', windClicks: 3, windDirection: 'RIGHT' },
  ],
])('%j are dialled instead', (values, expected) => {
  const adjusted = applyExactDistanceCalibration(solution, ledgerWith(values), moaRifle, load);
  expect(adjusted).toMatchObject(expected);
  // The solver's own figures must survive beside the replaced ones.
  expect(adjusted.calibrationAdjustment).toMatchObject({
    profileVersionId: 'seen',
    theoretical: { elevationMoa: 12.5, elevationClicks: 50, elevationDirection: 'UP', windClicks: 4 },
  });
});

test('a turret in mil gets its own clicks', () => {
  const ledger = ledgerWith({ 'distanceOverrideElevationMoa:600.000': 10.8 });
  const adjusted = applyExactDistanceCalibration(solution, ledger, rifle, load);
  // 10.8 MOA is π/1000 radians, hence π mil.
  expect(adjusted.elevationMil).toBeCloseTo(Math.PI, 12);
  expect(adjusted.elevationClicks).toBe(31);
});

test('clicks observed before the rifle or load was changed are no longer dialled', () => {
  const ledger = ledgerWith({ 'distanceOverrideElevationMoa:600.000': 2 });
  const solvedWith = (versionId: string) =>
    ({ ...solution, inputs: { profile: { versionId } } }) as BallisticSolution;
  const changed = solvedWith('later');
  // Compared by identity: a refused override hands back the solution itself, not a copy.
  expect(applyExactDistanceCalibration(changed, ledger, moaRifle, load)).toBe(changed);
  expect(applyExactDistanceCalibration(solvedWith('seen'), ledger, moaRifle, load).elevationClicks).toBe(8);
});

// Nothing observed, another distance, a text instead of a number, and wind without elevation: none
// of these may touch the solution.
test.each<[values: object]>([
  [{}],
  [{ 'distanceOverrideElevationMoa:600.100': 2 }],
  [{ 'distanceOverrideElevationMoa:600.000': '2' }],
  [{ 'distanceOverrideWindMoa:600.000': 2 }],
])('%j leave the solution as it is', (values) => {
  expect(applyExactDistanceCalibration(solution, ledgerWith(values), moaRifle, load)).toBe(solution);
});
