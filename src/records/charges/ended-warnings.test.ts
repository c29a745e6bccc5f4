/*
 * Checks that a warning about too great a charge doesn't end unnoticed when a name, a maximum or
 * the powder in a jar changes. Each test starts from a load that is warned of, applies changes
 * through `after`, and looks at which ended warnings are left to ask about. Answers are themselves
 * changes to the document, so they are applied the same way, and then either the warning is back
 * or the question is settled.
 */
import { expect, test } from 'vitest';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { normalizeData } from '../../document/normalize';
import { atOnce } from '../../shared/in-turns';
import { withConfirmed } from '../called-right';
import { endedWarnings, readBefore, saidOfEnded, seenAboveIn, withoutFormerEnds } from './ended-warnings';
import { knownCharge } from './known-charge';
import { powderQuestion } from './names/powder-question';
import { withMaximumOfBook } from './published/entered-maximum';
import { withMaximumOfRifle } from './published/maximum-of-rifle';
import { allAbove, LOADS, NO_ROUNDS } from './warned-rounds';

/**
 * Only loads are judged here: for batches and runs marked as `NO_ROUNDS`, `seenAboveIn` just
 * carries over what was seen before.
 */
const WARNED = { batches: NO_ROUNDS, runs: NO_ROUNDS };
const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const LOAD = {
  ...{ id: 'l', name: 'Raven', rifleId: 'r', cartridge: '.308 Winchester', ...TIMES },
  ...{ bullet: 'Raven', bulletWeightGrains: 180, powder: 'N140', powderChargeGrains: 44 },
};

/**
 * After each change, what is warned of is worked out anew, while `changed.seenAbove` still holds
 * the list from before it. `withoutFormerEnds` needs both: rounds only in the new list are warned
 * of afresh, and old answers about their ended warnings are dropped. Changes must go through one
 * by one, or a warning that came and went between them would leave no trace.
 */
const after = (document: LocalData, ...changes: readonly DocumentChange[]): LocalData =>
  changes.reduce((before, change) => {
    const changed = normalizeData(change(before));
    const seenAbove = atOnce(seenAboveIn(changed, WARNED));
    return withoutFormerEnds(seenAbove, changed.seenAbove)({ ...changed, seenAbove });
  }, document);

const withLoad =
  (change: object): DocumentChange =>
  (document) => ({ ...document, loads: document.loads.map((load) => ({ ...load, ...change })) });

/** Its owner is warned of 44 gr above 43. */
function warned() {
  const rifle = { id: 'r', name: 'Longbow', caliber: '.308 Winchester', ...TIMES };
  const document = normalizeData({ rifles: [rifle], loads: [LOAD] });
  return after(document, withMaximumOfBook(document.loads[0]!, 43));
}

const takenBack = withMaximumOfBook(LOAD as unknown as LocalData['loads'][number], 0);

// A question needs rounds that still hold more than the 43 gr they were warned above. At 42 gr, or
// with the load deleted, nothing is left to ask, and a warning that goes on hasn't ended.
test.each<[string, DocumentChange, boolean]>([
  ['their maximum is gone', takenBack, true],
  ['their powder is called otherwise', withLoad({ powder: 'Varget' }), true],
  ['they hold less', withLoad({ powderChargeGrains: 42 }), false],
  ['they are gone', (document) => ({ ...document, loads: [] }), false],
  ['it goes on', withLoad({ notes: 'For August' }), false],
  ['their owner has read before that it would end', readBefore(takenBack, WARNED), false],
])('the end of a warning is asked about unless nothing is left to fire or ask: %s', (_, change, isAsked) => {
  const document = after(warned(), change);
  expect(endedWarnings(document, WARNED)).toHaveLength(isAsked ? 1 : 0);
});

test('who has read on one phone which warnings a higher maximum ends isn’t asked on the other, until another one counts', () => {
  const there = warned();
  const raised = readBefore(withMaximumOfBook(there.loads[0]!, 44.5), WARNED)(there);
  const { statedMaxima, confirmedChanges } = raised;
  // Only the maxima and the answers reach the other phone, whose own `seenAbove` still says 43 gr.
  // The answer names both numbers, 43 and 44.5, so it settles this end but not the one after
  // `takenBack`, where nothing counts instead.
  const here = normalizeData({ ...there, statedMaxima, confirmedChanges });
  expect(endedWarnings(here, WARNED)).toEqual([]);
  const unsaid = normalizeData({ ...there, statedMaxima });
  expect(endedWarnings(unsaid, WARNED)).toHaveLength(1);
  expect(endedWarnings(normalizeData(takenBack(here)), WARNED)).toHaveLength(1);
});

test('whoever enters another maximum before they have said anything of an ended warning is still asked', () => {
  const enter = withMaximumOfBook(warned().loads[0]!, 45);
  // The warning had ended with `takenBack`, before `readBefore` ran, so it counts as still open
  // there and isn't marked as read along with the new maximum.
  const document = after(warned(), takenBack, readBefore(enter, WARNED));
  expect(endedWarnings(document, WARNED)).toHaveLength(1);
});

