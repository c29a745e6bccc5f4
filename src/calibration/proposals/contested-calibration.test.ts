import { describe, expect, test } from 'vitest';
import { keptApart } from '../../account/record-sync/kept-apart';
import { createDefaultData } from '../../document/defaults';
import { withConfirmed } from '../../records/called-right';
import { joinCalibrationLedgers } from '../ledger/ledger-merge';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { createShooter } from '../testing/outing';
import { proposalCards } from './card';
import { contestedCalibration } from './contested-calibration';
import { decideProposal, type ProposalAction } from './review';

type Actions = readonly ProposalAction[];

/** A candidate that has passed its blind test: G7 0.26 in place of 0.3. */
function judged(decided: Actions = []) {
  const shooter = createShooter({ trueBcG7: 0.26 });
  fireDay(shooter);
  for (const action of decided) shooter.decide(action);
  return shooter;
}

type Shooter = ReturnType<typeof createShooter>;

function fireDay(shooter: Shooter): void {
  shooter.startDay();
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  judge(shooter);
}

function judge(shooter: Shooter): void {
  shooter.propose();
  shooter.enterResult(shooter.fire(500));
  shooter.completeDay();
  shooter.decide('evaluate');
}

const TOLD = { chronographSessions: [], confirmedChanges: [] };

/** Two phones decide without reception, one after the other. */
function decideApart(shooter: Shooter, ...each: readonly Actions[]): CalibrationLedger[] {
  const before = shooter.ledger;
  return each.map((actions) => {
    shooter.ledger = before;
    for (const action of actions) shooter.decide(action);
    return shooter.ledger;
  });
}

const documentOf = ({ ledger: calibration, rifle, load }: Shooter) => ({
  ...createDefaultData(),
  calibration,
  rifles: [rifle],
  loads: [load],
});
const contested = (shooter: Shooter) => contestedCalibration(documentOf(shooter));
const bcG7Of = (shooter: Shooter) => Number(shooter.calculate(500).load.bcG7.toFixed(4));

describe('two phones that decide differently on a calibration', () => {
  test.each<[decided: Actions, first: Actions, second: Actions, inUse: number, retake: ProposalAction]>([
    [['review'], ['reject'], ['apply'], 0.3, 'apply_again'],
    [['review'], ['apply'], ['reject'], 0.26, 'revert'],
    [[], ['review', 'reject'], ['review', 'apply'], 0.3, 'apply_again'],
    [['review'], ['apply'], ['apply', 'revert'], 0.26, 'revert'],
    [['review'], ['apply', 'revert'], ['apply'], 0.3, 'apply_again'],
  ])(
    'after %j: %j counts, not %j, and both are told until it is settled',
    (decided, first, second, inUse, retake) => {
      const shooter = judged(decided);
      const [server, local] = decideApart(shooter, first, second) as [CalibrationLedger, CalibrationLedger];
      shooter.ledger = joinCalibrationLedgers(local, server);
      const other = inUse === 0.3 ? 0.26 : 0.3;
      expect(bcG7Of(shooter)).toBe(inUse);
      const told = contested(shooter)!;
      expect(told.text).toContain(`solutions use G7 BC ${inUse} now, not ${other}.`);
      expect(told.retake).toBe(retake);
      expect(contestedCalibration(withConfirmed([told.answer])(documentOf(shooter)))).toBeNull();

      shooter.decide(retake);
      expect(bcG7Of(shooter)).toBe(other);
      expect(contested(shooter)).toBeNull();
      // What follows was decided by somebody who knew of both.
      shooter.decide(retake === 'revert' ? 'apply_again' : 'revert');
      expect(contested(shooter)).toBeNull();
    },
  );

  test.each<[decided: Actions, first: Actions, second: Actions, inUse: number]>([
    [['review'], ['apply'], ['apply'], 0.26],
    [['review'], ['reject'], ['reject'], 0.3],
    [['review'], ['apply', 'revert'], ['reject'], 0.3],
    [['review', 'apply'], ['revert'], ['revert'], 0.3],
    // The one that had only reviewed it did so later.
    [[], ['review', 'apply'], ['review'], 0.26],
  ])('after %j: %j and %j agree, whichever counts, and nobody is asked', (decided, first, second, inUse) => {
    const shooter = judged(decided);
    const [one, two] = decideApart(shooter, first, second) as [CalibrationLedger, CalibrationLedger];
    for (const joined of [joinCalibrationLedgers(one, two), joinCalibrationLedgers(two, one)]) {
      shooter.ledger = joined;
      expect([bcG7Of(shooter), contested(shooter)]).toEqual([inUse, null]);
      expect(keptApart(documentOf(shooter))).toEqual([]);
    }
  });

  test('each of another candidate: the one that gave way can still be applied, and is decided on no more', () => {
    const shooter = judged(['review']);
    const first = shooter.card().proposal;
    shooter.trueBcG7 = 0.27;
    fireDay(shooter);
    shooter.decide('review');
    const before = shooter.ledger;
    shooter.take(decideProposal(before, 'apply', { proposal: first, note: '', ...shooter.actor() }));
    const server = shooter.ledger;
    shooter.ledger = before;
    shooter.decide('apply');
    shooter.ledger = joinCalibrationLedgers(shooter.ledger, server);
    expect(contested(shooter)).toMatchObject({ now: '0.26', before: '0.27', retake: 'apply_again' });
    shooter.decide('apply_again');
    expect([bcG7Of(shooter), contested(shooter)]).toEqual([0.27, null]);
    expect(proposalCards(shooter.ledger, shooter, TOLD).filter(({ isDue }) => isDue)).toEqual([]);
  });

  test('one that fell with a result which another phone had entered differently can be entered in the load', () => {
    const shooter = createShooter({ trueBcG7: 0.26 });
    shooter.startDay();
    shooter.enterResult(shooter.fire(300));
    const shot = shooter.fire(400);
    const before = shooter.ledger;
    shooter.enterResult(shot, {}, 0.1);
    const server = shooter.ledger;
    shooter.ledger = before;
    shooter.enterResult(shot);
    judge(shooter);
    for (const action of ['review', 'apply'] as const) shooter.decide(action);
    shooter.ledger = joinCalibrationLedgers(shooter.ledger, server);
    expect(contested(shooter)).toMatchObject({ now: '0.3', before: '0.26', retake: null });
    expect(contested(shooter)!.text).toMatch(/another one has entered a result behind it differently/);
    expect(keptApart(documentOf(shooter))).toEqual([
      expect.stringMatching(/^Two phones entered different results/),
    ]);
    shooter.load = { ...shooter.load, bcG7: 0.26 };
    expect(contested(shooter)).toBeNull();
  });
});
