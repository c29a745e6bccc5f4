/*
 * Plays through a change of a plan before it is made, and lists the rounds that would lose their
 * warning by it. The patch becomes a revision that is used for this comparison alone; the charges
 * published by the plans, and the boxes above them, are then worked out with and without it, and
 * unwarnedBy compares the two.
 */
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { saidElsewhere } from '../../records/charges/published/published-charges';
import { type Kept, unwarnedBy } from '../../records/charges/warned-rounds';
import { type RevisionPatch, reviseDevelopmentPlan } from '../model/plans/plans';
import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import type { Records } from './loaded-boxes';
import type { Plans } from './plan-words';
import { publishedChargesIn } from './published-by-plans';
import { allBoxesAbove } from './shelf';

interface ChangedPlan {
  plan: DevelopmentPlan;
  revision: DevelopmentRevision;
  patch: RevisionPatch;
  snapshot: Records & Plans;
}

const withElsewhere = (plans: Records & Plans, elsewhere: Plans['elsewhere']): Records & Plans => ({
  ...plans,
  elsewhere,
});

/** Of which rounds, wherever they are kept, nobody would be warned any more once a plan says this. */
export function unwarnedByPlan(
  { plan, revision, patch, snapshot }: ChangedPlan,
  document: LocalData,
  { batches }: Pick<Kept, 'batches'>,
): string[] {
  // Below, the revised plan takes the place of the old one, the new revision joins the earlier
  // ones, and what was begun on the replaced revision is left out.
  const next = reviseDevelopmentPlan({ plan, current: revision, patch, changeReason: 'Asked about' });
  const after = {
    ...snapshot,
    plans: snapshot.plans.map((each) => (each.id === plan.id ? next.plan : each)),
    revisions: [...snapshot.revisions, next.revision],
    begun: snapshot.begun?.filter(({ baseRevisionId }) => baseRevisionId !== revision.id),
  };
  const change: DocumentChange = (current) => ({
    ...current,
    publishedCharges: [...publishedChargesIn(after), ...saidElsewhere(current.publishedCharges)],
  });
  // The very object passed in as document stands for the time before the change; a copy of it
  // would be read with the revised plans, and nothing would seem to differ.
  const above = (current: LocalData) =>
    allBoxesAbove(
      withElsewhere(current === document ? snapshot : after, saidElsewhere(current.publishedCharges)),
    ).flatMap(({ held }) => held);
  return unwarnedBy(change, document, { batches, runs: { above } });
}
