import { useMemo } from 'react';
import { useCore, useDocument } from '../../../core/core-context';
import { answerTo } from '../../../records/called-right';
import { loadOfSession } from '../../../records/names/load-then';
import type { ChronographSession } from '../../../records/velocity/chronograph-session';
import { remembered } from '../../../shared/remembered';
import type { DevelopmentRun } from '../../model/records/run-types';
import { isOfOtherLoad, type OtherLoad, otherLoadQuestion } from '../../run-editor/other-load';
import { isOfWorkspace } from '../../workbench/desks/choices';
import type { Places } from '../../workbench/place';
import { useIsStoodBy, usePlannedPowder } from '../written-words';

/** As what it is kept that rounds of another load were fired in a run. */
const firedHere = ({ id, loadId }: ChronographSession, run: DevelopmentRun): string =>
  answerTo(`${loadId} in ${run.id}`, id);

/** Finds the load that a session's rounds were measured with, where that is another one than the run's and nobody has said that they are of it. */
export function useOtherLoads({ run, profile, snapshot }: Places['run']) {
  const loads = useDocument((document) => document.loads);
  const components = useDocument((document) => document.components);
  const answers = useDocument((document) => document.confirmedChanges);
  const { rounds } = usePlannedPowder();
  return useMemo(() => {
    const loaded = { projectile: profile.projectile, rounds };
    // With years of sessions, asking this of all of them at each drawing would hold up whoever types.
    return remembered((session: ChronographSession): OtherLoad | null => {
      const load = loads.find(({ id }) => id === session.loadId);
      if (!load || answers.includes(firedHere(session, run))) return null;
      const isOfProjectile = isOfWorkspace(load, profile, { loads, components }, snapshot);
      return isOfOtherLoad(session, load, loaded, isOfProjectile) ? { session, load, loaded } : null;
    });
  }, [run, profile, snapshot, loads, components, answers, rounds]);
}

/** Asks whether such rounds were fired in the run all the same, and keeps a yes. */
export function useIsFiredHere(run: DevelopmentRun) {
  const { documents } = useCore();
  const isStoodBy = useIsStoodBy();
  return (other: OtherLoad): Promise<boolean> =>
    isStoodBy(
      otherLoadQuestion(other, loadOfSession(documents.latest(), other.session)),
      [],
      [firedHere(other.session, run)],
    );
}