test('whoever says that the maximum still holds is warned again, and nobody is asked twice', () => {
  const document = after(warned(), takenBack);
  const [ended] = endedWarnings(document, WARNED);
  const { question, answers } = saidOfEnded(ended!, document);
  expect(question).toMatch(
    /“Raven”: 44 gr\nUntil now, 43 gr was the most\. What does your book give for N140 behind/,
  );
  // Both answers start from the same document: the first enters 43 gr again, the second only
  // records that the warning has ended.
  const [yes, no] = answers.map(({ change }) => after(document, change));
  expect(allAbove(LOADS, yes!)).toHaveLength(1);
  expect(allAbove(LOADS, no!)).toHaveLength(0);
  for (const answered of [yes!, no!]) expect(endedWarnings(answered, WARNED)).toEqual([]);
});

test('whoever has read that a warning ends reads it again once the same rounds were warned of anew', () => {
  const raise = withMaximumOfBook(warned().loads[0]!, 45);
  // Raising to 45 stores an answer and forgets the load as seen. Lowering to 43 makes it newly
  // seen, which removes that answer; if it stayed, the second raise to 45 would match it and end
  // the warning without a question.
  const lowered = after(warned(), readBefore(raise, WARNED), withMaximumOfBook(warned().loads[0]!, 43));
  expect(endedWarnings(after(lowered, raise), WARNED)).toHaveLength(1);
});

test('whoever says that a maximum of one rifle still holds says it of that alone', () => {
  const rifles = ['r', 'old'].map((id) => ({ id, name: id, caliber: '.308 Winchester', ...TIMES }));
  const document = normalizeData({ rifles, loads: [LOAD] });
  const apart = withMaximumOfRifle(document.loads[0]!, 43, undefined, 41);
  // The new powder name matches neither maximum, so one answer has to bring back both, 43 for this
  // rifle and 41 for the others.
  const renamed = after(document, apart, withLoad({ powder: 'Varget' }));
  const [yes] = saidOfEnded(endedWarnings(renamed, WARNED)[0]!, renamed).answers;
  expect(yes!.label).toBe('43 GR FOR R, 41 GR FOR OTHERS');
  const { publishedCharges } = after(renamed, yes!.change);
  const mostIn = (rifleId: string) =>
    knownCharge({ ...renamed.loads[0]!, rifleId }, publishedCharges).published?.mostGrains;
  expect(['r', 'old'].map(mostIn)).toEqual([43, 41]);
});

test('who fills a jar with another powder is asked which one the loads from it have', () => {
  const called = (at: number) =>
    withConfirmed(powderQuestion('Blue jar', [{ powder: 'N140' }]).answers[at]!.keeps);
  // The first answer says that the jar holds N140, so its maximum applies again under the new
  // name, and that meaning is kept with the seen warning. `called(1)` later takes it away, and the
  // kept meaning is how the question can still name N140.
  const isOne = after(warned(), withLoad({ powder: 'Blue jar' }), called(0));
  expect(allAbove(LOADS, isOne)).toHaveLength(1);
  const refilled = after(isOne, called(1));
  const [ended] = endedWarnings(refilled, WARNED);
  const { question, answers } = saidOfEnded(ended!, refilled);
  expect(question).toMatch(/Blue jar was N140 then\. Which powder is in these rounds\?$/);
  const answered = answers.map(({ change }) => after(refilled, change));
  expect(answered.map((document) => allAbove(LOADS, document).length)).toEqual([1, 0]);
  for (const document of answered) expect(endedWarnings(document, WARNED)).toEqual([]);
  // Of the new one, nothing is known yet.
  expect(answers.map(({ isToLookUp }) => isToLookUp)).toEqual([undefined, true]);
});

test('rounds from one jar may hold different fillings of it: one answer ends no warning of the others', () => {
  const called = (at: number) =>
    withConfirmed(powderQuestion('Blue jar', [{ powder: 'N140' }]).answers[at]!.keeps);
  const other: DocumentChange = ({ loads: [load], ...document }) =>
    normalizeData({ ...document, loads: [load, { ...load!, id: 'other', name: 'Rook' }] });
  // The second load is added before the jar is said to be N140, so both loads are warned of, and
  // both warnings end together when it is refilled.
  const refilled = after(warned(), withLoad({ powder: 'Blue jar' }), other, called(0), called(1));
  const saidNow = (document: LocalData) =>
    endedWarnings(document, WARNED).map((ended) => saidOfEnded(ended, document));
  const [both, ...more] = saidNow(refilled);
  expect(more).toEqual([]);
  // This answer settles nothing yet: it marks each load to be asked about alone, which splits the
  // one group into two.
  const apart = after(refilled, both!.answers.find(({ label }) => label === 'NOT ALL THE SAME')!.change);
  const [first, second] = saidNow(apart);
  expect([first, second].map((said) => said?.question.match(/“(.+)”/)?.[1])).toEqual(['Raven', 'Rook']);
  // Raven is said to hold another powder and Rook still N140, so only Rook, with the id `other`,
  // is warned of again.
  const answered = after(apart, first!.answers[1]!.change, second!.answers[0]!.change);
  expect(allAbove(LOADS, answered).map(({ id }) => id)).toEqual(['other']);
  expect(saidNow(answered)).toEqual([]);
});
