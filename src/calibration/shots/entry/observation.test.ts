/*
 * Checks how evidence about a fired shot becomes an observation, and how observations enter a
 * ledger. The first half sends one fixed shot through createDopeObservation by way of `observe`
 * and compares the dial that would have centred it, as radians, mil, MOA and clicks. A table then
 * pairs broken inputs with the sentence they are refused with. The last block works on whole
 * ledgers, where appending gives back a new ledger, so that several continuations can be tried
 * from the same starting point.
 */
import { describe, expect, test } from 'vitest';
import { joinCalibrationLedgers } from '../../ledger/ledger-merge';
import type { DialledAxis, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { listPendingObservationShots } from '../../ledger/shot-results';
import { at, shot as storedShot } from '../../testing/ledger-fixture';
import { createShooter } from '../../testing/outing';
import { appendDopeObservation, createDopeObservation, type ObservationInput } from './observation';
import type { ObservedEvidence } from './observed-evidence';

/** At 100 m, dialled 4 clicks of 0.1 mil up and one left. */
const plain = storedShot('shot', 100);
/**
 * Up and right count as positive, so one click left is -1. A click of 0.1 mil is 0.0001 rad, which
 * gives the 0.0004 and -0.0001 that the expectations below start from.
 */
const shot: UsedSolutionShotEvent = {
  ...plain,
  actualInitialDial: { ...plain.actualInitialDial, elevationClicks: 4, windClicks: -1 },
};

/**
 * Carries no offsets: both axes are read as 0 mm.
 */
const deadCentre: ObservedEvidence = { method: 'measured_impact', inspectionState: 'dead_centre' };

/**
 * `changes` is spread last, so a case can replace one valid entry, such as the group or the
 * confidence, and be sure that the refusal comes from that entry.
 */
const observe = (evidence: ObservedEvidence, changes: Partial<ObservationInput> = {}) =>
  createDopeObservation(shot, {
    id: 'seen',
    shotEventId: 'shot',
    observedAt: at(20),
    confidence: { level: 'high' },
    group: { shotCount: 3 },
    evidence,
    ...changes,
  });

/**
 * HIGH is read as positive and LEFT as negative, so impact(1.5, 2) stands for 15 mm and -20 mm.
 */
const impact = (verticalCm: number, horizontalCm: number): ObservedEvidence => ({
  method: 'measured_impact',
  inspectionState: 'observed',
  vertical: { magnitude: verticalCm, unit: 'cm', direction: 'HIGH' },
  horizontal: { magnitude: horizontalCm, unit: 'cm', direction: 'LEFT' },
});

/**
 * Leaves the wind out, which is then read as staying at the click it was dialled to. The loose
 * type lets incomplete entries through to the checks at run time.
 */
const dialled = (elevation: object): ObservedEvidence => ({ method: 'dialled_to_centre', elevation });

describe('the correction that would have centred the shot', () => {
  test('comes from the dial and the impact', () => {
    const { observedCorrection, group, rawEvidence } = observe(impact(1.5, 2));
    const { elevation, wind } = observedCorrection!;
    // Vertical: 0.0004 rad less about 0.00015 for 15 mm at 100 m leaves 0.00025, or 2.5 clicks.
    // Wind: -0.0001 plus about 0.0002 for 20 mm left gives 0.0001, one click to the right.
    expect(elevation.radians).toBeCloseTo(0.0004 - Math.atan2(15, 100_000), 15);
    expect(wind.radians).toBeCloseTo(-0.0001 + Math.atan2(20, 100_000), 15);
    expect([elevation.mil, elevation.clicks]).toEqual([expect.closeTo(0.25, 6), expect.closeTo(2.5, 5)]);
    // 0.00025 rad times about 3437.75 minutes of angle per radian.
    expect(elevation.moa).toBeCloseTo(0.8594, 4);
    expect(rawEvidence).toMatchObject({ canonicalImpact: { verticalMm: 15, horizontalMm: -20 } });
    // `observe` gives a shot count but no centre, so the measured impact stands in for it.
    expect(group.centre).toEqual({ verticalMm: 15, horizontalMm: -20, source: 'manual' });
  });

  test('is the dial itself for a shot in the dead centre', () => {
    expect(observe(deadCentre).observedCorrection?.elevation.clicks).toBeCloseTo(4, 12);
  });

  test('is measured in the clicks that the turret really makes', () => {
    // A scale of 2, the largest allowed, makes a click 0.0002 rad instead of 0.0001. Four clicks
    // then move 0.0008 rad, yet remain four clicks, since the angle is counted in the same scaled
    // click.
    const scopeTracking = { scale: 2, status: 'confirmed', sourceTargetId: 'sheet' } as const;
    const { observedCorrection } = observe({ ...deadCentre, scopeTracking } as ObservedEvidence);
    expect(observedCorrection?.elevation).toMatchObject({ radians: expect.closeTo(0.0008, 12) });
    expect(observedCorrection?.elevation.clicks).toBeCloseTo(4, 12);
  });

  // The turret starts at 4. An entered end of 7 gives a change of 3, and a change of 3 DOWN gives
  // an end of 1. finalWasEntered keeps apart which of the two was typed.
  test.each<[elevation: object, axis: Partial<DialledAxis<'UP' | 'DOWN'>>]>([
    [{ finalClicks: 7 }, { signedChangeClicks: 3, finalClicks: 7, finalWasEntered: true }],
    [
      { change: { magnitude: 3, direction: 'DOWN' } },
      { signedChangeClicks: -3, finalClicks: 1, finalWasEntered: false },
    ],
  ])('is where the turret ended: %j', (elevation, axis) => {
    const { rawEvidence, observedCorrection, group } = observe(dialled(elevation));
    expect(rawEvidence).toMatchObject({ elevation: { initialClicks: 4, ...axis } });
    expect(observedCorrection?.elevation.clicks).toBeCloseTo(axis.finalClicks!, 12);
    // Turning the turret tells where the centre lies on the dial, but nobody measured an impact
    // that could serve as the centre of the group.
    expect(group.centre).toBeNull();
  });

  test('is unknown when nobody looked', () => {
    // The group of three that `observe` hands over is dropped: a target nobody looked at can't
    // show a count.
    expect(observe({ method: 'not_inspected' })).toMatchObject({
      observedCorrection: null,
      group: { shotCount: null, centre: null, size: null },
    });
  });
});

const negative = { ...impact(0, 0), vertical: { magnitude: -1, unit: 'cm', direction: 'HIGH' } };
/**
 * Entries left out here fall back to those of the shot's dial, so one broken value is tested at a
 * time.
 */
const tracked = (scopeTracking: object) => ({ ...deadCentre, scopeTracking }) as ObservedEvidence;

// The numbers sit close to the rules: 2.0001 is just past the largest scale, an initial 5
// contradicts the dialled 4, and 2 UP from 4 ends at 6 instead of the 7 given.
test.each<[sentence: string, evidence: ObservedEvidence, changes?: Partial<ObservationInput>]>([
  ['Vertical impact magnitude cannot be negative; use the direction field.', negative as ObservedEvidence],
  ['Scope tracking scale must be greater than 0 and no more than 2.', tracked({ scale: 2.0001 })],
  ['Confirmed scope tracking needs its calibrated target ID.', tracked({ status: 'confirmed' })],
  ['DIALLED TO CENTRE needs a signed click change or final absolute dial.', dialled({})],
  [
    'Elevation initial clicks must match the immutable I USED THIS SOLUTION dial snapshot.',
    dialled({ initialClicks: 5, finalClicks: 7 }),
  ],
  [
    'Elevation evidence is inconsistent: initial clicks plus the signed change must equal final clicks.',
    dialled({ change: { magnitude: 2, direction: 'UP' }, finalClicks: 7 }),
  ],
  ['Shot count must be a positive integer.', deadCentre, { group: { shotCount: 0 } }],
  [
    'Group-size measurements cannot be negative.',
    deadCentre,
    { group: { shotCount: 3, size: { extremeSpreadMm: -1 } } },
  ],
  ['Observation confidence must be from 0 to 1.', deadCentre, { confidence: { level: 'high', value: 1.2 } }],
  ['Observation confidence level is required.', deadCentre, { confidence: { level: '' as 'high' } }],
])('%s', (sentence, evidence, changes) => {
  // An Error object makes toThrow compare the whole message, where a string would be satisfied by
  // a part of it.
  expect(() => observe(evidence, changes)).toThrow(new Error(sentence));
});

describe('in the ledger', () => {
  const shooter = createShooter();
  const far = shooter.fire(500);
  const near = shooter.fire(300);
  // Writes to the near shot alone, so the far one stays on the waiting list for comparison.
  // shooter.ledger isn't replaced, which is why the calls below pass on the ledger they got back.
  const append = (ledger: typeof shooter.ledger, id: string, supersedesObservationId?: string) =>
    appendDopeObservation(ledger, {
      ...{ id, shotEventId: near.id, observedAt: shooter.now(), supersedesObservationId },
      ...{ confidence: { level: 'low' }, group: { shotCount: 1 }, evidence: deadCentre },
    });
  const pending = (ledger: typeof shooter.ledger) => listPendingObservationShots(ledger).map(({ id }) => id);

  test('a result takes its shot off the waiting list, and is corrected by naming it', () => {
    expect(pending(shooter.ledger)).toEqual([near.id, far.id]);
    expect(() => append(shooter.ledger, 'a', 'other')).toThrow(
      'There is no current observation to supersede.',
    );
    const first = append(shooter.ledger, 'a');
    expect(pending(first)).toEqual([far.id]);
    expect(() => append(first, 'b')).toThrow(
      'Append-only correction must explicitly supersede the current observation a.',
    );
    // Once b has taken the place of a, naming a again is refused: a correction has to name the
    // latest result.
    expect(() => append(append(first, 'b', 'a'), 'c', 'a')).toThrow('current observation b.');
  });

  test('a blind shot gets its result also when another phone has ended the day meanwhile', () => {
    const shooter = createShooter();
    shooter.startDay();
    for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
    // The friend's copy is taken before the blind shot and ends the day on its own. Up to the
    // join, the shooter's ledger knows nothing of that.
    const friend = createShooter({ ledger: shooter.ledger, now: shooter.now });
    friend.completeDay();
    shooter.propose();
    const blind = shooter.fire(500);
    // After the join the day also carries the friend's ending. requireUnsealed accepts a completed
    // day as well as a frozen candidate, so the result can still be entered.
    shooter.ledger = joinCalibrationLedgers(shooter.ledger, friend.ledger);
    shooter.enterResult(blind);
    expect(listPendingObservationShots(shooter.ledger)).toEqual([]);
  });
});
