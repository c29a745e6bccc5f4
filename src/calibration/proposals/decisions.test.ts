import { describe, expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { joinCalibrationLedgers } from '../ledger/ledger-merge';
import type {
  CalibrationLedger,
  CalibrationProposal,
  CalibrationWorkflowEvent,
} from '../ledger/ledger-types';
import { entriesOf } from '../shots/entry/correction';
import { appendDopeObservation } from '../shots/entry/observation';
import { saveShotResult } from '../shots/entry/save-result';
import { MEASURED } from '../testing/measured-entries';
import { createShooter } from '../testing/outing';
import { createBlindHoldoutEvaluation, type EvaluationInput } from './blind-evaluation';
import { latestFirst, type ProposalCard, proposalCards } from './card';
import {
  applyCalibration,
  beginCalibrationReview,
  rejectCalibration,
  revertAppliedCalibration,
} from './decisions';
import { fitG7Calibration } from './g7-fit';
import { freezeFittedCandidate } from './propose-candidate';
import { decideProposal, type ProposalAction } from './review';

const told = (chronographSessions: ChronographSession[] = []) => ({
  chronographSessions,
  confirmedChanges: [],
});

function firedDay() {
  const shooter = createShooter({ trueBcG7: 0.26 });
  shooter.startDay();
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  return shooter;
}

/** A day with its candidate frozen: G7 0.26 in place of 0.3, which puts 500 m half a minute higher. */
function frozenDay() {
  const shooter = firedDay();
  shooter.propose();
  return shooter;
}

function judgedDay({ lowMoa = 0, decided = [] as ProposalAction[] } = {}) {
  const shooter = frozenDay();
  shooter.enterResult(shooter.fire(500), {}, lowMoa);
  for (const action of decided) shooter.decide(action);
  return shooter;
}

type Shooter = ReturnType<typeof frozenDay>;

describe('the blind hold-out', () => {
  const evaluate = ({ ledger, now, card }: Shooter, input: Partial<EvaluationInput> = {}) =>
    createBlindHoldoutEvaluation(ledger, card().proposal.id, ledger.rangeDays[0]!.id, {
      evaluatedAt: now(),
      actorId: 'owner',
      ...input,
    });

  test.each<[lowMoa: number, input: Partial<EvaluationInput>, before: number, status: string]>([
    [0, {}, 0.502, 'passed'],
    [0.45, {}, 0.952, 'passed'],
    [0.55, {}, 1.052, 'failed'], // too far off, though better than before
    [0.55, { maxAfterRmsMoa: 0.6 }, 1.052, 'passed'],
    [-0.27, {}, 0.232, 'passed'], // hardly worse than before
    [-0.27, { maxRegressionMoa: 0 }, 0.232, 'failed'],
    [-0.3, {}, 0.202, 'failed'],
  ])('a shot %d MOA low with %j: %d MOA off before, %s', (lowMoa, input, before, status) => {
    const evaluation = evaluate(judgedDay({ lowMoa }), input);
    expect(evaluation.status).toBe(status);
    expect(evaluation.errorBeforeRmsMoa).toBeCloseTo(before, 3);
    expect(evaluation.errorAfterRmsMoa).toBeCloseTo(Math.abs(lowMoa), 3);
  });

  test('judges only what nobody had seen when the candidate was frozen', () => {
    const shooter = frozenDay();
    expect(() => evaluate(shooter)).toThrow(
      'Record an inspected result for every intact blind hold-out row before evaluation.',
    );
    const shot = shooter.fire(500);
    const freezeAt = shooter.ledger.rangeDays[0]!.events.at(-1)!.at;
    const saved = saveShotResult(shooter.ledger, shot.id, MEASURED, freezeAt);
    shooter.take(saved);
    expect(() => evaluate(shooter)).toThrow(/was not recorded strictly after candidate freeze\.$/);
    expect(() => evaluate(judgedDay(), { evaluatedAt: freezeAt })).toThrow(/evaluation time predates/);
    expect(() => evaluate(judgedDay(), { maxAfterRmsMoa: 0 })).toThrow('Blind-validation limits');
  });

  test('a candidate that can no longer be judged says why, in place of a button', () => {
    const offer = ({ card }: Shooter) => [card().lines.at(-1)?.text, card().buttons.length];
    const ended = frozenDay();
    ended.completeDay();
    expect(offer(ended)).toEqual([expect.stringMatching(/^Its Range Day ended without the blind shot/), 0]);

    const phone = firedDay();
    const unproposed = phone.ledger;
    phone.propose();
    const server = phone.ledger;
    phone.ledger = unproposed;
    phone.propose();
    phone.ledger = joinCalibrationLedgers(phone.ledger, server);
    expect(offer(phone)).toEqual([expect.stringMatching(/^This is not the candidate that was frozen/), 0]);
    const cards = proposalCards(phone.ledger, phone, told());
    expect(latestFirst(cards), 'the one that counts is read first').toEqual(cards);
  });

  test('a blind shot where the present G7 hits the same judges no candidate, old or new', () => {
    const shooter = createShooter({ trueBcG7: 0.26 });
    shooter.startDay({ 300: 'calibration_fit', 400: 'calibration_fit', 100: 'blind_holdout' });
    for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
    const silent = /^At 100 m, the old and the new G7 hit about the same:/;
    expect(() => shooter.propose()).toThrow(silent);

    // Earlier releases froze it.
    const fit = fitG7Calibration(shooter.ledger, shooter.ledger.rangeDays[0]!);
    shooter.take(freezeFittedCandidate(shooter.ledger, fit, shooter.actor()));
    shooter.enterResult(shooter.fire(100));
    expect(() => evaluate(shooter)).toThrow(silent);
    expect(shooter.card()).toMatchObject({ buttons: [], isDue: false });
    expect(shooter.card().lines.at(-1)?.text).toMatch(silent);

    // And applied it: once that was undone, nothing is left to revert.
    const { id: proposalId } = shooter.card().proposal;
    const reverted = { type: 'reverted', proposalId, id: 'r', at: shooter.now() } as CalibrationWorkflowEvent;
    const ledger = { ...shooter.ledger, calibrationWorkflowEvents: [reverted] };
    const [{ lines }] = proposalCards(ledger, shooter, told()) as [ProposalCard];
    expect(lines.find(({ text }) => silent.test(text))?.text).toMatch(/can’t be applied\. Another one takes/);
  });

  test('a blind row beyond the reach of the load leaves its card readable', () => {
    const shooter = createShooter({ trueBcG7: 0.12, load: { ...exampleLoad, bcG7: 0.14 } });
    shooter.startDay({ 300: 'calibration_fit', 400: 'calibration_fit', 4000: 'blind_holdout' });
    for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
    expect(() => shooter.calculate(4000)).toThrow();
    shooter.propose();
    expect(shooter.card().buttons).toEqual([{ action: 'evaluate', isEnabled: false }]);
  });

  test('is judged once', () => {
    expect(() => evaluate(judgedDay({ decided: ['evaluate'] }))).toThrow(
      'This proposal already has an immutable blind hold-out evaluation.',
    );
  });
});

describe('decisions', () => {
  const input = (shooter: Shooter) => ({
    ...shooter.actor(),
    reason: 'Why',
    profileVersionId: 'version',
    reviewFingerprint: shooter.card().proposal.reviewFingerprint,
  });
  const decisions = {
    review: beginCalibrationReview,
    apply: applyCalibration,
    reject: rejectCalibration,
    revert: revertAppliedCalibration,
  };

  test.each<[done: ProposalAction[], next: keyof typeof decisions, sentence: string, lowMoa?: number]>([
    [[], 'review', 'Evaluate the post-freeze blind hold-out before REVIEW.'],
    [['evaluate'], 'apply', 'Calibration must pass PROPOSE → REVIEW before APPLY.'],
    [['evaluate'], 'reject', 'Calibration must pass PROPOSE → REVIEW before REJECT.'],
    [['evaluate', 'review'], 'review', 'Only a newly proposed calibration can enter review.'],
    [['evaluate', 'review'], 'apply', 'Required blind hold-out validation failed and blocks APPLY.', 0.6],
    [['evaluate', 'review'], 'revert', 'Only an applied, non-reverted calibration can be reverted.'],
    [['evaluate', 'review', 'reject'], 'apply', 'Calibration must pass PROPOSE → REVIEW before APPLY.'],
    [
      ['evaluate', 'review', 'apply', 'revert'],
      'revert',
      'Only an applied, non-reverted calibration can be reverted.',
    ],
  ])('after %j no %s', (decided, next, sentence, lowMoa) => {
    const shooter = judgedDay({ decided, lowMoa });
    const decide = () => decisions[next](shooter.ledger, shooter.card().proposal.id, input(shooter));
    expect(decide).toThrow(new Error(sentence));
  });

  test('a velocity that no chronograph gave may be what is wrong, until the candidate is decided', () => {
    const shooter = judgedDay({ decided: ['evaluate', 'review'] });
    const { id, muzzleVelocityFps } = shooter.load;
    const measured = { id: 's1', loadId: id, appliedVelocity: { appliedFps: muzzleVelocityFps } };
    const warnings = (sessions: object[] = []) =>
      proposalCards(shooter.ledger, shooter, told(sessions as ChronographSession[]))
        .flatMap(({ lines }) => lines)
        .filter(({ look }) => look === 'warning');
    expect(warnings()).toMatchObject([{ text: expect.stringMatching(/looks just like a wrong G7/) }]);
    expect(warnings([measured])).toEqual([]);

    // The load has got its measured velocity since: who reads this has measured it already.
    shooter.load = { ...shooter.load, muzzleVelocityFps: 2767 };
    const written = { id: 's2', loadId: id, source: 'manual', meanFps: 2767 };
    expect(warnings([written])).toMatchObject([
      { text: expect.stringMatching(/^Changed since this was shot: muzzle velocity 2700 fps, now 2767 fps/) },
    ]);
    shooter.load = { ...shooter.load, muzzleVelocityFps };
    shooter.decide('apply');
    expect(warnings()).toEqual([]);
  });

  test('a velocity that has changed since stands at the candidate, and once that is applied, in its headline, too', () => {
    const shooter = judgedDay({ decided: ['evaluate', 'review'] });
    const told = () => shooter.card().lines.find(({ text }) => text.startsWith('Changed since'))?.text;
    expect(told()).toBeUndefined();
    shooter.load = { ...shooter.load, muzzleVelocityFps: 2680 };
    expect(told()).toMatch(
      /: muzzle velocity 2700 fps, now 2680 fps\. If the old value was a mistake, don’t apply/,
    );
    shooter.decide('apply');
    expect(told()).toMatch(/If the old value was a mistake, revert this/);
    expect(shooter.card().summary).toMatch(/^APPLIED, IN DOUBT · /);
    shooter.load = { ...shooter.load, muzzleVelocityFps: 2700 };
    expect(told()).toBeUndefined();

    const isInUse = () => !shooter.card().lines.some(({ text }) => text.startsWith('Not in use any more'));
    expect([isInUse(), shooter.card().summary]).toEqual([true, expect.stringMatching(/^APPLIED · /)]);
    shooter.load = { ...shooter.load, bcG7: 0.31 };
    expect([isInUse(), shooter.card().summary]).toEqual([false, expect.stringMatching(/^ENDED · /)]);
  });

  test('a failed candidate can be rejected', () => {
    const shooter = judgedDay({ decided: ['evaluate', 'review'], lowMoa: 0.6 });
    expect(shooter.card().buttons).toEqual([
      { action: 'apply', isEnabled: false },
      { action: 'reject', isEnabled: true },
    ]);
    shooter.decide('reject');
    expect(shooter.card()).toMatchObject({ status: 'rejected', buttons: [] });
  });

  test('nothing is offered that would be refused', () => {
    const offered = (pair: Shooter) =>
      proposalCards(pair.ledger, pair, told()).map(({ buttons }) =>
        buttons.filter(({ isEnabled }) => isEnabled).map(({ action }) => action),
      );
    const apply: ProposalAction[] = ['evaluate', 'review', 'apply'];
    const shooter = frozenDay();
    expect(offered(shooter)).toEqual([[]]);
    shooter.enterResult(shooter.fire(500));
    expect(offered(shooter)).toEqual([['evaluate']]);
    for (const action of apply) shooter.decide(action);
    expect(offered(shooter)).toEqual([['revert']]);

    shooter.completeDay();
    shooter.trueBcG7 = 0.23;
    shooter.startDay();
    for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
    shooter.propose();
    shooter.enterResult(shooter.fire(500));
    for (const action of apply) shooter.decide(action);
    expect(offered(shooter)).toEqual([[], ['revert']]);
    shooter.decide('revert');
    expect(offered(shooter)).toEqual([[], ['apply_again']]);
    expect(proposalCards(shooter.ledger, shooter, told())[0]?.lines.at(-1)?.text).toMatch(
      /can’t be reverted any more\. Another G7 coefficient in the load takes its place/,
    );
  });

  const reviewed = judgedDay({ decided: ['evaluate', 'review'] });
  const { proposal } = reviewed.card();
  const apply = (ledger: CalibrationLedger, changes: object = {}) =>
    applyCalibration(ledger, proposal.id, { ...input(reviewed), ...changes });

  test('applying asks for the very proposal that was read, a reason and a new version', () => {
    expect(() => apply(reviewed.ledger, { reviewFingerprint: 'other' })).toThrow(
      'The exact reviewed proposal fingerprint must be acknowledged.',
    );
    expect(() => apply(reviewed.ledger, { reason: ' ' })).toThrow('Calibration apply reason is required.');
    const { id } = proposal.baseProfile;
    expect(() => apply(reviewed.ledger, { profileVersionId: id })).toThrow(
      `Profile version ${id} already exists.`,
    );
  });

  test('a blind result corrected after the verdict blocks it', () => {
    const blind = reviewed.ledger.dopeObservations.at(-1)!;
    const corrected = appendDopeObservation(reviewed.ledger, {
      id: 'correction',
      shotEventId: blind.shotEventId,
      observedAt: reviewed.now(),
      supersedesObservationId: blind.id,
      confidence: { level: 'high' },
      group: { shotCount: 1 },
      evidence: { method: 'measured_impact', inspectionState: 'dead_centre' },
    });
    expect(() => apply(corrected)).toThrow(
      `Blind observation ${blind.id} is no longer the effective immutable result; APPLY is blocked.`,
    );
  });

  test('the calibrations of a rifle and load form one line', () => {
    const shooter = createShooter({ trueBcG7: 0.26 });
    const reviewedProposal = () => {
      shooter.startDay();
      for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
      shooter.propose();
      shooter.enterResult(shooter.fire(500));
      shooter.completeDay();
      shooter.decide('evaluate');
      shooter.decide('review');
      return shooter.card().proposal;
    };
    const first = reviewedProposal();
    const ofTheSameBase = reviewedProposal();
    const decide = (action: ProposalAction, decided: CalibrationProposal) =>
      decideProposal(shooter.ledger, action, { proposal: decided, note: '', ...shooter.actor() });
    shooter.take(decide('apply', first));
    expect(decide('apply', ofTheSameBase).refusal?.message).toBe(
      'Calibration APPLY is blocked because this proposal is not based on the current profile head.',
    );

    shooter.trueBcG7 = 0.23;
    const next = reviewedProposal();
    expect(next.baseProfile.sourceProposalId).toBe(first.id);
    shooter.take(decide('apply', next));
    expect(decide('revert', first).refusal?.message).toBe(
      'Calibration REVERT is blocked because a newer profile head exists.',
    );
    shooter.take(decide('revert', next));
    expect(shooter.calculate(500).load.bcG7).toBeCloseTo(0.26, 5);
  });
});

test.each<[decided: ProposalAction[], pressed: ProposalAction, sentence: RegExp]>([
  [
    ['review', 'apply'],
    'reject',
    /^This calibration was applied meanwhile, and solutions use it\. To end it, press REVERT/,
  ],
  [['review', 'reject'], 'apply', /^This candidate was rejected meanwhile/],
  [['review', 'apply', 'revert'], 'revert', /^This calibration was reverted meanwhile/],
])('after %j on the other phone, %s says what has happened', (decided, pressed, sentence) => {
  const shooter = judgedDay({ decided: ['evaluate', ...decided] });
  const decision = { proposal: shooter.card().proposal, note: '', ...shooter.actor() };
  expect(decideProposal(shooter.ledger, pressed, decision).refusal?.message).toMatch(sentence);
});

test('a calibration that has ended can be applied again, as often as its owner thinks better of it', () => {
  const shooter = createShooter({ trueBcG7: 0.26 });
  shooter.calibrate();
  const before = shooter.ledger;
  for (const [bcG7, muzzleVelocityFps] of [
    [0.3, 2700],
    [0.31, 2740],
  ] as const) {
    shooter.decide('revert');
    shooter.load = { ...shooter.load, bcG7, muzzleVelocityFps };
    expect(shooter.calculate(500).load.bcG7).toBe(bcG7);
    shooter.decide('apply_again');
    expect(shooter.calculate(500).load.bcG7).toBeCloseTo(0.26, 5);
    const cards = proposalCards(shooter.ledger, shooter, told());
    expect(cards.flatMap(({ buttons }) => buttons.map(({ action }) => action))).toEqual(['revert']);
    const lines = shooter.card().lines.map(({ text }) => text);
    expect(lines).toContainEqual(expect.stringMatching(/right only if .*, 2700.fps the muzzle velocity/));
  }
  expect(shooter.ledger.calibrationProposals).toEqual(
    expect.arrayContaining([...before.calibrationProposals]),
  );
  shooter.trueBcG7 = 0.23;
  shooter.calibrate();
  expect(shooter.calculate(500).load.bcG7).toBeCloseTo(0.23, 4);

  shooter.decide('revert');
  const blind = shooter.ledger.dopeObservations.at(-1)!;
  const corrected = { ...entriesOf(blind), impactVertical: '-14.5' };
  shooter.take(saveShotResult(shooter.ledger, blind.shotEventId, corrected, shooter.now(), blind.id));
  expect(shooter.card(), 'its proof is none any more').toMatchObject({ status: 'reverted', buttons: [] });
  expect(shooter.card().lines.map(({ text }) => text)).toContain(
    'The result at 500 m was corrected since: calibrate again.',
  );
});
