import type { NotedMaximum } from '../../records/charges/notes/left-by-notes';
import { tellsOfMaximum } from '../../records/charges/notes/lower-maximum';
import { OF_PLANS, renamedIn } from '../../records/charges/notes/noted-maxima';
import { remembered, rememberedFor } from '../../shared/remembered';
import { isSound } from '../kinds/record-members';
import { withPowderByNow } from '../model/plans/powder';
import { boxText, roundCharges } from '../model/plans/round-charge';
import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { notesIn } from './kept-words';
import { type Plans, profileOf, revisionsOf } from './plan-words';

// "Never over 42" is written where rounds are loaded or shot. It holds for each charge of that powder, bullet and cartridge, also where nobody
// opens the plan.

/** Where people note what was too much. Of a plan, only what it says by now is meant. */
const WRITTEN = ['runs', 'developmentBatches', 'dispositions', 'decisions', 'evidence'] as const;
export const TELL_MAXIMA = ['plans', 'profiles', 'revisions', 'parts', 'powders', ...WRITTEN] as const;

type Noted = Plans & Pick<LoadDevelopmentSnapshot, (typeof WRITTEN)[number]>;

interface Written {
  id: string;
  planId: string;
  revisionId?: string;
  runId?: string | null;
  stepId?: string;
}

/** Years of records are read once. What is confirmed of a box stands there twice. */
const toldIn = remembered((record: object) =>
  notesIn(record).filter(
    ({ text, pointId }, i, all) =>
      tellsOfMaximum(text) && all.findIndex((each) => each.text === text && each.pointId === pointId) === i,
  ),
);

/** What was noted as the most at the rounds of all plans. */
export const maximaInNotes = rememberedFor(TELL_MAXIMA, (snapshot: Noted): NotedMaximum[] => {
  const { plans, runs, powders = [] } = snapshot;
  const planById = new Map(plans.map((plan) => [plan.id, plan]));
  const revisionById = new Map(snapshot.revisions.filter(isSound).map((each) => [each.id, each]));
  const stepOfRun = new Map(runs.map(({ id, stepId }) => [id, stepId]));

  function maximaAt(record: Written, plan: DevelopmentPlan, revision: DevelopmentRevision): NotedMaximum[] {
    const told = toldIn(record);
    const profile = told.length > 0 ? profileOf({ plan, snapshot }) : undefined;
    if (!profile) return [];
    const stepId = record.stepId ?? stepOfRun.get(record.runId ?? '');
    const rounds = revision.steps
      .filter(({ id }) => !stepId || id === stepId)
      .flatMap((step) => roundCharges(withPowderByNow(revision, powders), step));
    return told.flatMap(({ text, pointId }) => {
      const own = rounds.filter(({ point }) => point.id === pointId);
      const [box] = own;
      const place = `the plan “${plan.title}”`;
      return [...new Set((box ? own : rounds).map(({ powder }) => powder))].map((powder) => ({
        list: OF_PLANS,
        recordId: record.id,
        place: box?.charge ? `${boxText(box)} in ${place}` : place,
        words: text,
        powder,
        cartridge: profile.rifle.calibre ?? '',
        bullet: profile.projectile.model,
        bulletWeightGrains: profile.projectile.weightGrains,
        ...renamedIn(text, powder, powders),
      }));
    });
  }

  // A chronograph's file has thousands of lines, and none that its owner wrote.
  const evidence = snapshot.evidence.filter(({ kind }) => kind !== 'chronograph_import');
  const latest = plans.flatMap((plan) => revisionsOf(snapshot.revisions)(plan).slice(0, 1));
  const written: Written[] = [
    ...latest,
    ...WRITTEN.flatMap((list): readonly Written[] => ({ ...snapshot, evidence })[list]),
  ];
  return written.flatMap((record) => {
    const plan = planById.get(record.planId);
    const revision = revisionById.get(record.revisionId ?? record.id);
    return plan && revision ? maximaAt(record, plan, revision) : [];
  });
});
