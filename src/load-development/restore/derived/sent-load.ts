/*
 * Turns one load from the server's list into checked parts, then ties it to the records it came
 * from. sentLoad opens the recipe and source as records and takes out the heading; lineageOf
 * follows the ids in that source through the cabinet's maps. Either one throws with the load's
 * label instead of giving half a result. The cabinet's plans, revisions, analyses and decisions
 * must be filled before lineageOf runs.
 */
import type { Stored } from '../../../shared/stored-values';
import { iso, record, text, uuid, uuidOrNull } from '../../commands/field-checks';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';
import type { AcceptedLoad } from '../../model/records/outcome-types';

/** A load as the server lists it. */
export interface SentLoad {
  label: string;
  load: Stored;
  recipe: Stored;
  source: Stored;
  /** What its own record says alike. */
  heading: Pick<AcceptedLoad, 'loadId' | 'loadVersionId' | 'name' | 'createdAt'>;
}

export function sentLoad(load: Stored, label: string, { scope }: ReplayedCabinet): SentLoad {
  const recipe = record(load.recipe, `${label} recipe`);
  if (uuid(recipe.rifleId, `${label} recipe rifle`) !== scope.rifleId) {
    throw new Error(`${label} recipe crossed its cabinet rifle.`);
  }
  const source = record(load.source, `${label} source`);
  const heading = {
    loadId: uuid(load.loadId, `${label} load ID`),
    loadVersionId: uuid(load.loadVersionId, `${label} load version ID`),
    name: text(load.name, `${label} name`),
    createdAt: iso(load.acceptedAt, `${label} acceptance time`),
  };
  return { label, load, recipe, source, heading };
}

/** What the load came of, which must all be here. */
export function lineageOf({ label, source }: SentLoad, cabinet: ReplayedCabinet) {
  const planId = uuid(source.planId, `${label} source plan`);
  const revision = cabinet.revisions.get(uuid(source.revisionId, `${label} source revision`));
  const analysis = cabinet.analyses.get(uuid(source.analysisRunId, `${label} source analysis`));
  const decision = cabinet.decisions.get(uuid(source.decisionId, `${label} source decision`));
  const candidateId = uuidOrNull(source.candidateWindowId, `${label} source candidate`);
  // A record missing from its map gives undefined here, which can't equal the checked plan ID, so
  // the first comparison already fails for it. A decision without a candidate passes when its
  // candidateId is null and the source names none either. The truth checks below add nothing at
  // run time but narrow the types for the return.
  const isOne =
    cabinet.plans.has(planId) &&
    [revision, analysis, decision].every((each) => each?.planId === planId) &&
    [analysis, decision].every((each) => each?.revisionId === revision?.id) &&
    decision?.analysisRunId === analysis?.id &&
    decision?.candidateId === candidateId;
  if (isOne && revision && analysis && decision) return { revision, analysis, decision };
  throw new Error(`${label} crossed its retained plan, revision, analysis, decision, or candidate lineage.`);
}

export type Lineage = ReturnType<typeof lineageOf>;
