import { isSound } from '../kinds/record-members';
import { named, powdersOfStep } from '../model/plans/plan-powders';
import { isOnePowder, withPowderByNow } from '../model/plans/powder';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Plans } from './plan-words';

type Runs = Pick<Plans, 'revisions' | 'powders'> & Pick<LoadDevelopmentSnapshot, 'runs'>;

function powderOf({ revisionId, stepId }: DevelopmentRun, { revisions, powders }: Runs): string {
  const planned = revisions.find((revision) => revision.id === revisionId && isSound(revision));
  return planned ? powdersOfStep(withPowderByNow(planned, powders), stepId) : '';
}

/** What a run is called, with its powder where a run with another one has the same name: the same test is often shot with several. */
export function runNameAmong(run: DevelopmentRun, snapshot: Runs): string {
  const namesakes = snapshot.runs.filter(
    ({ id, label, rifleProjectileProfileId }) =>
      id !== run.id && label === run.label && rifleProjectileProfileId === run.rifleProjectileProfileId,
  );
  if (namesakes.length === 0) return run.label;
  const powder = powderOf(run, snapshot);
  const isOther = (other: DevelopmentRun) =>
    !isOnePowder(named(powder), named(powderOf(other, snapshot)), snapshot.powders);
  return powder && namesakes.some(isOther) ? `${run.label} · ${powder}` : run.label;
}

/** The same for documents, which know the runs of one revision only. */
export const runsByName = (runs: readonly DevelopmentRun[], snapshot: Runs): DevelopmentRun[] =>
  runs.map((run) => {
    const label = runNameAmong(run, snapshot);
    return label === run.label ? run : { ...run, label };
  });
