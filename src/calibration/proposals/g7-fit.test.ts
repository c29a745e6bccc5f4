/*
 * Tests the G7 fit from entered results to a frozen candidate. A simulated shooter plans a day,
 * fires at its distances and enters the results, with a chosen true coefficient or a constant miss
 * behind them. The fit then has to recover that coefficient or refuse with the right advice.
 * Further tests cover results that arrive after a fit, the uncertainty given to an observation,
 * and the progress that the stepwise fit reports.
 */
import { describe, expect, test } from 'vitest';
import type { Environment } from '../../ballistics/environment/environment';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { sidedTextOf } from '../../ui/form/sides';
import type { CalibrationLedger, DopeObservation, EvidenceRole } from '../ledger/ledger-types';
import { rangeDayInUse } from '../range-day/lifecycle';
import type { ResultEntries } from '../shots/entry/result-entries';
import { appendUsedSolutionShot } from '../shots/entry/used-solution';
import { createShooter } from '../testing/outing';
import { fitG7Calibration, type G7FitOptions, g7FitSteps } from './g7-fit';
import { observationSigmaMoa } from './observation-sigma';
import { freezeFittedCandidate } from './propose-candidate';

/**
 * Whatever createShooter accepts can be set here as well, such as the true coefficient, the load
 * or the conditions. The fields below only steer which shots are fired and what is entered for
 * them.
 */
type Outing = Parameters<typeof createShooter>[0] & {
  distancesM?: readonly number[];
  /** Planned, but not fired. */
  unshot?: readonly number[];
  entries?: Partial<ResultEntries>;
  /** By how much the load hits low at the zero, too. */
  lowMoa?: number;
};

/** A day whose fit rows have their results. */
function firedDay({ distancesM = [300, 400], unshot = [], entries, lowMoa, ...setup }: Outing = {}) {
  const shooter = createShooter(setup);
  // The blind row at 350 m is there because a day without one can't be fitted. It never gets a
  // result here. A test that listed 350 among its distances would turn it into a fit row and lose
  // the blind one.
  const roles: Record<number, EvidenceRole> = { 350: 'blind_holdout' };
  for (const distanceM of distancesM) roles[distanceM] = 'calibration_fit';
  shooter.startDay(roles);
  for (const distanceM of distancesM) {
    // A distance left unshot still has its row in the plan, which is how tests get a fit row that
    // stays open.
    if (!unshot.includes(distanceM)) shooter.enterResult(shooter.fire(distanceM), entries, lowMoa);
  }
  return shooter;
}

const fitOf = ({ ledger }: { ledger: CalibrationLedger }, options?: G7FitOptions) =>
  fitG7Calibration(ledger, rangeDayInUse(ledger)!, options);

describe('finds the coefficient that made the results', () => {
  const crosswind: Partial<Environment> = { windSpeedKmh: 30, windFromClock: 3, shotAngleDeg: 12 };

  // The outing is spread after the true coefficient when the test runs, so a row must not set its
  // own trueBcG7 there, or the expected value would no longer be the one that was fired.
  test.each<[name: string, trueBcG7: number, outing: Outing]>([
    ['draggier than believed', 0.24, {}],
    ['sleeker, to 1000 m', 0.37, { distancesM: [400, 700, 1000] }],
    ['in a crosswind, uphill', 0.28, { conditions: crosswind, distancesM: [300, 600] }],
    ['with Coriolis', 0.32, { conditions: { coriolisEnabled: true }, distancesM: [500, 900] }],
    [
      'a load with only its published coefficient',
      0.25,
      { load: { ...exampleLoad, bcG7: 0, publishedBcG7: 0.29 } },
    ],
  ])('%s', (_, trueBcG7, outing) => {
    const fit = fitOf(firedDay({ trueBcG7, ...outing }));
    expect(Math.abs(fit.fittedBcG7 - trueBcG7)).toBeLessThan(1e-5);
    // The candidate must be the baseline with nothing but its coefficient replaced; velocity, zero
    // and sight height have to come through unchanged.
    expect(fit.candidateValues).toEqual({ ...fit.baseProfile.values, bcG7: fit.fittedBcG7 });
    expect(fit.diagnostics.weightedRmsAfterMoa).toBeLessThan(1e-4);
    const { low, high } = fit.confidenceInterval;
    // Both sides are compared as a pair, so a failure shows which end of the interval missed the
    // true coefficient.
    expect([low < trueBcG7, trueBcG7 < high]).toEqual([true, true]);
  });
});

