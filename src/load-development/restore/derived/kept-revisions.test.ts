/*
 * Runs keepRevisions on a cabinet replayed from a whole plan. A plan pointing at a missing
 * revision moves to the highest-numbered one left; a plan with none is dropped with a warning.
 */
import { expect, test } from 'vitest';
import { replayed, serverId, toldOf } from '../../commands/testing/history';
import { keepRevisions } from './kept-revisions';
import { wholePlan } from './testing/whole-plan';

const { records } = wholePlan();
const [plan] = records.plans!;
const [first, second] = records.revisions!;

test('a plan shows the latest revision that is there', () => {
  const cabinet = replayed(toldOf(records));
  // Frozen, so writing to the plan in place would throw: keepRevisions has to put a changed copy
  // into the map.
  const sent = Object.freeze({
    ...plan!,
    activeRevisionId: serverId('gone'),
    activeBranchId: serverId('gone'),
  });
  cabinet.plans.set(sent.id, sent);
  keepRevisions(cabinet);
  expect(cabinet.plans.get(sent.id)).toEqual({ ...plan, activeRevisionId: second!.id });
  cabinet.revisions.delete(second!.id);
  keepRevisions(cabinet);
  expect(cabinet.plans.get(sent.id)).toEqual({ ...plan, activeRevisionId: first!.id });
});

test('a plan without any revision is left out', () => {
  const cabinet = replayed(toldOf(records));
  cabinet.revisions.clear();
  keepRevisions(cabinet);
  expect(cabinet.plans.size).toBe(0);
  expect(cabinet.warnings).toEqual([`Canonical plan ${plan!.id} has no restorable revision.`]);
});
