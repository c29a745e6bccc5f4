/*
 * Follows one maximum of the book and one of a plan through the question of who loses a warning.
 * The document holds the book’s 42 gr, the plan gives 46 gr, and the plan’s patch either overrules
 * the book or leaves it standing.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { saidElsewhere } from '../../records/charges/published/published-charges';
import { statementOf } from '../../records/charges/published/statement-of';
import { NO_ROUNDS } from '../../records/charges/warned-rounds';
import { charge, createReadyPlan } from '../model/testing/plan-fixture';
import { roundsOf } from './rounds-of-plans';
import { unwarnedByPlan } from './unwarned-by-plan';

test('whoever says that a plan’s maximum counts reads which loads of its rifle nobody is warned of any more', () => {
  const { plan, revision, profile } = createReadyPlan(undefined, { publishedMaxCharge: charge('46') });
  const plans = { plans: [plan], profiles: [profile], revisions: [revision] };
  // 44 gr lies between the two maxima, so the load is warned of by the book’s 42 and not by the
  // plan’s 46.
  const own = { ...roundsOf(profile, plans), powder: 'Kestrel N 150', powderChargeGrains: 44 };
  // Two loads alike but for their rifle show how far the plan’s word reaches.
  const loads = [own.rifleId, 'other'].map((rifleId) => ({ ...own, id: rifleId, name: rifleId, rifleId }));
  const rifles = loads.map(({ rifleId: id, cartridge: caliber }) => ({ id, name: id, caliber }));
  const document = normalizeData(withMaximumOfBook(own, 42)(normalizeData({ rifles, loads })));
  const elsewhere = saidElsewhere(document.publishedCharges);
  const snapshot = { ...plans, runs: [], developmentBatches: [], elsewhere };
  const unwarned = (overrules: string[]) =>
    unwarnedByPlan({ plan, revision, patch: { overrules }, snapshot }, document, { batches: NO_ROUNDS });
  expect(unwarned([])).toEqual([]);
  // The load of the other rifle keeps its warning, and so isn’t listed.
  expect(unwarned(elsewhere.map(statementOf))).toEqual([`The load “${own.rifleId}”: 44 gr`]);
});