test.each([
  [20, 9, 0.5, true],
  // It sends them down, and these went high.
  [20, 9, -0.5, false],
  [0, 9, 0.5, false],
])(
  'of a wind of %i km/h from %i o’clock, a far group that went %d MOA low says nothing of the coefficient: %s',
  (windSpeedKmh, windFromClock, lowMoa, isOfWind) => {
    // This object is shared with the shooter and changed between the shots. The 300 m shot is
    // fired without wind and the 600 m one in the wind of the table row, so the test depends on
    // the shooter reading the conditions anew for each shot.
    const conditions: Partial<Environment> = { windSpeedKmh: 0, windFromClock };
    const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions });
    shooter.startDay({ 300: 'calibration_fit', 400: 'blind_holdout', 600: 'calibration_fit' });
    shooter.enterResult(shooter.fire(300));
    conditions.windSpeedKmh = windSpeedKmh;
    shooter.enterResult(shooter.fire(600), {}, lowMoa);
    // Without the crosswind refusal, the direction of the miss decides: a far group that went low
    // must give a smaller coefficient than the load's, and one that went high must not.
    if (isOfWind) expect(() => fitOf(shooter)).toThrow(/^These shots ask for no other G7: their crosswind/);
    else expect(fitOf(shooter).fittedBcG7 < exampleLoad.bcG7).toBe(lowMoa > 0);
  },
);

describe('refuses', () => {
  const closeUp = { distancesM: [300, 400], trueBcG7: 0.26 };

  // Most patterns are anchored at the start, so they also fix which refusal comes first. A dot
  // doesn't match a line break, so where a pattern has \n\n it also pins down the paragraphs: the
  // finding first, then the advice.
  test.each<[name: string, outing: Outing, sentence: RegExp]>([
    [
      'one result',
      { distancesM: [300, 400], trueBcG7: 0.26, unshot: [400] },
      /^G7 fitting needs inspected CALIBRATION FIT evidence at two or more distinct distances\.$/,
    ],
    [
      'results that the calculator foretold',
      { ...closeUp, trueBcG7: 0.3 },
      /^The multi-distance evidence does not support a material G7 change\. The calculator already agrees/,
    ],
    [
      'hits with the calculator’s whole clicks',
      { distancesM: [300, 500, 650], entries: { impactVertical: sidedTextOf('0') } },
      /^The multi-distance evidence does not support a material G7 change\./,
    ],
    [
      'a miss by one angle at every distance',
      { distancesM: [300, 500, 650], trueBcG7: 0.3, lowMoa: 1 },
      /^These results miss by about the same angle at every distance: each needed about 4 UP more\. .*\n\nShoot 8 shots or more at 100 m/,
    ],
    [
      'the same in a crosswind that lowers bullets so far',
      {
        ...{ distancesM: [300, 500, 650], trueBcG7: 0.3, lowMoa: 0.5 },
        conditions: { windSpeedKmh: 20, windFromClock: 9 },
      },
      /each needed about 2 UP more\. No G7 does that, but a crosswind like theirs, .*\n\nNothing is left to find out/,
    ],
    [
      'one of less than half a click, which no zeroing makes up for',
      { distancesM: [300, 400, 500, 600], trueBcG7: 0.3, lowMoa: 0.12 },
      /^The multi-distance evidence does not support a material G7 change\./,
    ],
    [
      'a small one, where another coefficient explains it fairly well, too',
      {
        ...{ distancesM: [300, 500, 600], trueBcG7: 0.3, lowMoa: 0.41 },
        entries: { confidence: 'medium' },
      },
      /^These results miss by about the same angle at every distance: each needed about 2 UP more\./,
    ],
    [
      'a bullet that no plausible coefficient describes',
      { ...closeUp, trueBcG7: 0.15 },
      /^The best G7 fit lies on a search boundary; the candidate is not physically identifiable\. Check muzzle/,
    ],
    [
      'results too uncertain for what they should tell',
      { ...closeUp, entries: { confidence: 'low' } },
      /^The evidence cannot produce a finite physical 95% confidence interval for G7\.\n\n300 m: .* hit .*\n400 m: .*\n\nIf one of these was mistyped, .*\n\nCheck the muzzle velocity first: .* what would help: another fit distance, best beyond 400 m, a second group/,
    ],
    [
      'the same while a row is still open',
      { ...closeUp, distancesM: [300, 400, 800], entries: { confidence: 'low' }, unshot: [800] },
      /What would help: the result at 800 m, which is still open\.$/,
    ],
    [
      'wide groups',
      { ...closeUp, entries: { meanRadius: '150' } },
      /^The evidence cannot produce a finite physical/,
    ],
  ])('%s', (_, outing, sentence) => {
    expect(() => fitOf(firedDay(outing))).toThrow(sentence);
  });

  test('a miss by one angle that asks for no zeroing, once enough shots have hit at the zero', () => {
    const shooter = firedDay({ distancesM: [300, 500, 650], trueBcG7: 0.3, lowMoa: 0.5 });
    // The zero shots are fired at 100 m, a distance with no row in this plan. They change the
    // advice rather than add a point to the fit: with ten hits on the mark, zeroing again is no
    // longer suggested.
    shooter.enterResult(shooter.fire(100), { shotCount: '10', impactVertical: '0' });
    expect(() => fitOf(shooter)).toThrow(
      /your zero holds: 10 shots hit at 100 m\. .*\n\nNothing is left to find out on this Range Day: END EARLY closes it/,
    );
  });

  test('bounds that leave the present coefficient out', () => {
    const shooter = firedDay(closeUp);
    expect(() => fitOf(shooter, { lowerBcG7: 0.3 })).toThrow(
      'G7 search bounds must be physical and must contain the immutable baseline BC.',
    );
    // A bound that isn't a number is refused by name, with a different message from that of a
    // numeric bound in the wrong place.
    expect(() => fitOf(shooter, { upperBcG7: Number.NaN })).toThrow('Upper G7 search bound');
  });

  test('a rifle that was set up otherwise during the day', () => {
    const shooter = firedDay({ ...closeUp, unshot: [400] });
    // Changes the velocity after the day has locked its profile. The shot appended below still
    // carries the locked version, so the checks on profile IDs have nothing to object to, and only
    // the comparison with the calculation's own inputs can catch it.
    shooter.load = { ...shooter.load, muzzleVelocityFps: 2750 };
    const [day] = shooter.ledger.rangeDays;
    const row = day!.rows.find(({ distanceM }) => distanceM === 400)!;
    // Earlier releases tied such a shot to its row.
    shooter.ledger = appendUsedSolutionShot(shooter.ledger, {
      ...shooter.calculate(400),
      rangeSessionId: day!.id,
      rangeDayRowId: row.id,
      targetId: row.targetId,
      sequence: 9,
      evidenceRole: row.evidenceRole,
      ballisticProfileVersion: shooter.ledger.profileVersions.find(({ id }) => id === day!.profileVersionId)!,
      calculationId: 'calculation',
    });
    shooter.enterResult(shooter.ledger.shotEvents.at(-1)!);
    expect(() => fitOf(shooter)).toThrow(/was not calculated from its locked effective profile/);
  });
});

