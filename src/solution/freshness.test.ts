/*
 * Lays small changes over one saved solution and the rifle, load and environment that match it,
 * and expects the exact list of reasons that assessSolutionFreshness then gives. The fixtures
 * agree with each other, so a reason in a verdict comes from what its row changes. Lists are
 * compared whole: an extra reason or another order fails a row just as a missing reason does.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import type { SolutionInputs } from '../ballistics/firing-solution-types';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { scopeAdjustmentBasisLabel } from '../records/rifle/scope-click';
import { assessSolutionFreshness } from './freshness';

const rifle = {
  id: 'r',
  sightHeightMm: 50,
  zeroDistanceM: 100,
  clickUnit: 'mil',
  clickValue: 0.1,
} as RifleProfile;
/**
 * Its own bcG7 is 0 while the saved inputs hold 0.3, so the first row passes only if the published
 * value stands in.
 */
const load = { id: 'l', muzzleVelocityFps: 2700, bcG7: 0, publishedBcG7: 0.3 } as LoadProfile;
const environment = createDefaultEnvironment();
const solution = {
  rifleId: 'r',
  loadId: 'l',
  inputs: {
    ...{ sightHeightMm: 50, zeroDistanceM: 100, clickUnit: 'mil', clickValue: 0.1 },
    ...{ muzzleVelocityFps: 2700, bcG7: 0.3 },
    scopeAdjustment: { label: scopeAdjustmentBasisLabel(rifle) },
    profile: { versionId: 'v1' },
    environment,
  } as SolutionInputs,
};

/**
 * A key that is left out keeps the fixture, whereas null for rifle or load means that none is
 * chosen.
 */
interface Now {
  rifle?: object | null;
  load?: object | null;
  environment?: object;
  versionId?: string;
  solution?: object;
}

// Distances are compared as they are held: 600.04 m still equals the saved one, 600.05 m doesn’t.
test.each<[now: Now, reasons: string[]]>([
  [{}, []],
  [{ versionId: 'v1', environment: { azimuthDeg: 360, windSpeedKmh: 14.0 } }, []],
  [{ rifle: null }, ['active rifle changed']],
  [{ rifle: { id: 'other', zeroDistanceM: 200 } }, ['active rifle changed']],
  [{ load: { id: 'other', bcG7: 0.4 } }, ['active load changed']],
  [{ solution: { inputs: undefined } }, ['saved input snapshot is unavailable']],
  [
    { solution: { inputs: undefined }, rifle: null, environment: { targetDistanceM: 1 } },
    ['active rifle changed', 'saved input snapshot is unavailable'],
  ],
  [{ versionId: 'v2' }, ['calibration profile version changed']],
  [{ rifle: { sightHeightMm: 51 } }, ['rifle setup changed']],
  [{ rifle: { scopeAdjustmentSource: 'catalog' } }, ['scope adjustment basis changed']],
  [{ solution: { spinStability: 1.9 } }, ['twist or bullet changed']],
  [{ load: { bcG7: 0.31 } }, ['load ballistics changed']],
  [{ environment: { targetDistanceM: 600.04 } }, []],
  [{ environment: { targetDistanceM: 600.05 } }, ['target distance changed']],
  [{ environment: { targetDistanceM: null } }, ['target distance changed']],
  [{ environment: { windSpeedKmh: 14.01 } }, ['environment inputs changed']],
  [{ environment: { azimuthDeg: 359.5 } }, ['environment inputs changed']],
  [{ environment: { temperatureC: null } }, ['environment inputs changed']],
  [{ environment: { coriolisEnabled: true } }, ['environment inputs changed']],
])('%j: %j', (now, reasons) => {
  // An undefined that a row spells out overwrites the key in the spread, which is how the inputs
  // go missing.
  const verdict = assessSolutionFreshness(
    { ...solution, ...now.solution },
    now.rifle === null ? null : { ...rifle, ...now.rifle },
    now.load === null ? null : { ...load, ...now.load },
    { ...environment, ...now.environment },
    now.versionId,
  );
  expect(verdict).toEqual({ isCurrent: reasons.length === 0, reasons });
});
