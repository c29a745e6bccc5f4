import { type ChargedRounds, createFiredCharges } from '../../chronograph/session/fired-charges';
import type { Core } from '../../core/core';
import { runWithout, sourceOf, takenBackShots } from '../model/evidence/taken-back';
import { roundCharges } from '../model/plans/round-charge';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { grainsOf } from '../model/values/quantity';
import { roundIdOf, sessionIn } from '../run-editor/chronograph-import';
import type { Workbench } from './workbench';

/** How much powder each test point of a run had. */
function grainsByPoint(
  { revisionId, stepId }: DevelopmentRun,
  { revisions }: Pick<LoadDevelopmentSnapshot, 'revisions'>,
): ReadonlyMap<string, number> {
  const revision = revisions.find(({ id }) => id === revisionId);
  const step = revision?.steps.find(({ id }) => id === stepId);
  if (!revision || !step) return new Map();
  return new Map(
    roundCharges(revision, step).flatMap(({ point, charge }) =>
      charge ? [[point.id, grainsOf(charge)] as const] : [],
    ),
  );
}

/** The rounds of each chronograph's session that was shared out, with the charges that they were fired with. */
export function chargedRounds(snapshot: LoadDevelopmentSnapshot): ChargedRounds[] {
  const takenBack = takenBackShots(snapshot.dispositions);
  const grainsOfRound = new Map<string, number>();
  for (const run of snapshot.runs) {
    const grains = grainsByPoint(run, snapshot);
    for (const { testPointId, shots } of runWithout(run, takenBack).results) {
      const charge = grains.get(testPointId);
      if (charge === undefined) continue;
      for (const { velocitySourceReference, velocitySourceObservationId } of shots) {
        grainsOfRound.set(`${sourceOf(velocitySourceReference)} ${velocitySourceObservationId}`, charge);
      }
    }
  }
  return snapshot.evidence.flatMap((each) => {
    const session = sessionIn(each);
    if (!session) return [];
    const rounds = session.completeImport.shots;
    const grains = rounds.map((round) => grainsOfRound.get(`${session.id} ${roundIdOf(round)}`) ?? null);
    return { rounds, grains };
  });
}

/** Whoever puts a session's mean into a load hears which charges it is of. */
export const tellChronograph = ({ subject }: Pick<Core, 'subject'>, workbench: Workbench): (() => void) =>
  subject(createFiredCharges).tellBy(() => chargedRounds(workbench.getState().snapshot));