test('a day can only be fitted before its candidate is frozen', () => {
  const shooter = firedDay({ trueBcG7: 0.26 });
  // Proposing freezes a candidate, after which the day no longer counts as active. That is the
  // first thing buildFitData checks, so the fit stops before it looks at any result.
  shooter.propose();
  expect(() => fitOf(shooter)).toThrow('G7 fitting is only allowed before a Range Day candidate is frozen.');
});

test('a fit that a new result has overtaken is not frozen', () => {
  const shooter = firedDay({ trueBcG7: 0.26, distancesM: [300, 400, 600], unshot: [600] });
  // This fit knows the results at 300 and 400 m only. The 600 m result is entered afterwards, so
  // the ledger being frozen holds evidence that the fit never saw.
  const fit = fitOf(shooter);
  shooter.enterResult(shooter.fire(600));
  expect(freezeFittedCandidate(shooter.ledger, fit, shooter.actor()).refusal).toEqual({
    title: 'No defensible G7 proposal created',
    message: 'The results have changed since this fit began. Propose again to include them.',
  });
  // The refusal came back as a value and the shooter's ledger wasn't replaced, so proposing again
  // fits all three results and succeeds.
  expect(shooter.propose().notice?.title).toBe('Candidate frozen before blind validation');
});

test('a result counts by the confidence it was given, or by the size of its group', () => {
  // Only the confidence and the group are filled in, and the cast hides the rest. The 100 is the
  // distance in metres, at which one MOA is about 29.09 mm.
  const sigma = (level: 'high' | 'low', value: number | null, size: object | null = null, shotCount = 1) =>
    observationSigmaMoa(
      { confidence: { level, value }, group: { shotCount, centre: null, size } } as DopeObservation,
      100,
    );
  expect(sigma('high', 1)).toBeCloseTo(0.04, 12);
  expect(sigma('low', null)).toBeCloseTo(0.3, 12);
  // The mean radius is preferred to the extreme spread when both are given: 30 mm / 29.09 mm is
  // 1.0313 MOA, and the 900 mm have no influence.
  expect(sigma('high', null, { meanRadiusMm: 30, extremeSpreadMm: 900 })).toBeCloseTo(1.0313, 4);
  // With only an extreme spread, 60 mm is about 2.063 MOA, and the four shots are expected to give
  // a quarter of that.
  expect(sigma('high', null, { meanRadiusMm: null, extremeSpreadMm: 60 }, 4)).toBeCloseTo(0.5157, 4);
  // A mean radius of 100 mm would be about 3.44 MOA, so the exact 2 shows that the uncertainty is
  // capped.
  expect(sigma('high', null, { meanRadiusMm: 100, extremeSpreadMm: null })).toBe(2);
});

test('the fit can be watched on its way', () => {
  const { ledger } = firedDay({ trueBcG7: 0.26 });
  const parts: number[] = [];
  const steps = g7FitSteps(ledger, rangeDayInUse(ledger)!);
  // Steps through the generator by hand and collects what it yields. The value it returns at the
  // end, when done is true, is left out of the parts.
  for (let step = steps.next(); !step.done; step = steps.next()) parts.push(step.value);
  // Comparing with a sorted copy proves that progress never goes back, while equal neighbours are
  // still allowed.
  expect(parts).toEqual([...parts].sort((a, b) => a - b));
  expect(parts[0]).toBe(0);
  expect(parts.at(-1)).toBeGreaterThan(0.9);
  // The last part stays below 1, so a viewer isn't told that the fit is complete while it is still
  // running.
  expect(parts.at(-1)).toBeLessThan(1);
});
